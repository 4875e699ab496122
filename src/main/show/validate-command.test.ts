/*
 * Checks which values validateCommand lets through and in what form: the first table pairs an
 * input with the exact command expected, the second lists inputs that must give null. The cases
 * lean on the limits and field readers of the validator, so a change there has to be matched here.
 */
import { expect, test } from 'vitest';
import { validateCommand } from './validate-command.ts';

const request = { type: 'request', requestId: 'r1', singerId: null, versionId: 'v1' };

test.each([
  [{ type: 'start', generationId: 'chosen by the page' }, { type: 'start' }],
  [{ type: 'stage', requestId: 'r1' }, { type: 'stage' }],
  [request, request],
  [
    { ...request, coSingerId: null, status: 'playing' },
    { ...request, coSingerId: null },
  ],
  [
    { type: 'addSinger', singer: { id: 's1', name: ' Ana ', unavailableUntilMs: 5 } },
    { type: 'addSinger', singer: { id: 's1', name: ' Ana ' } },
  ],
  [
    { type: 'setSingerAvailability', singerId: 's1', minutes: 60 },
    { type: 'setSingerAvailability', singerId: 's1', minutes: 60 },
  ],
  [
    { type: 'editVersion', id: 'v1', title: 'Song', artist: '', hostAnnotations: { tags: [], notes: 'a\r\nb' } },
    { type: 'editVersion', id: 'v1', title: 'Song', artist: '', hostAnnotations: { tags: [], notes: 'a\nb' } },
  ],
])('%j is accepted with its own fields only', (value, command) => {
  // Strict equality also tells a missing key from one that is undefined, so an absent coSingerId
  // must stay absent.
  expect(validateCommand(value)).toStrictEqual(command);
});

// Several fail by a single detail: 61 minutes is one above the limit, hostAnnotations may be
// missing but not null, and a request must name singerId even when it is null.
test.each([
  [{ type: 'playNow', requestId: 'r1', versionId: 'v1', generationId: 'g1' }],
  [{ type: 'complete', generationId: 'g1' }],
  [{ type: 'skip', generationId: 'g1' }],
  [{ type: 'request', requestId: 'r1', versionId: 'v1' }],
  [{ ...request, coSingerId: 7 }],
  [{ type: 'setSingerAvailability', singerId: 's1', minutes: 61 }],
  [{ type: 'setSingerAvailability', singerId: 's1', minutes: 2.5 }],
  [{ type: 'renameSinger', singerId: 's1', name: ' ' }],
  [{ type: 'editVersion', id: 'v1', title: 'x'.repeat(501), artist: '' }],
  [{ type: 'editVersion', id: 'v1', title: 'Song', artist: '', hostAnnotations: null }],
  [{ type: 'moveRequest', requestId: 'r1' }],
  [{ type: 'setPolicy', policy: {} }],
  [['stop']],
  [null],
])('%j is no command of the host', (value) => {
  expect(validateCommand(value)).toBeNull();
});
