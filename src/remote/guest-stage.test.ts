/*
 * Checks the projection of the stage, the rule for recording ids and the cleaning of texts. Most
 * cases start from one full, valid stage and change a single member, so a refusal can only come
 * from that change.
 */
import { expect, test } from 'vitest';
import { isGuestRecordingId, projectGuestStage } from './guest-stage.ts';
import { guestText, isGuestName, isGuestText } from './guest-text.ts';

const row = { title: 'Gone', artist: '', singer: 'Ida & Bo', position: 1, status: 'queued' };
const song = {
  title: 'I Will',
  artist: 'Ida Lo',
  singer: 'Bo',
  versionId: 'version-1',
  status: 'playing',
  source: 'karafun',
  recordingId: 'karafun:catalog:7',
  timing: { position: 3.5, duration: 200 },
};
/**
 * The letters in the id matter: a test below turns them into capitals to break the id.
 */
const applause = { id: '0f8fad5b-d9cb-469f-a165-70867728950e', atMs: 5 };
const stage = {
  nowPlaying: song,
  queue: [row, { ...row, position: 2, status: 'preparing', ownRequestId: 'mine' }],
  queueTruncated: false,
  applause,
  fulfilledSuggestions: [{ id: 'one', title: 'Wished' }],
};

test('a stage holds what guests get, and nothing else', () => {
  expect(projectGuestStage(stage)).toEqual(stage);
  // Adds unknown members at each level: the stage, the song, a queue row and the applause. They
  // have to vanish without making the stage invalid.
  const more = {
    ...stage,
    generation: 'x',
    nowPlaying: { ...song, singerId: 'x' },
    queue: [{ ...row, requestId: 'x' }],
    applause: { ...applause, generation: 'x' },
  };
  expect(projectGuestStage(more)).toEqual({ ...stage, queue: [row] });
  const least = { nowPlaying: null, queue: [], queueTruncated: false };
  expect(projectGuestStage(least)).toEqual(least);
  // `toEqual` overlooks members that are undefined, so the keys are compared too: an absent option
  // must not turn up as a key.
  expect(Object.keys(projectGuestStage(least) ?? {})).toEqual(Object.keys(least));
});

test('an applause that is wrong takes nothing else away', () => {
  const { applause: _, ...rest } = stage;
  expect(projectGuestStage({ ...stage, applause: { ...applause, id: applause.id.toUpperCase() } })).toEqual(rest);
  expect(projectGuestStage({ ...stage, applause: null })).toEqual(rest);
});

// Each change is laid over the valid stage. The queue of 31 has correct positions, so only its
// length, one above the limit of 30, can refuse it.
test.each<[string, object]>([
  ['no song and no null', { nowPlaying: undefined }],
  ['a song past its end', { nowPlaying: { ...song, timing: { position: 201, duration: 200 } } }],
  ['a song without a length', { nowPlaying: { ...song, timing: { position: 0, duration: 0 } } }],
  ['a recording of another source', { nowPlaying: { ...song, source: 'partytyme' } }],
  ['a recording without a source', { nowPlaying: { ...song, source: undefined } }],
  ['a gap in the queue', { queue: [{ ...row, position: 2 }] }],
  ['a row without a title', { queue: [{ ...row, title: ' ' }] }],
  ['an odd character', { queue: [{ ...row, artist: 'Ida\u0007' }] }],
  ['a queue that is too long', { queue: Array.from({ length: 31 }, (_, index) => ({ ...row, position: index + 1 })) }],
  ['a suggestion twice', { fulfilledSuggestions: [stage.fulfilledSuggestions[0], stage.fulfilledSuggestions[0]] }],
])('a stage with %s is none', (_, change) => {
  expect(projectGuestStage({ ...stage, ...change })).toBe(null);
});

// 'toString' stands for names that every object inherits: they must not pass as a source. One
// provider can serve two sources, as the first two rows show.
test.each([
  ['youtube:aaaaaaaaaaa', 'youtube', true],
  ['youtube:aaaaaaaaaaa', 'karaokenerds', true],
  ['youtube:aaaaaaaaaaa', 'karafun', false],
  ['youtube:aaaaaaaaaaa', undefined, false],
  ['youtube:aaaaaaaaaaa', 'toString', false],
  ['partytyme:consumer:12', 'partytyme', true],
  [`sha256:${'a'.repeat(64)}`, 'local', false],
])('the recording %s of %s: %s', (id, source, isRight) => {
  expect(isGuestRecordingId(id, source)).toBe(isRight);
});

// The last text has 101 units, since the microphone takes two. Cutting at 100 leaves half of it,
// which is dropped too, so 99 letters remain. In the second, a tab and a null character become one
// space, and the damaged end is trimmed away.
test.each([
  ['Ida', 'Ida'],
  ['Ida\t\u0000Lo\ufffd', 'Ida Lo'],
  ['Çağ 🎤', 'Çağ 🎤'],
  [`${'a'.repeat(99)}🎤`, 'a'.repeat(99)],
])('%j is shown to guests as %j', (text, shown) => {
  expect(guestText(text, 100)).toBe(shown);
  expect(isGuestText(shown, 100) && isGuestName(shown, 100)).toBe(true);
});
