/*
 * Times the import of a folder of generated videos into a trial library, until the job's `wait`
 * resolves. It wraps `commit` to add up the time spent on saving, and measures how long the main
 * loop is held meanwhile. A wrong count of imported songs throws before anything is reported.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Report } from '../../../../tools/bench.ts';
import { longestStretch } from '../../../../tools/processor-time.ts';
import { libraryTrial } from '../library-running.fixture.ts';
import { makeVideo } from '../video.fixture.ts';
import { importLibrary } from './commit-imported.ts';
import { ImportJob } from './import-job.ts';

/** The large folder takes a minute: `npm run bench -- import whole`. */
const FILES = process.argv.includes('whole') ? 20_000 : 800;

/** One folder of small videos. */
export default async function (report: Report): Promise<void> {
  const trial = libraryTrial();
  try {
    const folder = join(trial.folder, 'songs');
    writeVideos(folder);
    const startedAt = performance.now();
    let savingMs = 0;
    const songLibrary = importLibrary(trial.running);
    const job = new ImportJob({
      ...songLibrary,
      // Comes after the spread, so it takes the place of the library's own `commit`, which it
      // still calls.
      commit(songs, parsing) {
        const start = performance.now();
        const outcomes = songLibrary.commit(songs, parsing);
        savingMs += performance.now() - start;
        return outcomes;
      },
      publish() {},
      conversion: null,
    });
    const held = await longestStretch(() => {
      job.start('folder', [folder], trial.settings);
      return job.wait();
    });
    const seconds = (performance.now() - startedAt) / 1000;
    const imported = job.snapshot()?.imported;
    if (imported !== FILES) throw new Error(`Only ${imported} of ${FILES} videos were imported.`);

    report(`${FILES} small videos come into the library`, seconds, 's', `${(FILES / seconds).toFixed(0)} a second`);
    // Milliseconds over seconds, divided by 10, gives percent: 500 ms out of 4 s is 500 / 4 / 10 =
    // 12.5.
    report('of that, saving', savingMs / seconds / 10, '%', null);
    report('the main loop is held at most meanwhile', held, 'ms', null);
  } finally {
    trial.close();
  }
}

/** The same video each time, with its number behind it. */
function writeVideos(folder: string): void {
  mkdirSync(folder);
  const model = join(folder, 'model.mp4');
  makeVideo(model, 'red');
  const video = readFileSync(model);
  // Must be gone before the import, or the folder would hold one video more than `FILES`.
  rmSync(model);
  for (let index = 0; index < FILES; index += 1) {
    const end = Buffer.from(`\0\0\0\u0010free${String(index).padStart(8)}`, 'latin1');
    writeFileSync(join(folder, `Artist ${index % 700} - Song ${index}.mp4`), Buffer.concat([video, end]));
  }
}
