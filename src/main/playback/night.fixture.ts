import { execFile } from 'node:child_process';
import { chanceFrom } from '../../../test/fixtures/chance.ts';
import { startVirtualTime } from '../../../test/fixtures/virtual-time.ts';
import { NO_MISSING_SONGS, turnObstacle } from '../../domain/show/coming-up.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { isQueued } from '../../domain/show/request-status.ts';
import type { QueueRequest } from '../../domain/show/state.ts';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import type { Subscription } from '../preparation/media-folders.ts';
import { createSongPreparation } from '../preparation/song-preparation.ts';
import { UNCONNECTED } from '../preparation/unconnected-songs.fixture.ts';
import { singersOf } from '../show/song-media.ts';
import { openNightDisk, openNightDrive, tellsOfFullDisk } from './night-disk.fixture.ts';
import { openNightDisplay } from './night-display.fixture.ts';
import { openNightJudge } from './night-judge.fixture.ts';
import { LOST_SONG, openNightService, REFUSED_SONG } from './night-service.fixture.ts';
import { songTrial } from './song.fixture.ts';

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

/** Each guest has his songs in one place. Those of the last two can never be sung. */
const KINDS = ['local', 'local', 'drive', 'karafun', 'partytyme', 'lost', 'refused'] as const;
type Kind = (typeof KINDS)[number];
/** After so many songs somebody comes and wishes for three at once. */
const LATE_GUEST_AFTER = 12;

/** After a trouble, a service's songs have to come, one after the other, before they can be expected to start. */
const RECOVERY_MS = 6 * MINUTE_MS;
/** A start that it has held up ends first, and its song lets others go first for a while. */
const DRIVE_RECOVERY_MS = 2 * MINUTE_MS;
/** At the end nobody is left who can sing: nobody is named then, or called again and again. */
const QUIET_MS = 15 * MINUTE_MS;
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
 * Half of the nights have troubles, and two in three have hands that touch the queue. Half of each have a short queue. Gives
 * what went wrong; null: nothing.
 */
async function playNight(seed: number): Promise<string | null> {
  const time = startVirtualTime();
  const chance = chanceFrom(seed + 1);
  const isShort = seed % 4 > 1;
  const hasTroubles = seed % 2 === 1;
  const hasHands = seed % 3 > 0;
  const trial = songTrial();
  const disk = openNightDisk(trial);
  const { running, services, perform } = trial;
  const drive = openNightDrive(running);
  const tell = (event: string) => console.log(`${new Date(time.passed).toISOString().slice(11, 21)}  ${event}`);
  let fault: string | null = null;
  const fail = (sentence: string) => {
    fault ??= sentence;
  };
  console.error = (error: unknown) => {
    if (!tellsOfFullDisk(error)) fail(`A fault was reported: ${error instanceof Error ? error.stack : error}`);
  };

  const kindOf = ({ versionId }: QueueRequest) => versionId.replace(/-.*/, '') as Kind;
  const isHopeless = (request: QueueRequest) => ['lost', 'refused'].includes(kindOf(request));
  const judge = openNightJudge(trial, isHopeless, (request) => kindOf(request) === 'local', fail);
  const listenTo = (provider: Subscription) => ({
    refuses(versionId: string) {
      tell(`  ${versionId} is refused`);
      judge.refuses(versionId);
    },
    changes: () => judge.forgives(provider),
  });
  const online = {
    karafun: openNightService(trial, 'karafun', chance, listenTo('karafun')),
    partytyme: openNightService(trial, 'partytyme', chance, listenTo('partytyme')),
  };
  const suppliers = { ...UNCONNECTED, karafun: online.karafun.songs, partytyme: online.partytyme.songs };
  services.preparation = createSongPreparation(running, services, suppliers);
  running.writeSettings({
    ...running.settings,
    hostSetupPending: false,
    autoBumperTrackId: 'waltz',
    pauseIntervalSeconds: chance.oneOf([0, 0, 5, 20]),
    rotationMode: hasHands ? chance.oneOf(['singer', 'fifo']) : 'singer',
  });

  const queue = () => running.state.requests.filter(({ status }) => isQueued(status));
  const nameOf = (id: string | null) => {
    const request = byId.find(running.state.requests, id ?? '');
    return request ? `${singersOf(running.state, request)} (${request.versionId})` : 'nobody';
  };
  const isHere = (request: QueueRequest) =>
    turnObstacle(running.state, running.settings, Date.now(), NO_MISSING_SONGS, request) === null;
  const canSing = (request: QueueRequest) => {
    const kind = kindOf(request);
    if (!isHere(request) || isHopeless(request)) return false;
    if (kind === 'drive') return drive.wellForMs > DRIVE_RECOVERY_MS;
    return kind === 'local' || (kind in online && online[kind as keyof typeof online].wellForMs > RECOVERY_MS);
  };

  const soon = (work: () => void) => void setTimeout(work, chance.below(90) * SECOND_MS);
  /** While nothing can be saved, people try again. */
  const whenSaved = (work: () => void): void => (disk.isFull ? soon(() => whenSaved(work)) : work());
  const asHost = (command: ShowCommand) => whenSaved(() => void running.perform(command, 'host'));
  /** Guests save in a way of their own: who is next because of it comes later. */
  const asGuest = (singerId: string, command: ShowCommand) =>
    whenSaved(() => {
      const { state, outcome } = running.apply(running.state, [{ actor: { role: 'singer', id: singerId }, command }]);
      if (!outcome.ok) return;
      running.store.save(state, []);
      running.install(state, [command]);
    });

  let wishes = 0;
  const kinds = new Map<string, Kind>();
  const newGuest = (kind: Kind) => {
    const singerId = `Guest ${kinds.size + 1}`;
    kinds.set(singerId, kind);
    perform({ type: 'addSinger', singer: { id: singerId, name: singerId } });
    return singerId;
  };
  const wish = (singerId: string) => {
    const kind = kinds.get(singerId) ?? 'local';
    wishes += 1;
    const id = `${kind}-${wishes}`;
    const songId = { lost: LOST_SONG, refused: `${REFUSED_SONG}${wishes}` }[kind as string] ?? String(wishes);
    const source: StreamingSource =
      kind === 'partytyme'
        ? { provider: 'partytyme', catalog: 'consumer', videoId: songId }
        : { provider: 'karafun', catalog: 'catalog', songId };
    const isFile = kind === 'local' || kind === 'drive';
    const version = { id, title: id, artist: '', rating: 'clean', ...(!isFile && { source }) } as const;
    perform({ type: 'addVersion', version });
    const media = running.store.media('v1');
    if (isFile && media) {
      const path = kind === 'drive' ? drive.song : media.path;
      running.store.save(running.state, [{ ...media, id, path }]);
    }
    asGuest(singerId, { type: 'request', requestId: id, singerId, versionId: id });
    judge.wishes(id, singerId);
  };
  /** Somebody new, or one who has sung before. */
  const wishForAny = () => {
    const waiting = new Set(queue().map(({ singerId }) => singerId));
    const regulars = running.state.singers.filter(({ id, archived }) => !archived && kinds.has(id) && !waiting.has(id));
    const isNew = regulars.length === 0 || chance.below(3) === 0;
    wish(isNew ? newGuest(chance.oneOf(KINDS)) : chance.oneOf(regulars).id);
  };

  const comeBack = (singerId: string) => asHost({ type: 'setSingerAvailability', singerId, minutes: 0 });
  const deeds: Record<string, (requestId: string, singerId: string) => void> = {
    'is moved': (requestId) => {
      const beforeRequestId = chance.oneOf([null, ...queue().map(({ id }) => id)]);
      asHost({ type: 'moveRequest', requestId, beforeRequestId });
      for (const { singerId } of queue()) judge.touches(singerId);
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
    if (isLate || disk.isFull) return;
    if (isShort) {
      if (queue().length < QUEUED_AT_MOST && chance.below(6) === 0) wishForAny();
    } else {
      while (queue().length < QUEUED) wishForAny();
      while (queue().filter((request) => kindOf(request) === 'local' && isHere(request)).length < FEWEST_READY) {
        wish(newGuest('local'));
      }
    }
    if (queue().length === 0 || !hasHands) return;
    const { id, singerId } = chance.oneOf(queue());
    const deed = chance.oneOf(Object.keys(deeds));
    tell(`${nameOf(id)} ${deed}`);
    deedsInPause += 1;
    judge.touches(singerId);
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
  /** They matter most while the next song starts. */
  const troubles: Record<string, () => void> = {
    'The singer display stands still': () => display.standStill((2 + chance.below(8)) * SECOND_MS),
    'The disk is full': () => disk.fill((1 + chance.below(6)) * SECOND_MS),
    'The drive hangs': () => drive.hang(chance.below(180) * SECOND_MS),
  };
  const trouble = () => {
    if (isLate || !hasTroubles || chance.below(3) > 0) return;
    const name = chance.oneOf(Object.keys(troubles));
    tell(name);
    troubles[name]?.();
  };
  const lateGuestComes = () =>
    whenSaved(() => {
      const guest = newGuest('local');
      tell(`${guest} comes late, with three wishes`);
      for (let song = 0; song < 3; song += 1) wish(guest);
    });
  /** The last songs are sung in peace. */
  const endTroubles = () => {
    isLate = true;
    tell('It is late: all services are well, and everybody comes back.');
    for (const service of Object.values(online)) service.become('well');
    for (const { id, archived } of running.state.singers) if (!archived) comeBack(id);
    whenSaved(() => {
      wish(newGuest('refused'));
      wish(newGuest('refused'));
    });
  };

  let next: string | null = null;
  const display = await openNightDisplay(trial, chance, {
    tell,
    begins(requestId) {
      tell(`♪ ${nameOf(requestId)}`);
      if (sung.has(requestId)) fail(`${nameOf(requestId)} sings again.`);
      const request = byId.find(running.state.requests, requestId);
      if (request) judge.begins(request);
      sung.add(requestId);
      askedFor.clear();
      changesOfNext = 0;
      deedsInPause = 0;
      if (sung.size % LATE_GUEST_AFTER === 0) lateGuestComes();
      if (sung.size === SONGS - QUEUED) endTroubles();
    },
    // A hand matters most while the next song starts.
    ends() {
      setTimeout(act, chance.below(3 * SECOND_MS));
      setTimeout(trouble, chance.below(SECOND_MS));
    },
    hears() {
      judge.hears();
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
    judge.forgives(null);
    const answer = await services.transportActions.playPause(() => true, true);
    tell(`  The host presses Play${answer.ok ? '' : `: ${answer.error}`}`);
  };

  let [heardAt, sungAt] = [0, 0];
  const look = () => {
    const isSung = running.state.playback !== null;
    const waiting = queue().find((request) => canSing(request) && !askedFor.has(request.id));
    const isAsked = queue().some(({ id }) => askedFor.has(id));
    if (!isLate && !isSung && !waiting && isAsked && chance.below(20) === 0) void pressPlay();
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
  if (hasTroubles) for (const provider of ['karafun', 'partytyme'] as const) changeOnAndOn(provider);
  let read = 0;
  let quietSince: number | null = null;
  await time.run(() => {
    for (const { channel, values } of trial.told.slice(read)) {
      if (channel === 'host:show-notice') tell(`  The host reads: ${values[0]}`);
      const { stagedRequestId, playback } = running.state;
      if (channel === 'host:advance' && values[0] === true) askedFor.clear();
      const hasGivenUp = channel === 'host:advance' && values[0] === false && !playback;
      if (hasGivenUp && stagedRequestId !== null) askedFor.add(stagedRequestId);
    }
    read = trial.told.length;
    const isQuiet = isLate && !running.state.playback && queue().every(isHopeless);
    quietSince = isQuiet ? (quietSince ?? time.passed) : null;
    return fault !== null || (quietSince !== null && time.passed - quietSince > QUIET_MS);
  });
  trial.close();
  return fault;
}

if (import.meta.main) {
  const fault = await playNight(Number(process.argv[2]));
  if (fault !== null) process.stderr.write(`${fault}\n`);
  process.exit(fault === null ? 0 : 1);
}
