/*
 * Connects the local-control bridge to the services behind it: status and documentation come from
 * those, the command-line tool from an installation made here.
 */
import type { localControl as channels } from '../../bridges/local-control.ts';
import type { Answers } from '../../bridges/members.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { createCliInstallation } from './cli-installation/cli-installation.ts';

export function localControlAnswers(
  running: Running,
  { documentation, localControl }: Uses<'documentation' | 'localControl'>,
): Answers<typeof channels> {
  // Its `install` and `show` are passed on without their object, so they must work without `this`.
  const installation = createCliInstallation(running);
  return {
    getLocalControlStatus: () => localControl.status,
    showControlDocumentation: () => documentation.open('local-control-api'),
    installControlCli: installation.install,
    showControlCli: installation.show,
  };
}
