/*
 * Gives a show a store that can be full for a while, and a drive that can hang or be unplugged for
 * a while. A full store and a hanging drive recover once `Date.now()` has passed a set time, while
 * an unplugged folder is renamed back by a timeout. The store takes the place of the one in
 * `parts`; the drive works by patching `lstat` and `open` of `node:fs/promises`.
 */
import { existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import { migrateShowSchema } from '../store/migration.ts';
import { Store } from '../store/store.ts';
import { SONG_CONTENT, type SongTrial } from './song.fixture.ts';

/** Where the show is saved. */
export interface NightDisk {
  readonly isFull: boolean;
  fill(ms: number): void;
}

/** In memory: each save would wait for the disk. */
export function openNightDisk({ running, parts }: SongTrial): NightDisk {
  // Read before the old store closes, as the new one starts empty and is given it below.
  const media = running.store.media('v1');
  running.store.close();
  const db = new DatabaseSync(':memory:');
  migrateShowSchema(db);
  const store = new Store(db);
  let fullUntil = 0;
  const isFull = () => Date.now() < fullUntil;
  const save = store.save.bind(store);
  store.save = (...given) => {
    // Thrown before the real save is called, so a failed one leaves the store as it was.
    if (isFull()) throw diskIsFull();
    save(...given);
  };
  parts.store = store;
  store.save(running.state, media ? [media] : []);
  return {
    get isFull() {
      return isFull();
    },
    fill(ms) {
      fullUntil = Date.now() + ms;
    },
  };
}

const diskIsFull = () =>
  Object.assign(new Error('database or disk is full'), { code: 'ERR_SQLITE_ERROR', errcode: 13 });

export const tellsOfFullDisk = (error: unknown) => error instanceof Error && 'errcode' in error && error.errcode === 13;

/** A drive of the host's own, with one song on it. */
export interface NightDrive {
  readonly song: string;
  /** For so long its song could start. 0: it can't. */
  readonly wellForMs: number;
  hang(ms: number): void;
  unplug(ms: number): void;
}

/** Takes the place of this process's file functions for good, as far as they reach the drive. */
export function openNightDrive(running: SongTrial['running']): NightDrive {
  const folder = join(running.profileFolder, 'drive');
  const song = join(folder, 'song.mp4');
  mkdirSync(folder);
  writeFileSync(song, SONG_CONTENT);
  let answersAt = Date.now();
  let backAt = Date.now();
  const answers = async (path: unknown) => {
    // Looks again after each wait, because another `hang` may have moved the end meanwhile.
    while (String(path).startsWith(folder) && Date.now() < answersAt) await wait(answersAt - Date.now());
  };
  // Taken before the replacement, or the new functions would call themselves.
  const { lstat, open } = promises;
  Object.assign(promises, {
    async lstat(...given: Parameters<typeof lstat>) {
      await answers(given[0]);
      return lstat(...given);
    },
    async open(...given: Parameters<typeof open>) {
      await answers(given[0]);
      const file = await open(...given);
      const read = file.read.bind(file) as (...given: readonly unknown[]) => Promise<unknown>;
      return Object.assign(file, {
        async read(...wished: readonly unknown[]) {
          await answers(given[0]);
          return read(...wished);
        },
      });
    },
  });
  // Carries the replacements over to named imports of the built-in module, which would otherwise
  // keep the old functions.
  syncBuiltinESMExports();
  return {
    song,
    get wellForMs() {
      // Counts from the later of the two ends: 12 seconds after a `hang(5000)` on a drive that is
      // plugged in, it gives 7000.
      return Math.max(0, Date.now() - Math.max(answersAt, backAt));
    },
    hang(ms) {
      answersAt = Date.now() + ms;
    },
    unplug(ms) {
      const away = `${folder} away`;
      // Already away: the first call's timeout brings it back, and there is no folder to rename.
      if (existsSync(away)) return;
      backAt = Date.now() + ms;
      renameSync(folder, away);
      setTimeout(() => renameSync(away, folder), ms);
    },
  };
}
