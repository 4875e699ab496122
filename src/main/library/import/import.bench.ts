import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import type { Report } from '../../../../tools/bench.ts';
import { libraryTrial } from '../library-running.fixture.ts';
import { makeVideo } from '../video.fixture.ts';
import { importLibrary } from './commit-imported.ts';
import { ImportJob } from './import-job.ts';

/** The large folder takes a minute: `npm run bench -- import whole`. */
const FILES = process.argv.includes('whole') ? 20_000 : 800;
const PART = FILES / 4;

/** One folder of small videos, as a whole and up to its first part. */
export default async function (report: Report): Promise<void> {
  const trial = libraryTrial();
  try {
    const folder = join(trial.folder, 'songs');
    writeVideos(folder);
    const startedAt = performance.now();
    let partSeconds = 0;
    let savingMs = 0;
    const songLibrary = importLibrary(trial.running);
    const job = new ImportJob({
      ...songLibrary,
      commit(songs, parsing) {
        const start = performance.now();
        const outcomes = songLibrary.commit(songs, parsing);
        savingMs += performance.now() - start;
        return outcomes;
      },
      publish({ imported }) {
        if (partSeconds === 0 && imported >= PART) partSeconds = (performance.now() - startedAt) / 1000;
      },
      conversion: null,
    });
    const loop = monitorEventLoopDelay({ resolution: 5 });
    loop.enable();
    job.start('folder', [folder], trial.settings);
    await job.wait();
    loop.disable();
    const allSeconds = (performance.now() - startedAt) / 1000;
    const imported = job.snapshot()?.imported;
    if (imported !== FILES) throw new Error(`Only ${imported} of ${FILES} videos were imported.`);

    report(`${PART} small videos come into the library`, partSeconds, 's', null);
    const growth = `${(allSeconds / partSeconds).toFixed(1)} times as long for 4 times as many`;
    report(`${FILES} small videos come into the library`, allSeconds, 's', growth);
    report('of that, saving', savingMs / allSeconds / 10, '%', null);
    report('the main loop waits meanwhile, 99th percentile', loop.percentile(99) / 1e6, 'ms', null);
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
  rmSync(model);
  for (let index = 0; index < FILES; index += 1) {
    const end = Buffer.from(`\0\0\0\u0010free${String(index).padStart(8)}`, 'latin1');
    writeFileSync(join(folder, `Artist ${index % 700} - Song ${index}.mp4`), Buffer.concat([video, end]));
  }
}
