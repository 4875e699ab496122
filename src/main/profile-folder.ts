import { isAbsolute, join, relative, resolve } from 'node:path';
import type { ApplicationFacts } from '../platform/application.ts';
import { Refusal } from '../shared/refusal.ts';

const PROFILE_NAME = 'tarnwick-melvane';

/** Where this run keeps everything. `explicit` is what the command line asks for; null: nothing. */
export function profileFolder(
  facts: Pick<
    ApplicationFacts,
    'packaged' | 'packageName' | 'applicationDataFolder' | 'defaultProfileFolder' | 'workingFolder'
  >,
  explicit: string | null,
): string {
  const { applicationDataFolder, defaultProfileFolder } = facts;
  if (explicit) return resolve(facts.workingFolder, explicit);
  if (!facts.packaged) return defaultProfileFolder;
  if (!isAbsolute(applicationDataFolder) || !isAbsolute(defaultProfileFolder)) {
    throw new Refusal('Application data directory is unavailable.');
  }
  // On Windows `relative` finds two names that differ only in letter case to be the same.
  const isDefault = relative(join(applicationDataFolder, facts.packageName), defaultProfileFolder) === '';
  return isDefault ? join(applicationDataFolder, PROFILE_NAME) : defaultProfileFolder;
}
