/*
 * Measures how long the host page waits for `mutateCollections` when a song is added to one
 * playlist, in a profile with a large library and a long history. The database is filled directly
 * through `Store` and closed before the application starts on it. The timing happens inside the
 * page, and the median goes to the report, beside the time that the JSON of the whole collections
 * takes by itself.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import '../../ui/src/window-bridges.ts';
import { KJ_PICKS_ID } from '../../src/domain/library/collections.ts';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import { migrateShowSchema } from '../../src/main/store/migration.ts';
import { openShowFile } from '../../src/main/store/show-file.ts';
import { Store } from '../../src/main/store/store.ts';
import type { Report } from '../../tools/bench.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { median } from '../fixtures/median.ts';
import { startApp } from './start-app.ts';

const PERFORMANCES = 10_000;
/** Enough to outlast what the page does at its start. */
const STARS = 300;

/** From the click on a star until the host page has the playlists and the history that follow from it. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-star-'));
  const songs = writeProfile(profile);
  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const { whole, size, stars } = await app.host.evaluate(
      async (playlistId, songs) => {
        // The clock runs in the page, so the way between this process and the browser is not in
        // the figures.
        const timed = async (work: () => Promise<unknown>) => {
          const start = performance.now();
          await work();
          return performance.now() - start;
        };
        // The page itself asks for all of it when it opens: only a page that has nothing yet gets it whole.
        const snapshot = JSON.stringify(await qmr.getCollections());
        // No call to the application is in this time: the text is parsed, written and parsed
        // again.
        const whole = await timed(async () => JSON.parse(JSON.stringify(JSON.parse(snapshot))));
        const stars: number[] = [];
        // Awaited one by one, so that no star waits behind an earlier one.
        for (const versionId of songs) {
          stars.push(await timed(() => qmr.mutateCollections({ type: 'add', playlistId, versionId })));
        }
        return { whole, size: snapshot.length, stars };
      },
      KJ_PICKS_ID,
      songs.slice(0, STARS),
    );
    // The size counts the characters of the JSON: 2,500,000 of them are shown as 2.5 MB.
    report(
      `a star is answered, ${songs.length.toLocaleString('en')} imported songs, ${PERFORMANCES.toLocaleString('en')} performances`,
      median(stars),
      'ms',
      `only writing and reading the ${(size / 1e6).toFixed(1)} MB of the whole snapshot: ${whole.toFixed(0)} ms`,
    );
  } finally {
    // Quitting waits for the application and its browser to end. Only then can the folder go
    // without anybody writing into it.
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

/** Gives the ids of the imported songs. */
function writeProfile(profile: string): readonly string[] {
  const state = largeShow();
  // Versions with a source are left out: what has none counts as imported here.
  const songs = state.versions.filter(({ source }) => !source);
  const db = openShowFile(join(profile, 'show.sqlite'), { readOnly: false });
  migrateShowSchema(db);
  const store = new Store(db);
  const path = join(profile, 'song.mp4');
  // One small file stands behind all the songs, which share its path and fingerprint. That is
  // enough because nothing is played.
  writeFileSync(path, 'a song');
  store.saveImportedMedia(
    state,
    songs.map(({ id }) => ({ id, path, fingerprint: '0'.repeat(64) })),
    profile,
  );
  // One transaction around all the records, since SQLite would otherwise commit them one at a
  // time. It has to be committed before the store closes, or the history is lost.
  db.exec('BEGIN');
  for (let index = 0; index < PERFORMANCES; index += 1) {
    // The songs repeat when there are fewer than performances: with 4,000 songs, performance 4,001
    // has the song at index 1.
    const { id: versionId = '', title = '', artist = '' } = songs[index % songs.length] ?? {};
    // Five minutes apart, counted from the start of 1970: index 2 gives 1970-01-01T00:10:00.000Z.
    const at = new Date(index * 300_000).toISOString();
    // Stays unique after padding, because the dashes end the number: "1-…" and "10-…" differ.
    const generationId = `${index}`.padEnd(36, '-');
    const singerId = state.singers[index % state.singers.length]?.id ?? null;
    store.collections.record({
      generationId,
      singerId,
      singer: 'A singer',
      versionId,
      title,
      artist,
      outcome: 'completed',
      at,
    });
  }
  db.exec('COMMIT');
  store.close();
  writeFileSync(join(profile, 'settings.json'), JSON.stringify({ ...DEFAULT_SETTINGS, hostSetupPending: false }));
  return songs.map(({ id }) => id);
}
