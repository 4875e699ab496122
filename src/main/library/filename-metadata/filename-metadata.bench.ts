/*
 * Measures how long reading and applying file names keeps the main loop from other work, with a
 * large library and 32 templates. It fills a trial library, walks through the whole preview part
 * by part, then applies 200 of the proposals found. Next to these it reports what the same reading
 * costs in one go on this thread, and what a plain save costs.
 */
import { largeShow } from '../../../../test/fixtures/large-show.ts';
import type { Report } from '../../../../tools/bench.ts';
import { longestStretch, processorTime } from '../../../../tools/processor-time.ts';
import { libraryTrial } from '../library-running.fixture.ts';
import { FilenameMetadata } from './filename-metadata.ts';
import { readNames } from './read-names.ts';

/** As many as there may be; the last one fits. */
const TEMPLATES = Array.from(
  { length: 32 },
  (_, index) => `{Disc ${index}} - {Artist} - {Title} - ${31 - index || '{Mix}'}`,
);

/** The names of a large library, read by as many templates as there may be. */
export default async function (report: Report): Promise<void> {
  const trial = libraryTrial();
  try {
    const versions = largeShow().versions.map(({ source, ...version }) => version);
    const media = versions.map(({ id, artist, title }, index) => ({
      id,
      path: `/songs/SBN-${index} - ${artist} - ${title} - Live.mp4`,
      fingerprint: index.toString(16).padStart(64, '0'),
    }));
    trial.state = { ...trial.state, versions };
    trial.settings = { ...trial.settings, metadataTemplates: TEMPLATES };
    trial.running.store.save(trial.state, media);
    const metadata = new FilenameMetadata(trial.running);

    const rows: { readonly id: string; readonly token: string }[] = [];
    const startedAt = performance.now();
    const preview = async () => {
      // Each part names the start of the next one; null ends the walk.
      for (let start: number | null = 0; start !== null; ) {
        const part = await metadata.preview(trial.settings, true, start);
        // The text is thrown away. Making it counts towards the time that the loop is held.
        JSON.stringify(part);
        rows.push(...part.proposals);
        start = part.next;
      }
    };
    const held = await longestStretch(preview);
    const seconds = (performance.now() - startedAt) / 1000;
    // Unchanged songs are listed as well, so each song must give a row. Fewer would mean that less
    // work was measured than reported.
    if (rows.length !== versions.length) throw new Error(`Only ${rows.length} names were read.`);
    // A sample is enough for the comparison, which is scaled up below: if 2000 songs took 300 ms,
    // a library of 10,000 would be given as 1500 ms.
    const songs = versions.slice(0, 2000).map((version, index) => ({ version, path: media[index]?.path ?? '' }));
    const inOne = processorTime(() =>
      readNames({ songs, templates: TEMPLATES, fallback: 'filename', includeUnchanged: true }),
    );
    const beside = `${Math.round((inOne * versions.length) / songs.length)} ms in one go`;
    report(
      `${versions.length} file names and ${TEMPLATES.length} templates hold the main loop at most`,
      held,
      'ms',
      beside,
    );
    report('until the last of them is read', seconds, 's', null);
    // These tokens hold only because the preview ran with the very templates that are in the
    // trial's settings, which is where applying takes them from.
    const applied = await longestStretch(() => metadata.apply(rows.slice(0, 200)));
    const { state } = trial;
    // Saving is part of applying, so this shows how much of the time above is due to it.
    const saved = processorTime(() => trial.running.store.save({ ...state, revision: state.revision + 1 }));
    report('200 of them, applied and saved, hold it at most', applied, 'ms', `any save: ${Math.round(saved)} ms`);
  } finally {
    trial.close();
  }
}
