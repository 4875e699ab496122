/*
 * Kills a restoring child process at moments spread over the restore and checks which show its
 * profile holds afterwards. The first run goes undisturbed and measures how long a restore takes;
 * the later ones divide that time among their kills. Each run has a profile folder of its own, so
 * nothing carries over from the one before. The shows are told apart by their id, 'old' or 'new'.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdtempDisposableSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createInitialState } from '../../domain/show/initial-state.ts';
import { removeLeftFolders } from '../../machine/own-folder.ts';
import { Store } from '../store/store.ts';

/** A few hundred take some minutes: CRASHES=300 vitest run restore-crash */
const crashes = Number(process.env.CRASHES ?? 5);
const restorer = join(import.meta.dirname, '../../../test/fixtures/show-restorer.ts');

test(
  'whenever a restore is killed, one of the two shows is there, whole, and the old one is never lost',
  async () => {
    using folder = mkdtempDisposableSync(join(tmpdir(), 'restore-crash-'));
    const place = (...names: readonly string[]) => join(folder.path, ...names);
    await write(place('new.zsn'), 'new');
    await write(place('profile.zsn'), 'old');
    /** From the check to the end of the restore. */
    let duration = 0;
    const found = new Set<string>();
    for (let crash = 0; crash <= crashes; crash += 1) {
      const profile = place(`profile-${crash}`);
      cpSync(place('profile.zsn'), join(profile, 'show.sqlite'));
      const child = spawn(process.execPath, [restorer, profile, place('new.zsn')], {
        stdio: ['ignore', 'pipe', 'inherit'],
        env: { ...process.env, NODE_COMPILE_CACHE: place('compiled') },
      });
      // 'close' comes only once, so the listener has to be there before anything else is awaited.
      const ended = once(child, 'close');
      await once(child.stdout, 'data');
      const start = performance.now();
      // The first one ends by itself.
      if (crash > 0) {
        // With 5 crashes and a restore of 100 ms, the kills come 0, 20, 40, 60 and 80 ms after the
        // child's first output.
        await wait((duration * (crash - 1)) / crashes);
        child.kill('SIGKILL');
      }
      await ended;
      // Only the undisturbed run sets this, as it is 0 just until then. A killed run would measure
      // too short a time.
      duration ||= performance.now() - start;

      removeLeftFolders(profile);
      expect(readdirSync(profile).filter((name) => name.startsWith('.qmr'))).toEqual([]);
      const now = await read(join(profile, 'show.sqlite'));
      found.add(now);
      expect(['old', 'new']).toContain(now);
      // Once the new show is in place, the old one has to be among the backups.
      if (now === 'old') continue;
      const [kept = ''] = readdirSync(join(profile, 'show-restore-backups')).filter((name) => name.endsWith('.sqlite'));
      expect(await read(join(profile, 'show-restore-backups', kept))).toBe('old');
    }
    // Both must have turned up, or the kills all fell on the same side of the switch and proved
    // little.
    expect([...found].sort()).toEqual(['new', 'old']);
  },
  60_000 + crashes * 20_000,
);

async function write(path: string, showId: string): Promise<void> {
  const live = `${path}.live`;
  const store = await Store.openForHost(live);
  store.save(createInitialState(showId, 'epoch'));
  await store.backup(path);
  store.close();
}

async function read(path: string): Promise<string> {
  if (!existsSync(path)) return 'none';
  const store = await Store.openForHost(path);
  try {
    return store.load()?.showId ?? 'none';
  } finally {
    store.close();
  }
}
