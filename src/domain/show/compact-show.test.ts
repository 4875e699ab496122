/*
 * Checks what compactShow empties, what it leaves alone and what it puts away. The shows are
 * played through real commands, so receipts and ledger have the form that a stored show would
 * have, and damage is added by hand where it is needed.
 */
import { expect, test } from 'vitest';
import { addSinger, addSong, drivenShow, request } from '../../../test/fixtures/driven-show.ts';
import { compactShow } from './compact-show.ts';
import type { ShowState } from './state.ts';

test('keeps of finished performances and earlier commands only what may still be asked for', () => {
  const show = drivenShow();
  show.play(...['ann', 'bob'].map(addSinger), addSong('v'), request('a', 'ann', 'v'), request('b', 'bob', 'v'));
  show.play({ type: 'stage' }, { type: 'start', generationId: 'over' }, { type: 'complete', generationId: 'over' });
  // One performance is now over and one still running, which is the difference that decides about
  // the listeners.
  show.play({ type: 'stage' }, { type: 'start', generationId: 'now' });

  const { receipts, points } = compactShow(show.state);
  expect(receipts.every(({ fingerprint }) => fingerprint === '')).toBe(true);
  expect(receipts.map(({ outcome }) => outcome)).toEqual(show.state.receipts.map(({ outcome }) => outcome));
  // Ann can still applaud Bob's running song, so she stays listed there.
  expect(points?.performances.map(({ eligibleListeners }) => eligibleListeners)).toEqual([[], ['ann']]);
  // The participants go from both start events, also from that of the running song.
  expect(points?.receipts.filter(({ id }) => id.startsWith('start:')).map(({ event }) => event)).toEqual([
    '{"type":"start","eventId":"start:over","generationId":"over","performers":["ann"]}',
    '{"type":"start","eventId":"start:now","generationId":"now","performers":["bob"]}',
  ]);
});

test('leaves receipts alone that it cannot read', () => {
  const { state } = drivenShow();
  // The broken event contains the text that compactPointsReceipt looks for, so it gets as far as
  // being read.
  const damaged: ShowState = {
    ...state,
    receipts: JSON.parse('[null, 5]'),
    points: {
      version: 1,
      showId: 'show',
      accounts: [],
      performances: [],
      receipts: [{ id: 'start:g', event: '{"participants":' }],
    },
  };
  expect(compactShow(damaged)).toBe(damaged);
});

test('puts away copies of the points ledger’s receipts that were stored among those of the commands', () => {
  const show = drivenShow();
  show.play(addSinger('ann'), addSong('v'), request('a', 'ann', 'v'));
  const { state } = show;
  // Copied through JSON, so they can be told apart only by their fields and not by identity.
  const mixed = { ...state, receipts: [...JSON.parse(JSON.stringify(state.points?.receipts)), ...state.receipts] };
  // Makes sure that there were copies to put away; without them the next check would prove
  // nothing.
  expect(mixed.receipts.length).toBeGreaterThan(state.receipts.length);
  expect(compactShow(mixed)).toEqual(compactShow(state));
});
