/*
 * Sends random sequences of commands through `applyCommand` and checks what must hold whatever the
 * sequence was. Each random step is turned into an envelope only when its turn comes, because the
 * ids, revision and host epoch in it are read from the state that the earlier steps left. Two
 * tests play whole evenings with relaunches in between, one throws misshapen fields at a single
 * prepared show, and one follows the rounds through successful starts.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import {
  addSinger,
  addSong,
  deepFrozen,
  drivenShow,
  ENGINE,
  HOST,
  request,
  singerActor,
} from '../../../test/fixtures/driven-show.ts';
import type { Settings } from '../settings/settings.ts';
import { applyCommand } from './apply-command.ts';
import type { CommandActor, CommandEnvelope, ShowCommand } from './commands.ts';
import { compactShow } from './compact-show.ts';
import { isUpcoming } from './request-status.ts';
import { hasShowTypes } from './show-types.ts';
import type { ShowState } from './state.ts';
import { validState } from './valid-state.ts';

const SINGERS = ['ann', 'bob', 'cat', 'dan'] as const;
const SONGS = ['solo', 'duet', 'stream', 'rude'] as const;

/**
 * One song of each sort that can be treated differently: a plain one, a duet, one with a streaming
 * source and one rated explicit.
 */
function preparedShow(): ShowState {
  const show = drivenShow();
  show.play(
    ...SINGERS.map(addSinger),
    addSong('solo'),
    addSong('duet', { isDuet: true }),
    addSong('stream', { source: { provider: 'youtube', videoId: 'abcdefghijk' } }),
    addSong('rude', { rating: 'explicit' }),
  );
  return show.state;
}

/** One command, made to fit the show at that moment often enough to get deep into an evening. */
interface Step {
  /**
   * A relaunch is no command. The tests that play whole evenings handle it themselves, before an
   * envelope is made.
   */
  readonly kind: ShowCommand['type'] | 'relaunch';
  readonly singer: string;
  readonly other: string | null;
  readonly song: string;
  /**
   * A single draw from 0 to 60 that serves for new ids, for picking a request and for minutes.
   * Since a run can have up to 100 steps, ids such as `request-7` come up again, so duplicates are
   * tried too.
   */
  readonly number: number;
  readonly flag: boolean;
  readonly seconds: number;
  readonly isStale: boolean;
}

/**
 * The weights add up to 76, so about one step in six is a request. Requesting, staging, starting
 * and completing lead the list because a show only moves on when they follow one another; the rare
 * kinds disturb it now and then.
 */
const STEP_KINDS: readonly (readonly [weight: number, kind: Step['kind']])[] = [
  [12, 'request'],
  [8, 'stage'],
  [8, 'start'],
  [6, 'complete'],
  [4, 'applause'],
  [3, 'playNow'],
  [3, 'editRequest'],
  [3, 'moveRequest'],
  [3, 'promoteRequest'],
  [2, 'accept'],
  [2, 'stop'],
  [2, 'skip'],
  [2, 'setSingerAvailability'],
  [2, 'removeRequest'],
  [1, 'setPolicy'],
  [1, 'withdrawRequest'],
  [1, 'rejectRequest'],
  [1, 'holdSinger'],
  [1, 'removeSinger'],
  [1, 'addSinger'],
  [1, 'renameSinger'],
  [1, 'addVersion'],
  [1, 'editVersion'],
  [1, 'removeLocalVersions'],
  [1, 'resetQueueOrder'],
  [1, 'release'],
  [1, 'pause'],
  [1, 'resume'],
  [1, 'photo'],
  [1, 'relaunch'],
];

const anyStep: fc.Arbitrary<Step> = fc.record({
  kind: fc.oneof(...STEP_KINDS.map(([weight, kind]) => ({ weight, arbitrary: fc.constant(kind) }))),
  singer: fc.constantFrom(...SINGERS),
  other: fc.option(fc.constantFrom(...SINGERS), { freq: 2 }),
  song: fc.constantFrom(...SONGS),
  number: fc.nat({ max: 60 }),
  flag: fc.boolean(),
  seconds: fc.nat({ max: 900 }),
  isStale: fc.integer({ min: 0, max: 19 }).map((chance) => chance === 0),
});

/**
 * A limit of 0 means none, while 2 is soon reached by four singers. The one blacklisted artist is
 * the name that `editVersion` steps give to songs, so a song can come onto the blacklist in the
 * middle of a show.
 */
const anySettings: fc.Arbitrary<Partial<Settings>> = fc.record({
  autoApprove: fc.boolean(),
  maxFutureRequestsPerSinger: fc.constantFrom(0, 2),
  rotationMode: fc.constantFrom('singer', 'fifo'),
  pauseIntervalSeconds: fc.constantFrom(0, 30),
  pointsEnabled: fc.boolean(),
  artistBlacklist: fc.constantFrom([], [], [], ['New Name']),
});

function commandOf(step: Step, state: ShowState): ShowCommand {
  const { kind, singer, other, song, number, flag } = step;
  const waiting = state.requests.filter(({ status }) => isUpcoming(status));
  // The extra place in the remainder leads past the end of the list and gives an id that isn't
  // waiting. With three waiting requests, number 5 picks index 1 and number 7 picks index 3, which
  // is 'missing'. With none waiting the result is 'missing' for any number.
  const existing = waiting[number % (waiting.length + 1)]?.id ?? 'missing';
  const requestId = `request-${number}`;
  const generationId = `generation-${number}`;
  // Mostly the generation that is playing. Only an unset flag with a number from 40 up gives an id
  // made from the number instead, which stands for a late message about another performance.
  const current = flag || number < 40 ? (state.playback?.generationId ?? generationId) : generationId;
  switch (kind) {
    case 'request':
      // Multiples of 7 ask without a singer. The second singer is drawn independently, so it can
      // be the same as the first.
      return { type: kind, requestId, singerId: number % 7 === 0 ? null : singer, versionId: song, coSingerId: other };
    case 'editRequest':
      return {
        type: kind,
        requestId: existing,
        singerId: number % 5 === 0 ? null : singer,
        versionId: song,
        ...(flag && { coSingerId: other }),
      };
    case 'moveRequest': {
      // Drawn from the same number but by another formula, so the pair varies. With three waiting,
      // number 5 moves index 1 before index 0. With two waiting, number 1 gives index 1 both
      // times, which asks a request to move before itself.
      const target = waiting[(number * 3 + 1) % (waiting.length + 1)]?.id ?? null;
      return { type: kind, requestId: existing, beforeRequestId: target };
    }
    case 'accept':
    case 'rejectRequest':
    case 'withdrawRequest':
    case 'removeRequest':
    case 'promoteRequest':
      return { type: kind, requestId: existing };
    case 'stage':
      return { type: kind, ...(flag && number < 20 && { requestId: existing }) };
    case 'start':
      return { type: kind, generationId };
    case 'playNow':
      return { type: kind, requestId, versionId: song, generationId };
    case 'complete':
      return { type: kind, generationId: current };
    case 'skip':
      return { type: kind, generationId: current, confirmed: flag };
    case 'setSingerAvailability':
      return { type: kind, singerId: singer, minutes: flag ? 0 : number };
    case 'holdSinger':
      return { type: kind, singerId: singer };
    case 'removeSinger':
      // The other three singers are never removed by a step, so there is somebody left to sing.
      return { type: kind, singerId: 'dan' };
    case 'renameSinger':
      return { type: kind, singerId: singer, name: ` ${requestId} ` };
    case 'addSinger':
      return addSinger(`singer-${number}`);
    case 'addVersion':
      return addSong(`song-${number}`);
    case 'editVersion':
      return { type: kind, id: song, title: requestId, artist: flag ? 'New Name' : '', isDuet: number % 2 === 0 };
    case 'removeLocalVersions':
      return { type: kind, ids: ['rude'] };
    case 'photo':
      return { type: kind, photoHash: 'a'.repeat(64) };
    case 'setPolicy':
      return {
        type: kind,
        policy: {
          ageRestricted: number % 8 === 0,
          includeVersionIds: flag ? null : [...SONGS],
          excludeVersionIds: number % 4 === 0 ? [song] : [],
        },
      };
    case 'relaunch':
      // Reached only from the test of misshapen fields, which doesn't sort out relaunches and
      // needs some real command to spoil.
      return { type: 'pause' };
    default:
      return { type: kind };
  }
}

/**
 * The role follows the kind, so that most commands come from somebody who would send them.
 * Applause and availability are tried both as the host and as a singer.
 */
function actorOf({ kind, singer, flag }: Step): CommandActor {
  if (kind === 'complete') return ENGINE;
  if (kind === 'photo' || kind === 'withdrawRequest') return singerActor(singer);
  return flag && (kind === 'applause' || kind === 'setSingerAvailability') ? singerActor(singer) : HOST;
}

function envelopeOf(step: Step, state: ShowState, commandId: string): CommandEnvelope {
  return {
    commandId,
    showId: state.showId,
    hostEpoch: state.hostEpoch,
    expectedRevision: state.revision - (step.isStale ? 1 : 0),
    actor: actorOf(step),
    command: commandOf(step, state),
  };
}

/** What every launch does to the show that it finds. */
function relaunched(state: ShowState, launch: number): ShowState {
  const playback = state.playback && { ...state.playback, status: 'paused' as const };
  // The new epoch makes any envelope built before the launch carry an old one, which the
  // compaction test uses when it sends a command again.
  return deepFrozen({ ...state, hostEpoch: `epoch-${launch}`, playback });
}

test('whatever is sent, the show stays valid, a refusal leaves only its receipt, and a repetition nothing', () => {
  return fc.assert(
    fc.property(anySettings, fc.array(anyStep, { minLength: 20, maxLength: 100 }), (settings, steps) => {
      let state = preparedShow();
      let nowMs = 1_000_000;
      steps.forEach((step, index) => {
        nowMs += step.seconds * 1000;
        if (step.kind === 'relaunch') {
          state = relaunched(state, index);
          return;
        }
        const envelope = envelopeOf(step, state, `step-${index}`);
        const { state: next, outcome } = applyCommand(state, envelope, settings, nowMs);
        deepFrozen(next);
        expect(validState(next, true)).toBe(true);
        expect(hasShowTypes(next)).toBe(true);
        // Exactly one receipt is added for each command, refused or not, and the earlier ones stay
        // as they were.
        expect(next.receipts.slice(0, -1)).toEqual(state.receipts);
        if (!outcome.ok) expect({ ...next, receipts: null }).toEqual({ ...state, receipts: null });
        expect(next.revision).toBe(state.revision + (outcome.ok ? 1 : 0));

        const again = applyCommand(next, envelope, settings, nowMs + 1);
        // After a success the revision has moved on, so this same envelope is now behind. It must
        // still get its first answer, and the very same state object, even at a later time.
        expect(again.state).toBe(next);
        expect(again.outcome).toEqual(outcome);
        state = next;
      });
    }),
  );
});

test('a command with fields of any other shape is an answer, never a fault', () => {
  const anyValue = fc.oneof(fc.jsonValue({ maxDepth: 2 }), fc.constantFrom(...SINGERS, ...SONGS, 'request', undefined));
  const fields = ['id', 'ids', 'singerId', 'coSingerId', 'versionId', 'requestId', 'beforeRequestId', 'generationId'];
  const others = ['version', 'singer', 'name', 'minutes', 'title', 'artist', 'policy', 'photoHash', 'hostAnnotations'];
  // Every one of these fields is present in each record, often with a value of the wrong type or
  // undefined. The command's `type` isn't among them, so the spread below leaves it alone and the
  // command still reaches its own function.
  const anyFields = fc.record(Object.fromEntries([...fields, ...others].map((field) => [field, anyValue])));
  // Prepared once and shared by all runs, which works because the result of each command is thrown
  // away and the next run starts from the same state.
  const prepared = drivenShow(preparedShow());
  prepared.play(request('request', 'ann', 'solo'), { type: 'stage' });
  return fc.assert(
    fc.property(anyStep, anyFields, (step, given) => {
      const { state } = prepared;
      const envelope = envelopeOf(step, state, 'step');
      const command = { ...envelope.command, ...given };
      expect(validState(applyCommand(state, { ...envelope, command }).state, true)).toBe(true);
    }),
    { numRuns: 500 },
  );
});

test('in singer rotation the rounds that are sung never fall, and nobody starts twice in one', () => {
  const anyTurn = fc.record({
    kind: fc.constantFrom('request', 'request', 'stage', 'start', 'complete'),
    singer: fc.constantFrom(...SINGERS),
  });
  return fc.assert(
    fc.property(fc.array(anyTurn, { maxLength: 100 }), (turns) => {
      const show = drivenShow(preparedShow());
      const sung = new Set<string>();
      let lastRound = 0;
      turns.forEach(({ kind, singer }, index) => {
        const generationId = show.state.playback?.generationId ?? `generation-${index}`;
        if (kind === 'request') show.send(request(`request-${index}`, singer, 'solo'));
        else if (kind === 'complete') show.send({ type: kind, generationId }, ENGINE);
        else if (kind === 'stage') show.send({ type: kind });
        else if (show.send({ type: 'start', generationId }).ok) {
          const started = show.state.requests.find(({ status }) => status === 'playing');
          const turn = `${started?.singerId} in round ${started?.round}`;
          expect(sung).not.toContain(turn);
          expect(started?.round).toBeGreaterThanOrEqual(lastRound);
          sung.add(turn);
          lastRound = started?.round ?? 0;
        }
      });
    }),
  );
});

test('a show that is compacted at each launch answers as if it never were', () => {
  return fc.assert(
    fc.property(anySettings, fc.array(anyStep, { minLength: 20, maxLength: 100 }), (settings, steps) => {
      let full = preparedShow();
      let compact = full;
      let earlier: CommandEnvelope | null = null;
      steps.forEach((step, index) => {
        if (step.kind === 'relaunch') {
          full = relaunched(full, index);
          compact = deepFrozen(compactShow(relaunched(compact, index)));
          expect(validState(compact, true)).toBe(true);
          return;
        }
        const envelope = envelopeOf(step, full, `step-${index}`);
        // The old command goes out again either with its original epoch or with the current one,
        // so both the answer to a plain repetition and the answer across a launch are compared.
        const resent = earlier && { ...earlier, hostEpoch: step.flag ? full.hostEpoch : earlier.hostEpoch };
        for (const sent of [resent, envelope, envelope]) {
          if (sent === null) continue;
          // Both shows get the same envelope at the same moment, one minute per step, so a
          // different outcome can only come from the compaction.
          const expected = applyCommand(full, sent, settings, index * 60_000);
          const answered = applyCommand(compact, sent, settings, index * 60_000);
          expect(answered.outcome).toEqual(expected.outcome);
          full = expected.state;
          compact = answered.state;
        }
        // The kept envelope is replaced only at a stale step, about one in twenty, so it usually
        // grows old across many commands and some launches before it is sent again.
        if (step.isStale || earlier === null) earlier = envelope;
      });
      expect(compactShow(compact)).toEqual(compactShow(full));
      const small = compactShow(full);
      // Compacting a show that is already compact must return the same object, not merely an equal
      // one.
      expect(compactShow(small)).toBe(small);
    }),
  );
});
