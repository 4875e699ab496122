/*
 * Keeps the logo in memory and on disk in step and tells the displays and the host's window about
 * each change. A new logo is saved first and announced afterwards, so a failed save leaves the old
 * one showing.
 */
import { rm } from 'node:fs/promises';
import { shell } from '../../bridges/shell.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import { chooseFile } from '../windows/choose-file.ts';
import { loadLogo, saveLogo } from './logo-file.ts';

/** The venue's logo on the displays. */
export interface DisplayLogo {
  /** As a data URL. */
  readonly current: string | null;
  /** Asks the host for a picture. False: nothing was chosen. */
  choose(): Promise<boolean>;
  clear(): Promise<void>;
}

export async function openDisplayLogo(running: Running, path: string): Promise<DisplayLogo> {
  let current = await loadLogo(path);
  // True while the host is choosing: a second `choose` gives false and `clear` refuses, so neither
  // can interfere with the save.
  let choosing = false;

  const change = (next: string | null) => {
    current = next;
    running.publishDisplay();
    running.tellHost(shell.onDisplayLogo, next);
  };

  return {
    get current() {
      return current;
    },
    async choose() {
      if (choosing) return false;
      choosing = true;
      try {
        const filters = [{ name: 'PNG or JPEG image', extensions: ['png', 'jpg', 'jpeg'] }];
        const chosen = await chooseFile(running, 'Choose singer display logo', filters);
        if (chosen === null) return false;
        change(await saveLogo(chosen, path));
        return true;
      } finally {
        // Also reached on cancel or failure; otherwise no logo could be chosen again.
        choosing = false;
      }
    },
    async clear() {
      if (choosing) throw new Refusal('Finish choosing a logo first.');
      // `force` makes clearing succeed when there is no file.
      await rm(path, { force: true });
      change(null);
    },
  };
}
