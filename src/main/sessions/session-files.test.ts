/*
 * Saves and loads sessions through the host's channel, with a real profile folder, and checks both
 * the answers and the files left on disk. Each test starts with an open show whose only singer is
 * Ann; `host.choose` gives the path picked in a dialog and `host.answer` the button pressed. A
 * restore has two steps: the request stages a checked copy in the profile and hands over a
 * `Restart`, and the current show is replaced only when its `restoredShow` is installed. The tests
 * run that second step themselves and then open `show.sqlite` afresh to see the outcome.
 */
import { linkSync, mkdtempDisposableSync, readdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { canMountExfat, exfatDrive, smallDrive } from '../../../test/fixtures/exfat-drive.ts';
import { sessions } from '../../bridges/sessions.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { MessageBox } from '../../platform/dialogs.ts';
import { isSystemTrouble } from '../../shared/failure.ts';
import type { Restart } from '../restart.ts';
import { Store } from '../store/store.ts';
import { type HostTrial, hostTrial } from './exports.fixture.ts';
import { sessionSavePath } from './session-backup.ts';
import { sessionsAnswers } from './session-files.ts';
import { stageRestore } from './staged-restore.ts';

let host: HostTrial;
let folder: ReturnType<typeof mkdtempDisposableSync>;
let restart: Restart | null;
const errorBox = vi.fn(async () => {});
const profile = (name: string) => join(host.running.profileFolder, name);
const outside = (name: string) => join(folder.path, name);
/**
 * The staged copy of a session lies in a folder with this prefix, so an empty list means that a
 * restore has cleared up after itself.
 */
const leftovers = () => readdirSync(host.running.profileFolder).filter((name) => name.startsWith('.qmr'));

const withSingers = (...names: readonly string[]): ShowState => ({
  ...host.running.state,
  singers: names.map((name) => ({ id: name, name })),
});
/**
 * Store and running state change together, because `withSingers` builds the next show from the
 * running state while a backup is made from the store.
 */
const save = (state: ShowState) => {
  host.running.store.save(state);
  host.running.installShowState(state);
};

beforeEach(() => {
  host = hostTrial();
  folder = mkdtempDisposableSync(join(tmpdir(), 'sessions-'));
  restart = null;
  errorBox.mockClear();
  // The restart is only kept, not carried out, so that a test can install the show when it wants
  // to.
  host.parts.restart = (next) => {
    restart = next;
  };
  // `old.zsn` is a session named at the start. It must be gone from the arguments of the restart,
  // or it would be opened again.
  const facts = { systemLanguage: 'en', arguments: ['--settings', 'old.zsn'], workingFolder: folder.path };
  Object.assign(host.running.application, { facts, showErrorBox: errorBox });
  host.channels.answer('host', sessions, sessionsAnswers(host.services));
  save(withSingers('Ann'));
});
afterEach(() => {
  host.close();
  folder.remove();
});

/**
 * Handed to `install`, which needs the database released before it can replace the file. A test
 * that goes on with the show has to put a new `Store` in place first.
 */
function closeStore(): void {
  host.running.store.close();
  host.parts.store = null;
}

/** Saves the show with one singer, lets a second one in and accepts the restore. */
async function restoreEarlierShow(): Promise<Restart> {
  host.choose = () => outside('night');
  expect(await host.ask(sessions.backupShow)).toEqual({ status: 'saved' });
  save(withSingers('Ann', 'Bea'));
  // The host typed `night`, but the file was saved with its full ending, so that is the name to
  // load.
  host.choose = () => outside('night.json.zsn');
  // Button 1 accepts the replacement, 0 declines it.
  host.answer = () => 1;
  expect(await host.ask(sessions.restoreShow)).toEqual({ status: 'restarting' });
  if (restart === null) throw new Error('Nothing restarts.');
  return restart;
}

/**
 * Reads what is on disk, not what the running show has in memory, and closes the store even when
 * loading fails.
 */
const singersIn = (path: string) => {
  const store = new Store(path);
  try {
    return store.load()?.singers.map(({ name }) => name);
  } finally {
    store.close();
  }
};

/**
 * Takes the SQL first and the path later, so that it can stand in a table of cases as a finished
 * `spoil`. The database is closed again before the caller goes on.
 */
const changed = (sql: string) => (path: string) => {
  using db = new DatabaseSync(path);
  db.exec(sql);
};

test('a session comes back as it was saved, and the show that it replaced can be loaded again', async () => {
  const { restoredShow, arguments: next } = await restoreEarlierShow();
  expect(next).toEqual(['--settings', '--after-show-restore']);
  await restoredShow?.install(closeStore);
  expect(errorBox).not.toHaveBeenCalled();
  expect(singersIn(profile('show.sqlite'))).toEqual(['Ann']);
  expect(leftovers()).toEqual([]);

  // The replaced show was moved here by the install. It is loaded like any other session, which
  // must bring back both singers.
  const [kept = ''] = readdirSync(profile('show-restore-backups'));
  // The install closed the store, and the next restore starts from an open show again.
  host.parts.store = new Store(profile('show.sqlite'));
  host.choose = () => join(profile('show-restore-backups'), kept);
  expect(await host.ask(sessions.restoreShow)).toEqual({ status: 'restarting' });
  await (restart as Restart | null)?.restoredShow?.install(closeStore);
  expect(singersIn(profile('show.sqlite'))).toEqual(['Ann', 'Bea']);
});

test.each<readonly [how: string, trigger: string]>([
  ['lists no columns', 'ON playlist_items BEGIN INSERT OR IGNORE INTO playlist_activity VALUES (NEW.version_id); END'],
  [
    'does nothing on a conflict',
    `ON playlist_items BEGIN
      INSERT INTO playlist_activity (version_id) VALUES (NEW.version_id) ON CONFLICT DO NOTHING;
    END`,
  ],
  ['does harm to another table', 'ON media BEGIN DELETE FROM media; END'],
])('a show comes back with our trigger when its own by that name %s', async (_, trigger) => {
  const triggers = () => {
    using db = new DatabaseSync(profile('show.sqlite'));
    return db.prepare("SELECT name, sql FROM sqlite_schema WHERE type = 'trigger'").all();
  };
  // Taken before the swap and with the SQL text, so the comparison at the end covers what each
  // trigger does, not just its name.
  const ours = triggers();
  // The swap is made in the open show. The session saved from it and the show kept by the restore
  // therefore both carry the foreign trigger.
  changed(`
    DROP TRIGGER remember_playlist_addition;
    CREATE TRIGGER remember_playlist_addition AFTER INSERT ${trigger};
  `)(profile('show.sqlite'));
  await (await restoreEarlierShow()).restoredShow?.install(closeStore);
  expect(singersIn(profile('show.sqlite'))).toEqual(['Ann']);
  expect(triggers()).toEqual(ours);

  // The kept show still has the foreign trigger and must pass the check all the same, or the host
  // could not go back to it. It has two singers, as Bea came in after the save.
  const [kept = ''] = readdirSync(profile('show-restore-backups'));
  const before = await stageRestore(join(profile('show-restore-backups'), kept), host.running.profileFolder);
  expect(before.summary.singers).toBe(2);
  // Nothing installs this staged copy, so it has to be discarded by hand.
  await before.discard();
});

/** Nobody notices at first: the index fails from revision 3 on, the condition, too, and the column as soon as it is read. */
const TIME_BOMBS = `
  PRAGMA foreign_keys = OFF;
  ALTER TABLE show_state RENAME TO harmless;
  CREATE TABLE show_state (id INTEGER PRIMARY KEY, value TEXT NOT NULL REFERENCES nowhere (id),
    CHECK (json_extract(value, '$.revision') < 3));
  INSERT INTO show_state SELECT * FROM harmless;
  DROP TABLE harmless;
  CREATE INDEX later ON show_state (CASE json_extract(value, '$.revision') WHEN 3 THEN json('{') END);
  ALTER TABLE show_state ADD COLUMN shown TEXT AS (json('{'));
`;

// The second case also takes away a trigger and a table and lowers the version, so the same traps
// have to be left behind on the way up from an older session.
test.each<readonly [which: string, sql: string]>([
  ['this', TIME_BOMBS],
  [
    'an older',
    `${TIME_BOMBS} DROP TRIGGER remember_playlist_addition; DROP TABLE playlist_activity; PRAGMA user_version = 10`,
  ],
])('conditions, references and indexes in a session of %s version stay in its file', async (_, sql) => {
  const path = outside('stranger.zsn');
  await host.running.store.backup(path);
  // Only the saved file is changed; the open show stays as it was.
  changed(sql)(path);
  const staged = await stageRestore(path, host.running.profileFolder);
  await staged.install(async () => {}, closeStore);
  host.parts.store = new Store(profile('show.sqlite'));
  // The saves go past revision 3, where the condition and the index would fail had they come
  // along. Reaching 4 shows that only the data was taken over.
  for (const revision of [1, 2, 3, 4]) host.running.store.save({ ...withSingers('Ann', 'Bea'), revision });
  expect(host.running.store.load()?.revision).toBe(4);
  await host.running.store.backup(outside('saved-again.zsn'));
});

/** An inner page of the table names the same page 500 times. An index that computes something hides it from SQLite's own check. */
function repeatRows(path: string): void {
  // `repeated` holds a single row with five values. Its page is the one that the forged page below
  // names over and over.
  changed(`
    CREATE TABLE repeated AS SELECT NULL, 'Ann', 'One', '', '';
    CREATE INDEX computed ON media (length(path));
  `)(path);
  using db = new DatabaseSync(path);
  const pageOf = db.prepare('SELECT rootpage FROM sqlite_schema WHERE name = ?');
  // The root page of each table is needed: one is overwritten, the other is what it will point to.
  const [table, repeated] = ['missing_song_requests', 'repeated'].map((name) => Number(pageOf.get(name)?.rootpage));
  const page = Buffer.alloc(4096);
  page.writeUInt8(5, 0);
  page.writeUInt16BE(500, 3);
  page.writeUInt32BE(repeated ?? 0, 8);
  // All 500 pointers hold 0x0ff0, which is 4080, so they share the one cell near the end of the
  // page. They take up 1000 bytes from byte 12 on and end at 1012, well before that cell.
  page.fill(Buffer.from([0x0f, 0xf0]), 12, 12 + 2 * 500);
  page.writeUInt32BE(repeated ?? 0, 0x0ff0);
  const file = readFileSync(path);
  // SQLite counts pages from 1, so page 7, for example, begins at byte 6 * 4096 = 24576.
  page.copy(file, ((table ?? 0) - 1) * page.length);
  writeFileSync(path, file);
}

test('a session is looked for where the last one was saved', async () => {
  const openFile = vi.spyOn(host.running.desktop.files, 'openFile');
  host.choose = () => outside('night');
  await host.ask(sessions.backupShow);
  host.choose = () => null;
  // Giving up is enough here, since the dialog gets its starting folder before the host answers.
  expect(await host.ask(sessions.restoreShow)).toEqual({ status: 'cancelled' });
  expect(openFile.mock.lastCall?.[1].startAt).toBe(folder.path);
});

// Each `disturb` strikes between the check and the install. What it returns is disposed of only
// after the install, so a lock lasts all the way through.
test.each<readonly [what: string, disturb: () => Disposable | undefined]>([
  [
    'a byte of the checked show changed',
    () => {
      // The restore was accepted but not installed, so its staging folder is still there to be
      // found.
      const staged = join(profile(leftovers()[0] ?? ''), 'show.sqlite');
      const bytes = readFileSync(staged);
      // The copy passed its check before this. The install must notice that it is no longer the
      // same and leave the current show alone.
      bytes[bytes.length - 1] = 1;
      writeFileSync(staged, bytes);
      return undefined;
    },
  ],
  [
    'another program holds the show',
    () => {
      const other = new DatabaseSync(profile('show.sqlite'));
      // The query is needed, because SQLite takes no lock on a file merely by opening it.
      other.prepare('SELECT count(*) FROM show_state').get();
      return other;
    },
  ],
])('the current show stays when %s', async (_, disturb) => {
  const { restoredShow } = await restoreEarlierShow();
  // The block releases the other program's hold before the show is opened again below.
  {
    using _disturbance = disturb();
    await restoredShow?.install(closeStore);
  }
  expect(errorBox).toHaveBeenCalledExactlyOnceWith('Show restore stopped', expect.stringContaining('kept the current'));
  expect(singersIn(profile('show.sqlite'))).toEqual(['Ann', 'Bea']);
  expect(leftovers()).toEqual([]);
});

// Each case spoils a good backup in one way, from files that are no database to shows that are
// sound SQLite but break a rule of the show. All must end in the same answer.
test.each<readonly [what: string, spoil: (path: string) => void]>([
  ['a text', (path) => writeFileSync(path, 'Dear host, this is no show at all.')],
  ['an empty file', (path) => truncateSync(path)],
  ['a file cut short', (path) => truncateSync(path, 3 * 4096)],
  ['a copy that needs its log', changed('PRAGMA journal_mode = WAL')],
  ['a copy with its journal beside it', (path) => writeFileSync(`${path}-journal`, '')],
  ['a show with an extra trigger', changed('CREATE TRIGGER t AFTER INSERT ON media BEGIN DELETE FROM media; END')],
  ['a show with a view', changed('CREATE VIEW songs AS SELECT * FROM media')],
  ['a small file with rows without end', repeatRows],
  ['a show of a later version', changed('PRAGMA user_version = 99')],
  ['a show that breaks a rule', changed("UPDATE show_state SET value = json_set(value, '$.revision', -1)")],
  [
    'a show whose rounds can’t be counted on',
    changed(`UPDATE show_state SET value = json_set(value, '$.currentRound', ${Number.MAX_SAFE_INTEGER})`),
  ],
  [
    'a singer whose name is a book',
    changed(
      `UPDATE show_state SET value = json_insert(value, '$.singers[#]', json_object('id', 'x', 'name', hex(zeroblob(99999))))`,
    ),
  ],
  [
    'a singer whose id no command takes',
    changed("UPDATE show_state SET value = json_set(value, '$.singers[0].id', hex(zeroblob(300)))"),
  ],
  [
    'the open show by another name',
    (path) => {
      using db = new DatabaseSync(profile('show.sqlite'));
      // Writes the log into the main file first, since the link made next has no log beside its
      // own name.
      db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
      linkSync(profile('show.sqlite'), `${path}.sqlite`);
      host.choose = () => `${path}.sqlite`;
    },
  ],
])('%s is refused, and only read', async (_, spoil) => {
  const path = outside('night.json.zsn');
  await host.running.store.backup(path);
  host.choose = () => path;
  // Comes after `choose` is set, because the case with the link replaces the chosen path by its
  // own.
  spoil(path);
  // Taken after the spoiling, with names as well as contents, so a journal that SQLite left beside
  // the session would be noticed too. Latin-1 gives each byte a character of its own, which makes
  // the comparison exact.
  const before = readdirSync(folder.path).map((name) => [name, readFileSync(outside(name), 'latin1')]);
  expect(await host.ask(sessions.restoreShow)).toEqual({ status: 'invalid-backup' });
  expect(readdirSync(folder.path).map((name) => [name, readFileSync(outside(name), 'latin1')])).toEqual(before);
  expect(leftovers()).toEqual([]);
  // A refusal has to end the choice as well, or it would keep counting as under way.
  expect(host.services.underWay.has('sessionChoice')).toBe(false);
});

test('a session comes with its song on stage, unless that could never end', async () => {
  const { running } = host;
  // These commands leave a song started but not finished, which is the state that the session is
  // saved in.
  const sing: readonly ShowCommand[] = [
    { type: 'addVersion', version: { id: 'song', title: 'One', artist: '', rating: 'clean' } },
    { type: 'request', requestId: 'turn', singerId: 'Ann', versionId: 'song' },
    { type: 'stage' },
    { type: 'start', generationId: 'first' },
  ];
  for (const command of sing) expect(running.perform(command, 'host').ok).toBe(true);
  // Starts from a fresh backup each time, so the changes don't add up. `value` is an SQL
  // expression for the new state, and the column's own name leaves it unchanged.
  const load = async (name: string, value: string) => {
    await running.store.backup(outside(name));
    changed(`UPDATE show_state SET value = ${value}`)(outside(name));
    await (await stageRestore(outside(name), running.profileFolder)).discard();
  };
  await load('whole', 'value');
  // The performance counts as finished while its song is still on stage.
  const isOver = "json_set(value, '$.points.performances[0].finished', json('true'))";
  await expect(load('over', isOver)).rejects.toThrow('incomplete or incompatible');
  // Here a receipt for the finish of `first` is already there, though that song is still on stage.
  const hasEnded = `json_insert(value, '$.points.receipts[#]', json_object('id', 'finish:first', 'event', ''))`;
  await expect(load('ended', hasEnded)).rejects.toThrow('incomplete or incompatible');
});

test('the host reads how much a session holds, and whatever began meanwhile goes first', async () => {
  host.choose = () => outside('night');
  await host.ask(sessions.backupShow);
  host.choose = () => outside('night.json.zsn');
  // Does nothing until the question below is asked; from then on it ends the import begun there.
  let end = () => {};
  const seen: string[] = [];
  host.answer = ({ detail }: MessageBox) => {
    seen.push(detail);
    // The import begins while the question is open, and the host then accepts. The restore has to
    // look again after the answer instead of relying on what held before it.
    end = host.services.underWay.begin('import');
    return 1;
  };
  expect(await host.ask(sessions.restoreShow)).toEqual({ status: 'busy' });
  expect(seen).toEqual([expect.stringContaining('This backup contains 1 singer, 0 songs and 0 requests.')]);
  // The import is still under way, so a second attempt fares no better until `end` is called.
  expect(await host.ask(sessions.restoreShow)).toEqual({ status: 'busy' });
  end();
  host.answer = () => 0;
  expect(await host.ask(sessions.restoreShow)).toEqual({ status: 'cancelled' });
  expect(leftovers()).toEqual([]);
  expect(restart).toBeNull();
});

test('a session that is opened twice by a hasty hand is asked about once', async () => {
  host.choose = () => outside('night');
  await host.ask(sessions.backupShow);
  // The page is told about the saving while it goes on, apart from the answer to the request.
  expect(host.told.map(({ channel }) => channel)).toContain(sessions.onBackupSaving.channel);

  const asked: string[] = [];
  host.answer = ({ message, cancel }) => {
    asked.push(message);
    // Presses whichever button the box itself names as its way out.
    return cancel;
  };
  const { sessionFiles } = host.services;
  sessionFiles.open(outside('night.json.zsn'));
  // The first call has not finished yet, so the same path arrives while it is still being dealt
  // with and must not lead to a second question.
  sessionFiles.open(outside('night.json.zsn'));
  await sessionFiles.restore.ended();
  expect(asked).toEqual(['Replace the current show with this backup?']);
});

test('while the host is asked about one session, another one is answered, above that question and once', async () => {
  await host.running.store.backup(outside('wrong.zsn'));
  // One promise answers every box and stays open until `answerAll`, so the first question is still
  // waiting when the notice appears.
  const { promise: answered, resolve: answerAll } = Promise.withResolvers<number>();
  const asked: string[] = [];
  host.running.desktop.showMessage = (_, { message }) => {
    asked.push(message);
    return answered;
  };
  const { sessionFiles } = host.services;
  // The first path gets the question and the second the notice. The third and fourth repeat paths
  // already in hand and must stay silent.
  for (const name of ['wrong.zsn', 'right.zsn', 'right.zsn', 'wrong.zsn']) sessionFiles.open(outside(name));
  const both = [
    'Replace the current show with this backup?',
    'Finish playback and imports, then open the session again.',
  ];
  // `open` gives nothing to wait for, so the messages are polled until both are there.
  await expect.poll(() => asked).toEqual(both);
  answerAll(0);
  await sessionFiles.restore.ended();
  // Checked again after the answers, because a path that had merely been queued would bring up its
  // box only now.
  expect(asked).toEqual(both);
  expect(restart).toBeNull();
});

test('a session never takes the place of an existing file, however its name was written', async () => {
  // Known endings are cut off whatever their case, then the full one is added: `night.JSON.zsn`
  // shrinks to `night` and becomes `night.json.zsn`.
  for (const name of ['night', 'night.json', 'night.ZSN', 'night.JSON.zsn']) {
    expect(sessionSavePath(outside(name))).toBe(outside('night.json.zsn'));
  }
  writeFileSync(outside('night.json.zsn'), 'mine');
  // A dialog's question about overwriting would concern `night`, not the file that is really
  // written, so the save itself has to refuse.
  host.choose = () => outside('night');
  expect(await host.ask(sessions.backupShow)).toEqual({ status: 'failed' });
  expect(readFileSync(outside('night.json.zsn'), 'utf8')).toBe('mine');
});

test.runIf(canMountExfat)('a session travels on a memory stick', async () => {
  using drive = exfatDrive();
  const onDrive = join(drive.path, 'night.json.zsn');
  host.choose = () => onDrive;
  expect(await host.ask(sessions.backupShow)).toEqual({ status: 'saved' });
  // The answer 'cancelled' rather than 'invalid-backup' shows that the session was read from the
  // drive and accepted, and that only the host's consent was lacking.
  expect(await host.ask(sessions.restoreShow)).toEqual({ status: 'cancelled' });
});

test.runIf(canMountExfat)('a full disk is not the fault of the session', async () => {
  const session = outside('night.zsn');
  await host.running.store.backup(session);
  // 64 KiB are too little for the staged copy, so the staging fails halfway for lack of space.
  using drive = smallDrive(64 * 1024);
  // Turns the rejection into a value. Had the staging succeeded, the staged show would land here
  // and fail the next check.
  const failure = await stageRestore(session, drive.path).catch((error: unknown) => error);
  expect(isSystemTrouble(failure)).toBe(true);
  // Even a staging that broke off must take its folder with it.
  expect(readdirSync(drive.path)).toEqual([]);
});
