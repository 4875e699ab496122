/*
 * Measures how long adding a singer takes while 5,000 requests are queued and no song is playing.
 * It starts a song, puts the queue into the store and the running state, completes the song, and
 * then times two rounds of clicks: one with a supplier that reports no delay, one with a supplier
 * that does. The second median is the result, the first is given beside it for comparison.
 */
import { median } from '../../../test/fixtures/median.ts';
import type { Report } from '../../../tools/bench.ts';
import type { QueueRequest } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { CUT_OFF } from '../preparation/preparation-queue.ts';
import { createSongPreparation } from '../preparation/song-preparation.ts';
import type { SongSupplier } from '../preparation/song-supplier.ts';
import { UNCONNECTED } from '../preparation/unconnected-songs.fixture.ts';
import { songTrial } from './song.fixture.ts';

const REQUESTS = 5_000;
const CLICKS = 40;

/** A click between two songs, while a whole queue waits for a service that doesn't answer. */
export default function (report: Report): void {
  const trial = songTrial();
  const { running, parts, services, perform } = trial;
  parts.deployment = { karaFun: null } as never;
  let delay: string | null = null;
  // Stands in for the service. `delay` reads the variable above at each call, so assigning it
  // later turns the same supplier from ready to waiting without rebuilding the queue.
  const supplier: SongSupplier = {
    needsRight: true,
    obstacle: () => null,
    delay: () => delay,
    prepare: () => 'Preparing.',
    async idle() {},
    authorise: async () => null,
    progress: () => CUT_OFF,
    follow() {},
  };
  services.preparation = createSongPreparation(running, services, { ...UNCONNECTED, karafun: supplier });
  services.showAutomation.allowStaging();
  perform({ type: 'start', generationId: 'g1' });

  const versions = Array.from({ length: REQUESTS }, (_, index): LibraryVersion => {
    const source = { provider: 'karafun', catalog: 'catalog', songId: String(index + 1) } as const;
    return { id: `kit-${index}`, title: `Song ${index}`, artist: 'Lo', rating: 'clean', source };
  });
  // Taken after the start, so that the requests and the playback of 'g1' are in it. The first
  // request serves as the pattern for the 5,000 others.
  const { state } = running;
  const [sung] = state.requests;
  if (!sung) throw new Error('Nobody sings.');
  const requests = versions.map(({ id }, index): QueueRequest => {
    return { ...sung, id: `request-${index}`, versionId: id, status: 'accepted', order: index + 2 };
  });
  // All versions share one existing file, but each has its own media entry.
  const media = versions.map(({ id }) => ({ id, path: trial.file, fingerprint: 'f'.repeat(64) }));
  const next = { ...state, versions: [...state.versions, ...versions], requests: [...state.requests, ...requests] };
  running.store.save(next, media);
  running.installShowState(next);
  // Ends the song that was started, so that the clicks fall between two songs.
  running.perform({ type: 'complete', generationId: 'g1' }, 'engine');

  const click = (name: string) => {
    const start = performance.now();
    perform({ type: 'addSinger', singer: { id: name, name } });
    return performance.now() - start;
  };
  // The index makes each singer's id new within the round, and the two round names keep the rounds
  // apart. The median of 40 keeps a single slow click from deciding the figure.
  const clicks = (name: string) => median(Array.from({ length: CLICKS }, (_, index) => click(`${name} ${index}`)));
  const ready = clicks('ready');
  // Must come after the ready round, which has to be measured without a delay.
  delay = 'Nobody answers.';
  const waiting = clicks('waiting');
  trial.close();
  report(
    'a click while 5,000 songs wait for a silent service',
    waiting,
    'ms',
    `while they are ready: ${ready.toFixed(1)} ms`,
  );
}
