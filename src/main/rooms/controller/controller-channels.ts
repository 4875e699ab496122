/*
 * Answers the bridge's calls for the remote host controller by handing each to the
 * `remoteController` service. Input passes through unparsed, since the service's own methods take
 * `unknown` and check it themselves.
 */
import type { Answers } from '../../../bridges/members.ts';
import type { remoteHostController as channel } from '../../../bridges/remote-host-controller.ts';
import type { Uses } from '../../services.ts';

export function remoteHostControllerAnswers({ remoteController }: Uses<'remoteController'>): Answers<typeof channel> {
  return {
    remoteHostController: {
      status: () => remoteController.status(),
      setCredentials: (input) => remoteController.setCredentials(input),
      chooseFile: (kind) => remoteController.chooseFile(kind),
      start: (input) => remoteController.start(input),
      stop: () => remoteController.stop(),
      open: () => remoteController.openPage(),
    },
  };
}
