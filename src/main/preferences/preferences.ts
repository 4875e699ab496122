import { existsSync } from 'node:fs';
import type { Settings } from '../../domain/settings/settings.ts';
import { readSettings, writeSettings } from './settings-file.ts';

/** The preferences of this run and their file. */
export interface Preferences {
  readonly current: Settings;
  readonly path: string;
  /** There was no file when the application started, and the host has saved nothing since. */
  readonly created: boolean;
  write(next: Settings): void;
  /** For this run, until the next `write` keeps it. */
  setVolume(masterVolume: number): void;
}

export function openPreferences(path: string, localControlDefault: boolean, packaged: boolean): Preferences {
  let created = !existsSync(path);
  let current = readSettings(path, localControlDefault);
  const { hostHandle, hostSetupPending, bannerOnLaunch } = current;
  const needsSetup = hostHandle === '' && (hostSetupPending || created || packaged);
  if (needsSetup !== hostSetupPending) current = writeSettings(path, { ...current, hostSetupPending: needsSetup });
  // Only for this run: the host may want to switch the same banner on again tomorrow.
  if (!bannerOnLaunch) current = { ...current, bannerEnabled: false };
  return {
    get current() {
      return current;
    },
    path,
    get created() {
      return created;
    },
    write(next) {
      current = writeSettings(path, next);
      created = false;
    },
    setVolume(masterVolume) {
      current = { ...current, masterVolume };
    },
  };
}
