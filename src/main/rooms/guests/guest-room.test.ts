/*
 * Checks guest rooms from the outside: phones join, send commands and come back, and the tests
 * then look at the show's state, at what the host was told and at the stored rows. Each test
 * starts with a fresh trial show, an open room of the local network and an invitation for an hour,
 * all kept in module variables that the helpers share. A join is itself a change of the show, so
 * the exact revisions expected below count joins as well as commands.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { collections } from '../../../bridges/collections.ts';
import { shell } from '../../../bridges/shell.ts';
import { newSecret } from '../../../machine/secrets.ts';
import { JoinRevisionConflict } from './guest-authority.ts';
import { type GuestRoom, openLanGuestRoom, openRelayGuestRoom } from './guest-room.ts';
import { type GuestsTrial, guestsTrial, Phone, SHOW } from './guests.fixture.ts';

/**
 * Unknown, expired, revoked and malformed all give this one sentence, so a guest can't tell from
 * it which check failed.
 */
const DENIED = 'Guest access denied.';
const RECOVERY = 'Show authority needs recovery. Restart the application before making further changes.';
const HOUR = 3_600_000;

let trial: GuestsTrial;
let room: GuestRoom;
let invitation: string;
let guestsChanged: ReturnType<typeof vi.fn<() => void>>;

beforeEach(() => {
  trial = guestsTrial(SHOW, null);
  guestsChanged = vi.fn<() => void>();
  openRoom();
});

afterEach(() => {
  // Clock and spies are restored before the trial closes, so that closing runs with the real time
  // and the real database calls, also after the test that makes `exec` throw.
  vi.useRealTimers();
  vi.restoreAllMocks();
  trial.close();
});

/**
 * Also called within a test to replace the room. Opening a room of the local network first closes
 * the one before, so its guests and its invitation no longer count.
 */
function openRoom(): void {
  room = openLanGuestRoom(trial.services.remoteAuthority.getAuthority(), guestsChanged);
  invitation = room.createInvitation(HOUR);
}

/**
 * Looks into the current state at each call, and gives undefined when there is no such request.
 */
const statusOf = (requestId: string) => trial.running.state.requests.find(({ id }) => id === requestId)?.status;

test('a guest joins, asks for a song, takes it back, goes away and misses a song', () => {
  const { running, told } = trial;
  // The blanks around the name are gone in the singer and in the guest list.
  const ana = new Phone(trial).join(room, invitation, '  Ana ');
  const singer = { id: ana.singerId, name: 'Ana' };
  expect(running.state.singers).toEqual([singer]);
  // `toBe` asks for the same object, not just for an equal one.
  expect(running.store.load()).toBe(running.state);
  expect(room.guests()).toEqual([{ singerId: ana.singerId, name: 'Ana' }]);
  expect(guestsChanged).toHaveBeenCalledOnce();

  // The join made revision 1, so this command makes 2, and the ones that follow make 3, 4 and 5.
  expect(ana.request(room, 'version-1')).toEqual({ ok: true, revision: 2 });
  const [request] = running.state.requests;
  expect(request).toMatchObject({ singerId: ana.singerId, versionId: 'version-1', status: 'accepted' });
  const requestId = request?.id ?? '';
  expect(room.withdraw(ana.session, ana.command({ requestId }))).toEqual({ ok: true, revision: 3 });
  expect(statusOf(requestId)).toBe('withdrawn');

  expect(room.setAvailability(ana.session, ana.command({ minutes: 10 }))).toEqual({ ok: true, revision: 4 });
  expect(running.state.singers[0]?.unavailableUntilMs).toBeGreaterThan(Date.now());

  const points = () => running.state.points?.accounts[0]?.points ?? 0;
  const before = points();
  // Unlike the commands before, this one carries neither a show id nor an expected revision.
  const song = { commandId: newSecret(), title: ' Fog ', artist: '' };
  expect(room.submitMissing(ana.session, song)).toEqual({ ok: true, revision: 5 });
  expect(points()).toBe(before + 10);
  const missing = told.filter(({ channel }) => channel === collections.onMissingSongRequests.channel);
  expect(missing.at(-1)?.values).toMatchObject([[{ singer: 'Ana', title: 'Fog', artist: '' }]]);
});

test('only who was invited gets in, under a name that everybody can read', () => {
  // Pairs of invitation and name. The first two fail on the invitation, the rest on the name:
  // blank, one character too long, with a control character, with the replacement character, made
  // of invisible characters only, and not a string at all.
  const attempts: readonly [unknown, unknown][] = [
    [newSecret(), 'Ana'],
    ['', 'Ana'],
    [invitation, ' \n '],
    [invitation, 'a'.repeat(101)],
    [invitation, 'Ana\u0007'],
    [invitation, 'An\ufffd'],
    [invitation, '\u200b\u3164'],
    [invitation, 7],
  ];
  for (const [given, name] of attempts)
    expect(() => new Phone(trial).join(room, given, name), String(name)).toThrow(DENIED);
  // Invitation and name are good here, but the show is at revision 0 and not 7. That gives an
  // error class of its own instead of the denial.
  expect(() => new Phone(trial).join(room, invitation, 'Ana', 7)).toThrow(JoinRevisionConflict);
  // Still the very object the trial began with: refused joins don't touch the show.
  expect(trial.running.state).toBe(SHOW);
  expect(room.guests()).toEqual([]);

  // 100 characters is the longest name that passes; 101 failed above.
  new Phone(trial).join(room, invitation, 'a'.repeat(100));
  // Making an invitation ends the one before, so the old one is denied on the next line though its
  // hour isn't over.
  const next = room.createInvitation(1_000);
  expect(() => new Phone(trial).join(room, invitation)).toThrow(DENIED);
  new Phone(trial).join(room, next);
  // Only Date is faked; timers run as usual. The invitation lasts 1000 ms and the clock is now at
  // least that much further, which is already too late because the expiry has to be greater than
  // the time.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 1_000 });
  expect(() => room.admissionInfo(next)).toThrow(DENIED);
  // Lifetimes are whole milliseconds from 1000 to 3600000, both ends included: these three are
  // just below, just above and not whole.
  for (const lifetime of [999, HOUR + 1, 1_000.5]) {
    expect(() => room.createInvitation(lifetime)).toThrow('Invalid invitation lifetime.');
  }
});

test('a phone that lost the answer to its join gets in again, and nobody else with its id', () => {
  const ana = new Phone(trial).join(room, invitation);
  room.revokeInvitations();
  const { singerId, session, joinId, resumeSecret } = ana;
  // Neither null nor the revoked invitation matters: the same id, secret, name and revision as the
  // first time are enough. The phone gets a new session for the same singer.
  ana.join(room, null, 'Ana', 0);
  expect(ana.singerId).toBe(singerId);
  expect(ana.session).not.toBe(session);
  expect(trial.running.state.singers).toHaveLength(1);
  const again = room.createInvitation(HOUR);
  // Each attempt changes one thing only: the name, the secret, the id, then the revision. The
  // invitation is valid, so the denial can only come from the mismatch.
  expect(() => room.join(again, joinId, resumeSecret, 'Ben', 0)).toThrow(DENIED);
  expect(() => room.join(again, joinId, newSecret(), 'Ana', 0)).toThrow(DENIED);
  expect(() => room.join(again, newSecret(), resumeSecret, 'Ana', 0)).toThrow(DENIED);
  expect(() => room.join(again, joinId, resumeSecret, 'Ana', 1)).toThrow(DENIED);
});

test('a guest is out when the host says so, when the singer leaves the show, and a day after joining', () => {
  const [ana, ben, eva] = ['Ana', 'Ben', 'Eva'].map((name) => new Phone(trial).join(room, invitation, name));
  // Tells the type checker that all three are there.
  if (!ana || !ben || !eva) throw new Error('Three guests have joined.');
  room.revokeGuest(ana.singerId);
  // The host never revokes Ben; that his singer is gone from the show is enough to shut him out.
  trial.running.perform({ type: 'removeSinger', singerId: ben.singerId }, 'host');
  expect(room.guests()).toEqual([{ singerId: eva.singerId, name: 'Eva' }]);
  for (const phone of [ana, ben]) {
    expect(() => phone.request(room, 'version-1')).toThrow(DENIED);
    expect(() => phone.resume(room)).toThrow(DENIED);
  }
  const joined = Date.now();
  // After 9 hours the session is over but the guest isn't, so her request fails until she resumes
  // and gets a new session.
  vi.useFakeTimers({ toFake: ['Date'], now: joined + 9 * HOUR });
  expect(() => eva.request(room, 'version-1')).toThrow(DENIED);
  expect(eva.resume(room).request(room, 'version-1').ok).toBe(true);
  // `joined` was read after the joins, so 24 hours and 1 ms later lies past the end of her day,
  // and resuming fails too.
  vi.setSystemTime(joined + 24 * HOUR + 1);
  expect(() => eva.resume(room)).toThrow(DENIED);
  expect(room.guests()).toEqual([]);
});

test('a room takes 200 guests; the host hears once that somebody was refused', () => {
  const notices = () => trial.told.filter(({ channel }) => channel === shell.onShowNotice.channel);
  // Fills the room exactly to its limit, which alone gives no notice yet.
  const phones = Array.from({ length: 200 }, (_, index) => new Phone(trial).join(room, invitation, `Guest ${index}`));
  const refuse = () => expect(() => new Phone(trial).join(room, invitation)).toThrow('Guest limit reached.');
  expect(notices()).toEqual([]);
  refuse();
  refuse();
  expect(notices()).toHaveLength(1);
  // Repeating a join takes no new place, so it works in a full room. The 0 is the revision that
  // this phone, the first to join, gave then.
  phones[0]?.join(room, invitation, 'Guest 0', 0);
  // One guest out and one in: the room is full again, and the next refusal is told anew, which
  // makes the second notice.
  room.revokeGuest(phones[7]?.singerId);
  new Phone(trial).join(room, invitation);
  expect(room.guests()).toHaveLength(200);
  refuse();
  expect(notices()).toHaveLength(2);
});

test('rooms know nothing of each other, and a new one begins without guests', () => {
  const authority = trial.services.remoteAuthority.getAuthority();
  // Both rooms share one authority and one database; only the scope keeps them apart.
  const internet = openRelayGuestRoom(authority, guestsChanged);
  const invited = internet.createInvitation(HOUR);
  const ana = new Phone(trial).join(room, invitation);
  const ben = new Phone(trial).join(internet, invited, 'Ben');
  expect(() => new Phone(trial).join(internet, invitation)).toThrow(DENIED);
  expect(() => ana.request(internet, 'version-1')).toThrow(DENIED);
  expect(() => ben.resume(room)).toThrow(DENIED);
  expect(internet.guests()).toEqual([{ singerId: ben.singerId, name: 'Ben' }]);

  // Replaces the room of the local network. Closing the old one touches only the empty scope, so
  // Ana is out while Ben can go on.
  openRoom();
  expect(() => ana.resume(room)).toThrow(DENIED);
  expect(ben.request(internet, 'version-1').ok).toBe(true);
  // Another relay room has another scope, in which Ben's secret finds no guest.
  const other = openRelayGuestRoom(authority, guestsChanged);
  expect(() => ben.resume(other)).toThrow(DENIED);
  internet.close();
  // A closed room refuses on its own before it asks the queue, hence the different sentence; its
  // guest list is simply empty.
  expect(() => ben.request(internet, 'version-1')).toThrow('Remote room is closed.');
  expect(internet.guests()).toEqual([]);
});

test('after a restart phones resume in the local network, and those of the internet are out', () => {
  const internet = openRelayGuestRoom(trial.services.remoteAuthority.getAuthority(), guestsChanged);
  const ben = new Phone(trial).join(internet, internet.createInvitation(HOUR), 'Ben');
  const ana = new Phone(trial).join(room, invitation);
  const command = ana.command({ versionId: 'version-1' });
  const outcome = room.submit(ana.session, command);

  // From here on the test goes to the authority directly: opening a room of the local network
  // would close the empty scope and put Ana out.
  trial.restart();
  const { admissions, commands } = trial.services.remoteAuthority.getAuthority();
  // Her old session belongs to the run before the restart. Her resume secret doesn't, so it gives
  // her a new session.
  expect(() => commands.submit(ana.session, command, '')).toThrow(DENIED);
  const { session } = admissions.resume(ana.resumeSecret, '');
  expect(commands.outcome(session, command.commandId, '')).toEqual(outcome);
  // The receipt outlived the restart: the same command gets its first answer, and no second
  // request appears.
  expect(commands.submit(session, command, '')).toEqual(outcome);
  expect(trial.running.state.requests).toHaveLength(1);

  // The room doesn't reveal its scope, so it is read from the table. Ben is the only guest with a
  // scope row.
  const scope = () => trial.db.prepare('SELECT scope_id FROM remote_guest_scopes').get()?.scope_id;
  // The restart alone doesn't shut Ben out. Beginning a new relay scope does, and it leaves Ana in
  // the empty scope alone.
  expect(admissions.resume(ben.resumeSecret, String(scope())).singerId).toBe(ben.singerId);
  admissions.beginRelayScope();
  expect(() => admissions.resume(ben.resumeSecret, String(scope()))).toThrow(DENIED);
  admissions.resume(ana.resumeSecret, '');
});

test('a command counts once, whatever becomes of its answer', () => {
  const ana = new Phone(trial).join(room, invitation);
  const ben = new Phone(trial).join(room, invitation, 'Ben');
  const command = ana.command({ versionId: 'version-1' });
  const outcome = room.submit(ana.session, command);
  // Moves the show on to revision 4, so that a repeated command would meet a conflict if it were
  // judged again instead of being answered from its receipt.
  trial.running.perform({ type: 'addSinger', singer: { id: 'eva', name: 'Eva' } }, 'host');
  expect(room.submit(ana.session, command)).toEqual(outcome);
  expect(room.outcome(ana.session, command.commandId)).toEqual(outcome);
  // Receipts are kept per guest: Ben learns nothing of Ana's command, though he knows its id.
  expect(room.outcome(ben.session, command.commandId)).toBeNull();
  // Revision 4 comes from two joins, the request and the host's new singer.
  const reused = { ok: false, code: 'COMMAND_ID_REUSED', revision: 4 };
  expect(room.submit(ana.session, { ...command, versionId: 'version-2' })).toMatchObject(reused);
  // Takes `versionId` out, so that the fields suit a withdrawal. The id was used for a submission,
  // so it is refused as reused here too.
  const { versionId, ...seen } = command;
  expect(room.withdraw(ana.session, { ...seen, requestId: 'x' })).toMatchObject(reused);
  expect(room.outcome(ana.session, command.commandId)).toEqual(outcome);

  const { state } = trial.running;
  // A new id with the old expected revision. The conflict is an answer like any other and is kept,
  // so it can be asked for afterwards, while the show stays the same object.
  const late = { ...command, commandId: newSecret() };
  const conflict = { ok: false, code: 'REVISION_CONFLICT', message: 'Show state has changed', revision: 4 };
  expect(room.submit(ana.session, late)).toEqual(conflict);
  expect(room.outcome(ana.session, late.commandId)).toEqual(conflict);
  expect(trial.running.state).toBe(state);
});

test('who sends what no phone of ours would is denied, and nothing is kept of it', () => {
  const ana = new Phone(trial).join(room, invitation);
  const { state } = trial.running;
  const base = ana.command({});
  const { showId: _, ...incomplete } = base;
  // Each entry has one flaw, among them a field too many, a field too few, a negative revision, 61
  // minutes, half a minute and a title of 201 characters.
  const attempts: readonly [keyof GuestRoom, unknown][] = [
    ['submit', { ...base, versionId: 'version-1', singerId: 'somebody' }],
    ['submit', { ...incomplete, versionId: 'version-1' }],
    ['submit', { ...base, versionId: 'short' }],
    ['submit', { ...base, versionId: 'version-1', expectedRevision: -1 }],
    ['submit', null],
    ['withdraw', { ...base, requestId: ' ' }],
    ['setAvailability', { ...base, minutes: 61 }],
    ['setAvailability', { ...base, minutes: 1.5 }],
    ['submitMissing', { commandId: base.commandId, title: 'a'.repeat(201), artist: '' }],
    ['submitMissing', { commandId: base.commandId, title: ' ', artist: 'Ana' }],
  ];
  for (const [operation, command] of attempts) {
    // The cast gives the differing methods one signature. Taken off the room they lose `this`,
    // without which their private fields can't be reached, hence `call`.
    const ask = room[operation] as (session: unknown, command: unknown) => unknown;
    expect(() => ask.call(room, ana.session, command), JSON.stringify(command)).toThrow(DENIED);
  }
  for (const session of ['', null, newSecret()]) expect(() => room.outcome(session, base.commandId)).toThrow(DENIED);
  // A denial leaves no receipt, so the id is still free for a proper command.
  expect(room.outcome(ana.session, base.commandId)).toBeNull();
  expect(trial.running.state).toBe(state);
});

test('a full disk costs a guest one answer and nobody else anything, and the host reads of it', () => {
  const ana = new Phone(trial).join(room, invitation);
  const notice = vi.spyOn(trial.running, 'showNotice');
  // SQLite doesn't set this limit below the current size, so the file just can't grow any more.
  // Pages with room left can still take rows, which is why `lost` may have to send several
  // commands.
  trial.db.exec('PRAGMA max_page_count = 1');
  // Sends requests until one fails and returns that one, so that it can be sent again later.
  const lost = () => {
    for (;;) {
      const { state } = trial.running;
      const command = ana.command({ versionId: 'version-1' });
      try {
        room.submit(ana.session, command);
      } catch (error) {
        // 13 is SQLite's code for a full database. The state must still be the object from before
        // the failed command.
        expect(error).toMatchObject({ errcode: 13 });
        expect(trial.running.state).toBe(state);
        return command;
      }
    }
  };
  const command = lost();
  const sentence = 'The show could not be saved. The disk is full. Make room on it, then try again.';
  expect(notice).toHaveBeenCalledExactlyOnceWith(sentence, 'error');
  // The answer was lost together with the change, so the same command can be sent again below and
  // isn't taken for a repetition.
  expect(room.outcome(ana.session, command.commandId)).toBeNull();
  // Some requests may have got through before the failure, so the count is taken here and not
  // assumed.
  const count = trial.running.state.requests.length;
  trial.db.exec('PRAGMA max_page_count = 1000000');
  expect(room.submit(ana.session, command).ok).toBe(true);
  expect(trial.running.perform({ type: 'renameSinger', singerId: ana.singerId, name: 'Anna' }, 'host').ok).toBe(true);
  trial.restart();
  // Read back after a restart: one request more than before, the one sent again, and the host's
  // new name for the singer.
  expect(trial.running.state).toMatchObject({ singers: [{ name: 'Anna' }], requests: { length: count + 1 } });
});

test('when nobody knows what reached the disk, guests are cut off until the next start', () => {
  const ana = new Phone(trial).join(room, invitation);
  const { remoteAuthority } = trial.services;
  const cutOff = vi.fn(() => room.cutOff());
  const unheard = vi.fn<() => void>();
  // `onFailure` returns the function that takes the listener off again. It is called at once here,
  // so `unheard` must stay silent.
  remoteAuthority.onFailure(unheard)();
  remoteAuthority.onFailure(cutOff);
  // Bound before the spy replaces it; otherwise the mock would call itself without end.
  const exec = trial.db.exec.bind(trial.db);
  vi.spyOn(trial.db, 'exec').mockImplementation((sql) => {
    // With both failing, the change is neither known to be saved nor known to be undone.
    if (sql === 'COMMIT' || sql === 'ROLLBACK') throw new Error('The drive is gone.');
    exec(sql);
  });
  expect(() => ana.request(room, 'version-1')).toThrow(RECOVERY);
  expect(cutOff).toHaveBeenCalledOnce();
  // The first failure cut the room off through the listener, so now the room itself refuses and
  // the authority isn't asked.
  expect(() => ana.request(room, 'version-1')).toThrow('Remote room is closed.');
  // Closing still has to revoke rows, which the failed authority refuses. The room stays cut off
  // all the same.
  expect(() => room.close()).toThrow(RECOVERY);
  expect(() => remoteAuthority.getAuthority()).toThrow(RECOVERY);
  const late = vi.fn<() => void>();
  // Whoever registers after the failure is told at once.
  remoteAuthority.onFailure(late);
  expect(late).toHaveBeenCalledOnce();
  expect(unheard).not.toHaveBeenCalled();
});

test('while the application ends guests change nothing more, and their room still closes', () => {
  const ana = new Phone(trial).join(room, invitation);
  // Stops what guests may change but not the revoking, so closing the room can still mark each
  // guest row, as the count shows.
  trial.running.store.disableRemoteQueue();
  expect(() => ana.request(room, 'version-1')).toThrow('Remote queueing is shutting down.');
  room.close();
  expect(trial.db.prepare('SELECT count(*) AS count FROM remote_guests WHERE revoked = 0').get()).toEqual({ count: 0 });
});
