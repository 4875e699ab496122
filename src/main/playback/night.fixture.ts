import { execFile } from 'node:child_process';
import { chanceFrom } from '../../../test/fixtures/chance.ts';
import { startVirtualTime } from '../../../test/fixtures/virtual-time.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { Subscription } from '../preparation/media-folders.ts';
import { createSongPreparation } from '../preparation/song-preparation.ts';
import { UNCONNECTED } from '../preparation/unconnected-songs.fixture.ts';
import { openNightDisk, openNightDrive, tellsOfFullDisk } from './night-disk.fixture.ts';
import { openNightDisplay } from './night-display.fixture.ts';
import { openNightGuests, QUEUED } from './night-guests.fixture.ts';
import { type NightJudge, openNightJudge } from './night-judge.fixture.ts';
import { openNightService } from './night-service.fixture.ts';
import { songTrial } from './song.fixture.ts';

/*
 * Whole karaoke nights in virtual time, each in a process of its own. Their rules: as long as one song can be sung, somebody
 * sings or will soon, and until then music plays. The host presses Play once, and again only for a song that he was asked
 * for while nobody else can sing. Whoever stays in the queue sings once for each wish, in a fair turn, and is the one whom
 * the screens have named. A song that was refused is left alone.
 *
 * To see all of one night: `node src/main/playback/night.fixture.ts SEED`.
 */

const SECOND_MS = 1_000;
const MINUTE_MS = 60 * SECOND_MS;

const SONGS = 40;
/** After so many songs somebody comes and wishes for three at once. */
const LATE_GUEST_AFTER = 12;
/** At the end nobody is left who can sing. */
const LAST_REST_MS = 15 * MINUTE_MS;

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
 * Half of the nights have troubles, and in two of three hands touch the queue. Half of each have a short queue. Gives what
 * went wrong; null: nothing.
 */
async function playNight(seed: number): Promise<string | null> {
  const time = startVirtualTime();
  const chance = chanceFrom(seed + 1);
  const hasTroubles = seed % 2 === 1;
  const hasHands = seed % 3 > 0;
  const hasShortQueue = seed % 4 > 1;
  const trial = songTrial();
  const { running, services } = trial;
  const tell = (event: string) => console.log(`${new Date(time.passed).toISOString().slice(11, 21)}  ${event}`);
  let fault: string | null = null;
  const fail = (sentence: string) => {
    fault ??= sentence;
  };
  console.error = (error: unknown) => {
    if (!tellsOfFullDisk(error)) fail(`A fault was reported: ${error instanceof Error ? error.stack : error}`);
  };

  const openService = (provider: Subscription) =>
    openNightService(trial, provider, chance, {
      refuses(versionId) {
        tell(`  ${versionId} is refused`);
        judge.refuses(versionId);
      },
      changes: () => judge.forgives(provider),
    });
  const online = { karafun: openService('karafun'), partytyme: openService('partytyme') };
  const place = { disk: openNightDisk(trial), drive: openNightDrive(running), online };
  const guests = openNightGuests(trial, place, chance, hasShortQueue, tell);
  const judge: NightJudge = openNightJudge(trial, guests, fail);
  const suppliers = { ...UNCONNECTED, karafun: online.karafun.songs, partytyme: online.partytyme.songs };
  services.preparation = createSongPreparation(running, services, suppliers);
  running.writeSettings({
    ...running.settings,
    hostSetupPending: false,
    autoBumperTrackId: 'waltz',
    pauseIntervalSeconds: chance.oneOf([0, 0, 5, 20]),
    rotationMode: hasHands ? chance.oneOf(['singer', 'fifo']) : 'singer',
  });

  const sung = new Set<string>();
  /** The songs that the host was asked for since the last one. */
  const askedFor = new Set<string>();
  let isLate = false;
  let changesOfNext = 0;
  let deedsInPause = 0;
  const act = () => {
    if (isLate) return;
    guests.wish();
    if (!hasHands) return;
    deedsInPause += 1;
    guests.touch();
  };
  const actOnAndOn = () => {
    act();
    setTimeout(actOnAndOn, chance.below(8 * SECOND_MS));
  };
  const changeOnAndOn = (provider: Subscription) => {
    if (isLate) return;
    tell(`${provider} is ${online[provider].change()}`);
    setTimeout(() => changeOnAndOn(provider), (10 + chance.below(150)) * SECOND_MS);
  };
  /** They matter most while the next song starts. */
  const troubles: Record<string, () => void> = {
    'The singer display stands still.': () => display.standStill((2 + chance.below(8)) * SECOND_MS),
    'The disk is full.': () => place.disk.fill((1 + chance.below(6)) * SECOND_MS),
    'The drive hangs.': () => place.drive.hang(chance.below(180) * SECOND_MS),
    'The drive is unplugged.': () => place.drive.unplug(chance.below(180) * SECOND_MS),
  };
  const trouble = () => {
    if (isLate || !hasTroubles || chance.below(3) > 0) return;
    const name = chance.oneOf(Object.keys(troubles));
    tell(name);
    troubles[name]?.();
  };
  /** The last songs are sung in peace. */
  const endTroubles = () => {
    isLate = true;
    tell('It is late: all services are well, and everybody comes back.');
    for (const service of Object.values(online)) service.become('well');
    guests.endNight();
  };

  let next: string | null = null;
  const display = await openNightDisplay(trial, chance, {
    tell,
    begins(requestId) {
      tell(`♪ ${guests.nameOf(requestId)}`);
      if (sung.has(requestId)) fail(`${guests.nameOf(requestId)} sings again.`);
      const request = byId.find(running.state.requests, requestId);
      if (request) judge.begins(request);
      sung.add(requestId);
      askedFor.clear();
      changesOfNext = 0;
      deedsInPause = 0;
      if (sung.size % LATE_GUEST_AFTER === 0) guests.wishThrice();
      if (sung.size === SONGS - QUEUED) endTroubles();
    },
    ends() {
      // A hand matters most while the next song starts.
      setTimeout(act, chance.below(3 * SECOND_MS));
      setTimeout(trouble, chance.below(SECOND_MS));
    },
    hears() {
      judge.hears();
      const { stagedRequestId, playback } = running.state;
      if (stagedRequestId === next || playback) return;
      next = stagedRequestId;
      changesOfNext += 1;
      tell(`  next: ${guests.nameOf(next)}`);
      if (changesOfNext > MOST_CHANGES + MOST_CHANGES_BY_HAND * deedsInPause) fail('The next one changes without end.');
    },
  });

  /** As he was asked to, also when the song still can't start. */
  const pressPlay = async () => {
    judge.forgives(null);
    const answer = await services.transportActions.playPause(() => true, true);
    tell(`  The host presses Play${answer.ok ? '' : `: ${answer.error}`}`);
  };
  const talkToRoom = async () => {
    tell('  The host stops the music, and talks to the room.');
    services.bumperMusic.cancelAutomatic();
    await services.bumperMusic.stop();
    judge.hearsHost();
  };
  const look = () => {
    judge.looks(askedFor);
    if (hasHands && services.bumperMusic.playing && chance.below(60) === 0) talkToRoom().catch(() => {});
    const isAsked = guests.queue.some(({ id }) => askedFor.has(id));
    const canOthersSing = guests.queue.some((request) => guests.canSing(request) && !askedFor.has(request.id));
    const mayPress = isAsked && !canOthersSing && !running.state.playback && !isLate;
    if (mayPress && chance.below(60) === 0) void pressPlay();
  };

  for (const service of Object.values(online)) service.become('well');
  services.showAutomation.allowStaging();
  services.playbackStart.start().then((answer) => answer.ok || fail(`The first song: ${answer.error}`), fail);
  await time.run(() => fault !== null || running.state.playback !== null);
  setInterval(look, SECOND_MS);
  actOnAndOn();
  if (hasTroubles) for (const provider of ['karafun', 'partytyme'] as const) changeOnAndOn(provider);
  let read = 0;
  let restsSince: number | null = null;
  await time.run(() => {
    for (const { channel, values } of trial.told.slice(read)) {
      if (channel === 'host:show-notice') tell(`  The host reads: ${values[0]}`);
      const { stagedRequestId, playback } = running.state;
      if (channel === 'host:advance' && values[0] === true) askedFor.clear();
      const hasGivenUp = channel === 'host:advance' && values[0] === false && !playback;
      if (hasGivenUp && stagedRequestId !== null) askedFor.add(stagedRequestId);
    }
    read = trial.told.length;
    const isRest = isLate && !running.state.playback && guests.queue.every(guests.isHopeless);
    restsSince = isRest ? (restsSince ?? time.passed) : null;
    return fault !== null || (restsSince !== null && time.passed - restsSince > LAST_REST_MS);
  });
  trial.close();
  return fault;
}

if (import.meta.main) {
  const fault = await playNight(Number(process.argv[2]));
  if (fault !== null) process.stderr.write(`${fault}\n`);
  process.exit(fault === null ? 0 : 1);
}
