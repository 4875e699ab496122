import { execFile } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import { type Chance, chanceFrom } from '../../../test/fixtures/chance.ts';
import { startVirtualTime } from '../../../test/fixtures/virtual-time.ts';
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { BumperCommand } from '../../bridges/display-sounds.ts';
import { NO_MISSING_SONGS, turnObstacle } from '../../domain/show/coming-up.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { isQueued } from '../../domain/show/request-status.ts';
import type { QueueRequest } from '../../domain/show/state.ts';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import type { AppWindow, Desktop } from '../../platform/platform.ts';
import type { SingerDisplay } from '../displays/singer-display.ts';
import { createSongPreparation } from '../preparation/song-preparation.ts';
import { UNCONNECTED } from '../preparation/unconnected-songs.fixture.ts';
import { singersOf } from '../show/song-media.ts';
import { migrateShowSchema } from '../store/migration.ts';
import { Store } from '../store/store.ts';
import { LOST_SONG, openNightService } from './night-service.fixture.ts';
import { type SongTrial, songTrial } from './song.fixture.ts';

/*
 * Whole karaoke nights in virtual time, each in a process of its own. Their rule: as long as one song can be sung, somebody
 * sings or will soon, and until then music plays. The host presses Play once, and again only for a song that he was asked
 * for while nobody else can sing. Whoever stays in the queue sings once.
 *
 * To see all of one night: `node src/main/playback/night.fixture.ts SEED`.
 */

const SECOND_MS = 1_000;
const MINUTE_MS = 60 * SECOND_MS;

const SONGS = 40;
/** The queue is kept as long as this, … */
const QUEUED = 8;
/** … and so many of them can always sing, whatever services do: nothing is left that would need the host. */
const FEWEST_READY = 3;
/** In a short one guests come in their own time, and now and then nobody is there who can sing. */
const QUEUED_AT_MOST = 4;

/** After a trouble, a service's songs have to come, one after the other, before they can be expected to start. */
const RECOVERY_MS = 6 * MINUTE_MS;
/** While nobody sings, for whoever could. */
const LONGEST_WAIT_MS = MINUTE_MS;
/** Without song and music, while somebody waits. */
const LONGEST_SILENCE_MS = 40 * SECOND_MS;
/** So often another one may become the next in one pause, beside what hands do. */
const MOST_CHANGES = 20;
const MOST_CHANGES_BY_HAND = 3;

/** What went wrong in the nights with these seeds, and the end of each. Empty: nothing. */
export async function faultsOfNights(seeds: readonly number[], atOnce: number): Promise<readonly string[]> {
  const faults: string[] = [];
  const left = [...seeds];
  const playOn = async () => {
    for (let seed = left.shift(); seed !== undefined; seed = left.shift()) {
      const told = await tellNight(seed);
      if (told !== null) faults.push(`The night with seed ${seed}:\n${told}`);
    }
  };
  await Promise.all(Array.from({ length: atOnce }, playOn));
  return faults;
}

const tellNight = (seed: number) =>
  new Promise<string | null>((resolve) => {
    const night = [import.meta.filename, String(seed)];
    execFile(process.execPath, night, { timeout: 5 * MINUTE_MS }, (error, events, faults) => {
      resolve(error && `${events.split('\n').slice(-40).join('\n')}${faults || 'It hangs.'}`);
    });
  });

/**
 * Half of the nights have troubles, the others only hands. Half of each have a short queue. Gives what went wrong; null:
 * nothing.
 */
async function playNight(seed: number): Promise<string | null> {
  const time = startVirtualTime();
  const chance = chanceFrom(seed + 1);
  const isShort = seed % 4 > 1;
  const trial = songTrial();
  keepInMemory(trial);
  const { running, services, perform } = trial;
  const tell = (event: string) => console.log(`${new Date(time.passed).toISOString().slice(11, 21)}  ${event}`);
  let fault: string | null = null;
  const fail = (sentence: string) => {
    fault ??= sentence;
  };
  console.error = (error: unknown) => fail(`A fault was reported: ${error instanceof Error ? error.stack : error}`);

  const online = {
    karafun: openNightService(trial, 'karafun', chance),
    partytyme: openNightService(trial, 'partytyme', chance),
  };
  const suppliers = { ...UNCONNECTED, karafun: online.karafun.songs, partytyme: online.partytyme.songs };
  services.preparation = createSongPreparation(running, services, suppliers);
  running.writeSettings({
    ...running.settings,
    hostSetupPending: false,
    autoBumperTrackId: 'waltz',
    pauseIntervalSeconds: chance.oneOf([0, 0, 5, 20]),
    rotationMode: chance.oneOf(['singer', 'fifo']),
  });

  const queue = () => running.state.requests.filter(({ status }) => isQueued(status));
  const nameOf = (id: string | null) => {
    const request = byId.find(running.state.requests, id ?? '');
    return request ? `${singersOf(running.state, request)} (${request.versionId})` : 'nobody';
  };
  const sourceOf = ({ versionId }: QueueRequest) => byId.find(running.state.versions, versionId)?.source;
  const isLost = ({ versionId }: QueueRequest) => versionId.startsWith('lost');
  const isHere = (request: QueueRequest) =>
    turnObstacle(running.state, running.settings, Date.now(), NO_MISSING_SONGS, request) === null;
  const canSing = (request: QueueRequest) => {
    const source = sourceOf(request);
    if (!isHere(request) || isLost(request)) return false;
    return !source || source.provider === 'youtube' || online[source.provider].wellForMs > RECOVERY_MS;
  };

  const asHost = (command: ShowCommand) => void running.perform(command, 'host');
  /** Guests save in a way of their own: who is next because of it comes later. */
  const asGuest = (singerId: string, command: ShowCommand) => {
    const { state, outcome } = running.apply(running.state, [{ actor: { role: 'singer', id: singerId }, command }]);
    if (!outcome.ok) return;
    running.store.save(state, []);
    running.install(state, [command]);
  };

  let wishes = 0;
  const wish = (kind: string) => {
    wishes += 1;
    const [id, singerId] = [`${kind}-${wishes}`, `Guest ${wishes}`];
    const songId = kind === 'lost' ? LOST_SONG : String(wishes);
    const source: StreamingSource =
      kind === 'partytyme'
        ? { provider: 'partytyme', catalog: 'consumer', videoId: songId }
        : { provider: 'karafun', catalog: 'catalog', songId };
    const version = { id, title: id, artist: '', rating: 'clean', ...(kind !== 'local' && { source }) } as const;
    perform({ type: 'addVersion', version }, { type: 'addSinger', singer: { id: singerId, name: singerId } });
    const media = running.store.media('v1');
    if (kind === 'local' && media) running.store.save(running.state, [{ ...media, id }]);
    asGuest(singerId, { type: 'request', requestId: id, singerId, versionId: id });
  };

  const comeBack = (singerId: string) => asHost({ type: 'setSingerAvailability', singerId, minutes: 0 });
  const soon = (work: () => void) => void setTimeout(work, chance.below(90) * SECOND_MS);
  const deeds: Record<string, (requestId: string, singerId: string) => void> = {
    'is moved': (requestId) => {
      const beforeRequestId = chance.oneOf([null, ...queue().map(({ id }) => id)]);
      asHost({ type: 'moveRequest', requestId, beforeRequestId });
    },
    'is promoted': (requestId) => asHost({ type: 'promoteRequest', requestId }),
    'is put on hold for a while': (_, singerId) => {
      asHost({ type: 'holdSinger', singerId });
      soon(() => comeBack(singerId));
    },
    'is sent away': (_, singerId) =>
      asHost({ type: 'setSingerAvailability', singerId, minutes: 1 + chance.below(3), releaseStaged: true }),
    'is removed': (requestId, singerId) => {
      asHost({ type: 'removeRequest', requestId });
      asHost({ type: 'removeSinger', singerId });
    },
    withdraws: (requestId, singerId) => asGuest(singerId, { type: 'withdrawRequest', requestId }),
    'goes away for a while': (_, singerId) => {
      asGuest(singerId, { type: 'setSingerAvailability', singerId, minutes: 1 + chance.below(3) });
      soon(() => asGuest(singerId, { type: 'setSingerAvailability', singerId, minutes: 0 }));
    },
  };

  const sung = new Set<string>();
  /** The songs that the host was asked for since the last one. */
  const askedFor = new Set<string>();
  let isLate = false;
  let changesOfNext = 0;
  let deedsInPause = 0;
  const act = () => {
    if (isLate) return;
    const wishForAny = () => wish(chance.oneOf(['local', 'karafun', 'karafun', 'partytyme', 'partytyme', 'lost']));
    if (isShort) {
      if (queue().length < QUEUED_AT_MOST && chance.below(6) === 0) wishForAny();
      if (queue().length === 0) return;
    } else {
      while (queue().length < QUEUED) wishForAny();
      while (queue().filter((request) => !sourceOf(request) && isHere(request)).length < FEWEST_READY) wish('local');
    }
    const { id, singerId } = chance.oneOf(queue());
    const deed = chance.oneOf(Object.keys(deeds));
    tell(`${nameOf(id)} ${deed}`);
    deedsInPause += 1;
    deeds[deed]?.(id, singerId ?? '');
  };
  const actOnAndOn = () => {
    act();
    setTimeout(actOnAndOn, chance.below(8 * SECOND_MS));
  };
  const changeOnAndOn = (provider: keyof typeof online) => {
    if (isLate) return;
    tell(`${provider} is ${online[provider].change()}`);
    setTimeout(() => changeOnAndOn(provider), (10 + chance.below(150)) * SECOND_MS);
  };
  /** The last songs are sung in peace. */
  const endTroubles = () => {
    isLate = true;
    tell('It is late: all services are well, and everybody comes back.');
    for (const service of Object.values(online)) service.become('well');
    for (const { id, archived } of running.state.singers) if (!archived) comeBack(id);
  };

  let next: string | null = null;
  await openDisplay(trial, chance, tell, {
    begins(requestId) {
      tell(`♪ ${nameOf(requestId)}`);
      if (sung.has(requestId)) fail(`${nameOf(requestId)} sings again.`);
      sung.add(requestId);
      askedFor.clear();
      changesOfNext = 0;
      deedsInPause = 0;
      if (sung.size === SONGS - QUEUED) endTroubles();
    },
    // A hand matters most while the next song starts.
    ends: () => void setTimeout(act, chance.below(3 * SECOND_MS)),
    hears() {
      const { stagedRequestId, playback } = running.state;
      if (stagedRequestId === next || playback) return;
      next = stagedRequestId;
      changesOfNext += 1;
      tell(`  next: ${nameOf(next)}`);
      if (changesOfNext > MOST_CHANGES + MOST_CHANGES_BY_HAND * deedsInPause) fail('The next one changes without end.');
    },
  });

  /** As he was asked to, also when the song still can't start. */
  const pressPlay = async () => {
    const answer = await services.transportActions.playPause(() => true, true);
    tell(`  The host presses Play${answer.ok ? '' : `: ${answer.error}`}`);
  };

  let [heardAt, sungAt] = [0, 0];
  const look = () => {
    const isSung = running.state.playback !== null;
    const waiting = queue().find((request) => canSing(request) && !askedFor.has(request.id));
    const isAsked = queue().some(({ id }) => askedFor.has(id));
    if (!isSung && !waiting && isAsked && chance.below(20) === 0) void pressPlay();
    if (isSung || !waiting) sungAt = time.passed;
    if (isSung || services.bumperMusic.playing || queue().length === 0) heardAt = time.passed;
    if (waiting && time.passed - sungAt > LONGEST_WAIT_MS) fail(`Nobody sings, and ${nameOf(waiting.id)} could.`);
    if (time.passed - heardAt > LONGEST_SILENCE_MS) fail('The room is silent.');
  };

  for (const service of Object.values(online)) service.become('well');
  services.showAutomation.allowStaging();
  services.playbackStart.start().then((answer) => answer.ok || fail(`The first song: ${answer.error}`), fail);
  await time.run(() => fault !== null || running.state.playback !== null);
  setInterval(look, SECOND_MS);
  actOnAndOn();
  if (seed % 2 === 1) for (const provider of ['karafun', 'partytyme'] as const) changeOnAndOn(provider);
  let read = 0;
  await time.run(() => {
    for (const { channel, values } of trial.told.slice(read)) {
      if (channel === 'host:show-notice') tell(`  The host reads: ${values[0]}`);
      const { stagedRequestId, playback } = running.state;
      if (channel === 'host:advance' && values[0] === true) askedFor.clear();
      const hasGivenUp = channel === 'host:advance' && values[0] === false && !playback;
      if (hasGivenUp && stagedRequestId !== null) askedFor.add(stagedRequestId);
    }
    read = trial.told.length;
    const isOver = isLate && !running.state.playback && queue().every(isLost);
    return fault !== null || isOver;
  });
  trial.close();
  return fault;
}

/** Each save would wait for the disk. */
function keepInMemory({ running, parts }: SongTrial): void {
  const media = running.store.media('v1');
  running.store.close();
  const db = new DatabaseSync(':memory:');
  migrateShowSchema(db);
  parts.store = new Store(db);
  running.store.save(running.state, media ? [media] : []);
}

interface Listener {
  begins(requestId: string): void;
  ends(): void;
  /** After each change of the show. */
  hears(): void;
}

/** The singer display: it plays what it is told to, and says how far it is. */
async function openDisplay(
  { running, parts, services }: SongTrial,
  chance: Chance,
  tell: (event: string) => void,
  { begins, ends, hears }: Listener,
): Promise<void> {
  const answer = ({ id, action }: BumperCommand) => {
    tell(action === 'start' ? '  music' : '  no music');
    setTimeout(() => services.bumperMusic.hearAnswer({ id, ok: true }), 50 + chance.below(SECOND_MS));
  };
  const window: Partial<AppWindow> = {
    send: (channel, command) => channel === displayBridge.onBumperCommand.channel && answer(command as BumperCommand),
    sendRecord() {},
  };
  const ensureReady = () => wait(chance.below(500));
  parts.display = { window, ready: true, ensureReady } as Partial<SingerDisplay> as SingerDisplay;
  parts.desktop = { ...parts.desktop, serveMedia() {} } as Partial<Desktop> as Desktop;

  const sing = async (generation: string) => {
    const { follow } = services.songOnDisplay;
    const length = 10 + chance.below(50);
    for (let position = 0; position < length; position += 5) {
      follow({ type: 'checkpoint', generation, position });
      await wait(5 * SECOND_MS);
      if (running.state.playback?.status !== 'paused') continue;
      tell('  Its account is lost, and the host skips it.');
      running.perform({ type: 'skip', generationId: generation, confirmed: true }, 'host');
      break;
    }
    ends();
    follow({ type: 'ended', generation, position: length });
    await wait(chance.below(500));
    follow({ type: 'silenced', generation });
  };
  let heard: string | null = null;
  parts.publishDisplay = () => {
    const { playback } = running.state;
    if (playback && playback.generationId !== heard) {
      heard = playback.generationId;
      begins(playback.requestId);
      void sing(heard);
    }
    hears();
  };

  Object.assign(running.application.facts, { resourcesFolder: running.profileFolder });
  const tracks = [{ id: 'waltz', name: 'Waltz', path: '/waltz.mp3' }];
  writeFileSync(join(running.profileFolder, 'bumper-tracks.json'), JSON.stringify(tracks));
  services.bumperMusic.open();
  services.bumperMusic.displayReady();
  await services.bumperMusic.setOutputAvailable(true);
}

if (import.meta.main) {
  const fault = await playNight(Number(process.argv[2]));
  if (fault !== null) process.stderr.write(`${fault}\n`);
  process.exit(fault === null ? 0 : 1);
}
