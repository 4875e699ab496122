/*
 * Follows commands through applyCommand and looks at two things each time: the outcome that the
 * sender gets, and which parts of the state are still the same objects. Checks with toBe are
 * deliberate, since an unchanged state tells the caller that there is nothing to save. The last
 * test covers the canonical text by which a repeated command is recognised.
 */
import { expect, test } from 'vitest';
import { addSinger, addSong, drivenShow, HOST, request, singerActor } from '../../../test/fixtures/driven-show.ts';
import { applyCommand } from './apply-command.ts';
import { canonical } from './canonical.ts';
import type { CommandActor, CommandEnvelope, ShowCommand } from './commands.ts';
import type { ShowState } from './state.ts';

/**
 * Fits the given state unless a change says otherwise. The command id stays 'one', so two
 * envelopes from here count as the same command or as a reused id.
 */
function envelopeFor(state: ShowState, changes: Partial<CommandEnvelope> = {}): CommandEnvelope {
  return {
    commandId: 'one',
    showId: state.showId,
    hostEpoch: state.hostEpoch,
    expectedRevision: state.revision,
    actor: HOST,
    command: addSinger('ann'),
    ...changes,
  };
}

test('what is stopped at the gates leaves the very same state', () => {
  const { state } = drivenShow();
  // Now at revision 1 and holding the receipt of 'one', while the envelopes below are still built
  // from the state at revision 0.
  const sent = applyCommand(state, envelopeFor(state)).state;
  const staff: CommandActor = { role: 'staff', id: 'bar' };
  // The cases follow the order of the gates: permission, then show and epoch, then the receipt.
  // The last two pass the first gates and fail because 'one' is already stored with other content.
  const cases: [Partial<CommandEnvelope>, string][] = [
    [{ commandId: ' ' }, 'FORBIDDEN'],
    [{ actor: { role: 'host', id: '' } }, 'FORBIDDEN'],
    [{ actor: staff, command: { type: 'pause' } }, 'FORBIDDEN'],
    [{ command: { type: 'complete', generationId: 'g' } }, 'FORBIDDEN'],
    [{ actor: singerActor('ann'), command: request('r', 'bob', 'v') }, 'FORBIDDEN'],
    [
      {
        actor: singerActor('ann'),
        command: { type: 'setSingerAvailability', singerId: 'ann', minutes: 5, releaseStaged: true },
      },
      'FORBIDDEN',
    ],
    [{ showId: 'other' }, 'STALE_SHOW'],
    [{ hostEpoch: 'earlier' }, 'STALE_SHOW'],
    [{ expectedRevision: 1 }, 'COMMAND_ID_REUSED'],
    [{ command: addSinger('bob') }, 'COMMAND_ID_REUSED'],
  ];
  for (const [changes, code] of cases) {
    const result = applyCommand(sent, envelopeFor(state, changes));
    expect(result.outcome).toMatchObject({ ok: false, code, revision: 1 });
    expect(result.state).toBe(sent);
  }
});

test('the same envelope gets its first answer again, also when that was a refusal', () => {
  const show = drivenShow();
  // The show is at revision 0, so expecting 7 is a conflict.
  const refused = envelopeFor(show.state, { expectedRevision: 7 });
  const first = applyCommand(show.state, refused);
  expect(first.outcome).toEqual({
    ok: false,
    code: 'REVISION_CONFLICT',
    message: 'Show state has changed',
    revision: 0,
  });
  // A refusal adds its receipt and nothing else: the revision stays at 0.
  expect(first.state).toEqual({ ...show.state, receipts: [expect.objectContaining({ id: 'one' })] });

  // The show moves on before the envelope is sent again, so the answer with revision 0 can only
  // come from the receipt.
  const later = drivenShow(first.state);
  later.play(addSinger('bob'));
  const again = applyCommand(later.state, refused);
  expect(again.outcome).toEqual(first.outcome);
  expect(again.state).toBe(later.state);
});

test('an unknown command is the host’s to be told about, and not anyone else’s to send', () => {
  const { state } = drivenShow();
  // A page of another version may send what this one doesn't know.
  const command = JSON.parse('{"type":"constructor"}') as ShowCommand;
  // 'constructor' is also a name that plain objects inherit, so a careless lookup by type would
  // find something for it.
  const { outcome, state: after } = applyCommand(state, envelopeFor(state, { command }));
  expect(outcome).toMatchObject({ code: 'INVALID', message: 'Unknown command' });
  expect(after.receipts).toHaveLength(1);
  // For a singer the command already fails at the permission gate, which leaves no receipt.
  expect(applyCommand(state, envelopeFor(state, { command, actor: singerActor('ann') })).state).toBe(state);
});

test('a command that fails in the ledger leaves nothing of its step', () => {
  const show = drivenShow();
  show.play(addSong('v'), addSinger('ann'));
  // The ledger names another show, so the request itself goes through and the refusal comes only
  // when its points are recorded.
  const foreign = drivenShow({
    ...show.state,
    points: { version: 1, showId: 'other', accounts: [], performances: [], receipts: [] },
  });
  const before = foreign.state;
  expect(foreign.send(request('r', 'ann', 'v'))).toMatchObject({
    code: 'POINTS',
    message: 'Points belong to another show.',
  });
  // Receipts are set aside because the refusal has added one; the request must not be in the
  // queue.
  expect({ ...foreign.state, receipts: [] }).toEqual({ ...before, receipts: [] });
});

test('what a command does not change stays identical', () => {
  const show = drivenShow();
  show.play(addSong('v'), addSinger('ann'), addSinger('bob'), request('r1', 'ann', 'v'), request('r2', 'bob', 'v'));
  const before = show.state;
  show.play({ type: 'stage' });
  // Takes out the four fields that staging may change; the rest, points included, must be
  // identical and not just equal.
  const { requests, stagedRequestId, revision, receipts, ...shared } = show.state;
  for (const [key, value] of Object.entries(shared)) expect(value, key).toBe(Reflect.get(before, key));
  expect(requests[1]).toBe(before.requests[1]);
});

test('stored receipts that are no records are passed over', () => {
  const { state } = drivenShow();
  // Neither the bare values nor the record with a number as its id may stop the search for a
  // receipt.
  const damaged = { ...state, receipts: JSON.parse('[null, 5, {"id":3}]') as ShowState['receipts'] };
  expect(applyCommand(damaged, envelopeFor(damaged)).outcome.ok).toBe(true);
});

test('the canonical text does not depend on the order of keys', () => {
  // Undefined is written as null in a list and also as a member, where JSON.stringify alone would
  // leave the key out.
  expect(canonical({ b: 1, a: [true, null, undefined], c: undefined })).toBe('{"a":[true,null,null],"b":1,"c":null}');
  // Keys are sorted by code unit, which puts 'Z' before 'é'.
  expect(canonical({ 'é"\n': 'x', Z: {} })).toBe('{"Z":{},"é\\"\\n":"x"}');
});
