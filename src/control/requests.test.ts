/*
 * Feeds the parsers of this folder with requests as plain data, without a running host. One table
 * holds values that have to come back unchanged, another holds values that have to be refused, and
 * each row pairs a parser with its input. The remaining tests cover what doesn't fit there:
 * shortcuts that are rewritten, addresses of the companion, and a reply whose token is judged by
 * whether it was asked for.
 */
import { expect, test } from 'vitest';
import { isEndpoint, parseControlHomeAssistantStatus } from './home-assistant.ts';
import { parseControlLibraryQuery } from './library.ts';
import { parseControlOperation } from './operations.ts';
import { parseControlQueueEnvelope } from './queue.ts';
import { parseControlRoomAction } from './room.ts';
import { controlSettingsDefinitions, parseControlSettingsAction } from './settings.ts';

/**
 * Good in every field, so that a row can spoil a single one. The id needs letters in it: the row
 * that puts it in upper case would otherwise change nothing.
 */
const ENVELOPE = {
  commandId: '0b5f5a3e-6f0c-4a52-9d52-3f1f6a1c9d10',
  showId: 'show',
  hostEpoch: 'epoch',
  expectedRevision: 3,
  command: { type: 'resetQueueOrder' },
};
/**
 * Names no partner, so the rows can tell a missing coSingerId from one that is null.
 */
const WISH = { type: 'request', requestId: 'r', versionId: 'v', singerId: null };
/**
 * Replaces only the command, so a refusal can't come from the fields around it.
 */
const inEnvelope = (command: object) => ({ ...ENVELOPE, command });
const query = (text: string) => new URLSearchParams(text);

test.each([
  [parseControlQueueEnvelope, inEnvelope(WISH)],
  // Nobody sings along any more, which isn't the same as not saying it.
  [parseControlQueueEnvelope, inEnvelope({ ...WISH, type: 'editRequest', coSingerId: null })],
  [parseControlQueueEnvelope, inEnvelope({ type: 'moveRequest', requestId: 'r', beforeRequestId: null })],
  [parseControlRoomAction, { action: 'start', slug: 'the-venue' }],
  [parseControlOperation, { operation: 'playback.play' }],
  [parseControlOperation, { operation: 'reports.list', period: '30', page: 0 }],
  [parseControlOperation, { operation: 'tempo.set', value: 80, generation: 'g' }],
  [parseControlSettingsAction, { action: 'set', key: 'hostHandle', value: null }],
  [parseControlSettingsAction, { action: 'toggle', key: 'sourceVisibility.youtube' }],
])('%o takes %j as it is', (parse, value) => {
  // Strict equality also tells a missing key from one that is undefined: a parser that added
  // `coSingerId: undefined` to the first wish would fail here.
  expect(parse(value)).toStrictEqual(value);
});

// The rows lie close to accepted input: period 30 is a number instead of text, tempo 82 is within
// the range but no step of 5, and limit 050 differs from 50 only by its zero.
test.each([
  [parseControlQueueEnvelope, { ...ENVELOPE, expectedRevision: '3' }],
  [parseControlQueueEnvelope, { ...ENVELOPE, commandId: ENVELOPE.commandId.toUpperCase() }],
  [parseControlQueueEnvelope, inEnvelope({ ...ENVELOPE.command, requestId: 'r' })],
  [parseControlQueueEnvelope, inEnvelope({ type: 'request', requestId: 'r', versionId: 'v' })],
  [parseControlQueueEnvelope, inEnvelope({ type: 'stop', requestId: 'r' })],
  [parseControlRoomAction, { action: 'start', slug: 'api' }],
  [parseControlRoomAction, { action: 'stop', slug: 'the-venue' }],
  [parseControlOperation, { operation: 'constructor' }],
  [parseControlOperation, { operation: 'playback.status', extra: 1 }],
  [parseControlOperation, { operation: 'singers.list' }],
  [parseControlOperation, { operation: 'reports.list', period: 30, page: 0 }],
  [parseControlOperation, { operation: 'tempo.set', value: 82 }],
  [parseControlOperation, { operation: 'shortcuts.set', action: 'toString', bindings: [] }],
  [parseControlOperation, { operation: 'shortcuts.set', action: 'stop', bindings: ['Hyper+KeyK'] }],
  [parseControlSettingsAction, { action: 'set', key: 'constructor', value: 1 }],
  [parseControlSettingsAction, { action: 'set', key: 'hostHandle' }],
  [parseControlSettingsAction, { action: 'toggle', key: 'sourceVisibility' }],
  // No script gives itself more rights, or names the program that is started for downloads.
  [parseControlSettingsAction, { action: 'toggle', key: 'localPlaybackControlEnabled' }],
  [parseControlSettingsAction, { action: 'set', key: 'ytDlpExecutable', value: '/tmp/x' }],
  [parseControlSettingsAction, { action: 'set', key: 'providerCatalogProfiles.karafun', value: '/tmp/x' }],
  [parseControlLibraryQuery, query('q=a&q=b')],
  [parseControlLibraryQuery, query('limit=101')],
  [parseControlLibraryQuery, query('limit=050')],
  [controlSettingsDefinitions, query('key=')],
])('%o refuses %j', (parse, value) => {
  // Asks for an error with a code, so a parser that merely trips over its input with a plain
  // TypeError doesn't pass. The cast is needed because the parsers take different types of input.
  expect(() => parse(value as never)).toThrow(expect.objectContaining({ code: expect.any(String) }));
});

test('keys of a shortcut come in their usual order', () => {
  const operation = { operation: 'shortcuts.set', action: 'stop', bindings: ['Shift+Control+KeyK'] };
  expect(parseControlOperation(operation)).toEqual({ ...operation, bindings: ['Control+Shift+KeyK'] });
});

test.each([
  ['http://127.0.0.1:8123/', true],
  ['https://home.example:8443', true],
  ['http://home.example', false],
  ['http://127.0.0.1.home.example', false],
  ['https://user@home.example', false],
  ['https://home.example/path', false],
  ['https://home.example:0', false],
  ['https://home.example:70000', false],
])('%s as the address of the companion: %s', (address, isGood) => {
  expect(isEndpoint(address)).toBe(isGood);
});

// The same object is read twice and only the flag differs: without it, the token is one key too
// many. The device id is borrowed from the envelope because it has to be a v4 UUID as well.
test('a token that nobody asked for is refused', () => {
  const status = {
    configured: true,
    deviceId: ENVELOPE.commandId,
    endpoint: 'http://127.0.0.1',
    token: 't'.repeat(43),
  };
  expect(parseControlHomeAssistantStatus(status, true)).toEqual(status);
  expect(() => parseControlHomeAssistantStatus(status, false)).toThrow('invalid Home Assistant');
});
