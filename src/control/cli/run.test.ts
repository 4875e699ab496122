import { mkdirSync, mkdtempDisposableSync, writeFileSync } from 'node:fs';
import { type ServerResponse, setGlobalProxyFromEnv } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { runCli } from './run.ts';
import { startStandInHost } from './stand-in-host.fixture.ts';

/**
 * Its show, epoch and revision must come back in the envelopes: revision 7 here is
 * `expectedRevision: 7` there.
 */
const QUEUE = { showId: 'show', hostEpoch: 'epoch', revision: 7, truncated: false, requests: [] };
/**
 * Revision 8 is the one after QUEUE's 7, as if the change had been applied.
 */
const DONE = { ok: true, revision: 8 };

let home: ReturnType<typeof mkdtempDisposableSync>;
beforeEach(() => {
  home = mkdtempDisposableSync(join(tmpdir(), 'home-'));
});
afterEach(() => home.remove());

/**
 * Resolves with the status and the joined outputs, so a test can tell an answer from an error by
 * where it was written. Failures of a command don't reject, as runCli turns them into a status.
 */
async function run(words: readonly string[], environment: Readonly<Record<string, string>> = {}, input = '') {
  const out: string[] = [];
  const err: string[] = [];
  const status = await runCli(words, {
    build: { version: '1', commit: 'c', buildDate: 'd' },
    environment: { XDG_CONFIG_HOME: join(home.path, 'config'), ...environment },
    home: home.path,
    workingFolder: home.path,
    out: (text) => void out.push(text),
    err: (text) => void err.push(text),
    input: (async function* () {
      // All input arrives as one chunk, which is an empty one when a test gives none.
      yield Buffer.from(input);
    })(),
    isTerminal: false,
  });
  return { status, out: out.join(''), err: err.join('') };
}

const answers = (status: number, type: string, body: string) => (response: ServerResponse) =>
  void response.writeHead(status, { 'content-type': type }).end(body);

const at = (host: { profileDirectory: string }) => ['--profile-dir', host.profileDirectory];

// Each row holds the words and the command expected inside the envelope. IDs made at random are
// matched by type. The edit row shows both singers sent as null when no option names them, the add
// row a co-singer left out.
test.each([
  [
    ['queue', 'add', 'v1', '--singer', 's1'],
    { type: 'request', requestId: expect.any(String), versionId: 'v1', singerId: 's1' },
  ],
  [
    ['queue', 'edit', 'r1', 'v2'],
    { type: 'editRequest', requestId: 'r1', versionId: 'v2', singerId: null, coSingerId: null },
  ],
  [['queue', 'move', 'r1'], { type: 'moveRequest', requestId: 'r1', beforeRequestId: null }],
  [['queue', 'promote', 'r1'], { type: 'promoteRequest', requestId: 'r1' }],
])('%j is a command for the queue as it is now', async (words, command) => {
  // `await using` closes the host and removes its folder when the test ends, also when an
  // expectation fails.
  await using host = await startStandInHost({ 'GET /v1/queue': QUEUE, 'POST /v1/queue/commands': DONE });
  expect(await run([...words, ...at(host)])).toMatchObject({ status: 0, err: '' });
  // Reading the queue comes first, so the change is the last request.
  expect(host.asked.at(-1)).toEqual({
    what: 'POST /v1/queue/commands',
    body: { commandId: expect.any(String), showId: 'show', hostEpoch: 'epoch', expectedRevision: 7, command },
  });
});

// A conflict of revisions and a stale show end alike, with 75, so a script can tell them from a
// command that is refused as invalid.
test.each([
  ['REVISION_CONFLICT', 75],
  ['STALE_SHOW', 75],
  ['INVALID', 1],
])('a command refused with %s ends with %i', async (code, status) => {
  // The line break in the message must come out as a visible \n. As the whole error text is
  // compared, the test also pins that no hint follows for these codes.
  const refused = { ok: false, revision: 8, code, message: 'Read\nagain.' };
  await using host = await startStandInHost({ 'GET /v1/queue': QUEUE, 'POST /v1/queue/commands': refused });
  expect(await run(['queue', 'reset-order', ...at(host)])).toEqual({
    status,
    out: '',
    err: 'Error: Read\\nagain.\n',
  });
});

// The first two rows fail on the form of the ID, with status 2, before a change is sent. "Bo" has
// the right form, so the host itself refuses it, with status 1. In the library rows the word after
// "library" is no command and becomes the search, and the third word its cursor: "find harbour"
// asks for q=find&cursor=harbour. That explains the advice on quotes. With 90 characters in the
// cursor's place, the host's own message is shown instead.
test.each([
  [['queue', 'accept', 'Zoë'], 2, '"Zoë" is not an ID. Run melvane-cli queue list to find it.'],
  [
    ['queue', 'add', 'v1', '--singer', 'Mary Ann'],
    2,
    '"Mary Ann" is not an ID. Run melvane-cli singers list to find it.',
  ],
  [
    ['queue', 'accept', 'Bo'],
    1,
    'Request is not pending\nRun melvane-cli queue list to see the requests and their IDs.',
  ],
  [['library', 'find', 'harbour'], 75, 'Put a search of several words in quotes.'],
  [['library', 'find', 'Zoë'], 2, 'Put a search of several words in quotes.'],
  [['library', 'harbour', 'x'.repeat(90)], 75, 'The library changed.'],
])('%j is answered with what to type instead', async (words, status, sentence) => {
  const stale = { ok: false, error: { code: 'stale-cursor', message: 'The library changed.' } };
  await using host = await startStandInHost({
    'GET /v1/queue': QUEUE,
    'POST /v1/queue/commands': { ok: false, revision: 8, code: 'INVALID_STATE', message: 'Request is not pending' },
    [`GET /v1/library?q=${words[1]}&cursor=${words[2]}`]: answers(409, 'application/json', JSON.stringify(stale)),
  });
  // The sentence is used as a pattern tied to the start only, so a hint may follow it.
  expect(await run([...words, ...at(host)])).toEqual({
    status,
    out: '',
    err: expect.stringMatching(`^Error: ${sentence}`),
  });
});

// Written numbers are sent as numbers: "1e1" as 10 and "095" as 95. The word "none" becomes an
// empty list of bindings, and "reports" alone is filled up with its action, page 0 and the period
// "all".
test.each([
  [['playback', 'seek', '1e1'], { operation: 'playback.seek', position: 10 }],
  [['playback', 'play'], { operation: 'playback.play' }],
  [['tempo', 'set', '095', '--generation', 'g'], { operation: 'tempo.set', value: 95, generation: 'g' }],
  [['shortcuts', 'set', 'playPause', 'none'], { operation: 'shortcuts.set', action: 'playPause', bindings: [] }],
  [['reports'], { operation: 'reports.list', page: 0, period: 'all' }],
])('%j is an operation', async (words, body) => {
  await using host = await startStandInHost({ 'POST /v1/operations': {} });
  expect(await run([...words, ...at(host)])).toMatchObject({ status: 0, err: '' });
  expect(host.asked.at(-1)?.body).toEqual(body);
});

// Both values look like numbers, yet "42" must stay a string, as the definition of its key says
// so, while "110" becomes the number 110.
test('the host says how the value of a preference is written', async () => {
  await using host = await startStandInHost({
    'GET /v1/settings/definitions?key=melvaneName': { definitions: [{ type: 'string', writable: true }] },
    'GET /v1/settings/definitions?key=hostZoom': { definitions: [{ type: 'number', writable: true }] },
    'GET /v1/settings/definitions?key=settingsVersion': { definitions: [{ writable: false, reason: 'No.' }] },
    'POST /v1/settings': {},
  });
  await run(['settings', 'set', 'melvaneName', '42', ...at(host)]);
  await run(['settings', 'set', 'hostZoom', '110', ...at(host)]);
  // Requests that aren't a POST are recorded with a null body, so the filter leaves the two
  // changes.
  expect(host.asked.filter(({ body }) => body)).toMatchObject([{ body: { value: '42' } }, { body: { value: 110 } }]);
  // "big" can't be read as the number that the definition asks for, so the command ends with 2 and
  // names the place to look it up.
  expect(await run(['settings', 'set', 'hostZoom', 'big', ...at(host)])).toMatchObject({
    status: 2,
    err: 'Error: Enter a valid number value. Run melvane-cli settings explain hostZoom.\n',
  });
  // A definition that isn't writable brings its own reason, and that is what the user reads.
  expect(await run(['settings', 'set', 'settingsVersion', '1', ...at(host)])).toMatchObject({
    status: 2,
    err: 'Error: No.\n',
  });
});

test('what the host does not allow is never sent', async () => {
  await using host = await startStandInHost({
    'GET /v1/capabilities': {
      apiVersion: 1,
      actions: { settings: true, keybindings: true },
      reads: ['capabilities', 'state', 'settings', 'shortcuts'],
    },
  });
  expect(await run(['playback', 'pause', ...at(host)])).toMatchObject({
    status: 69,
    err: 'Error: Enable playback control in Local API and CLI preferences, or update Melvane.\n',
  });
  // The full list of requests is compared: asking for the capabilities was the only one, and no
  // operation followed.
  expect(host.asked.map(({ what }) => what)).toEqual(['GET /v1/capabilities']);
});

/**
 * A reply with a message of its own. The row that uses it expects the client's sentence on a
 * rejected control, not this one.
 */
const told = JSON.stringify({ ok: false, error: { code: 'unauthorized', message: 'Send me your token again.' } });

// The second row has status 200 and well-formed JSON, and still fails for want of the host's
// signs. The long reply is 2,097,153 blanks; it's refused as an invalid response, not as invalid
// JSON like the half one, so it is turned down before parsing.
test.each([
  // Who answers without the signs of the host that was found isn't believed.
  ['an unknown program', answers(401, 'application/json', told), 77, 'The running host rejected local control'],
  ['a stranger’s success', answers(200, 'application/json', '{"ok":true,"result":1}'), 65, 'does not belong'],
  ['a page', answers(200, 'text/html', ''), 65, 'returned an invalid response'],
  ['an endless reply', answers(200, 'application/json', ' '.repeat(2 ** 21 + 1)), 65, 'returned an invalid response'],
  ['half a reply', answers(200, 'application/json', '{'), 65, 'returned invalid JSON'],
  ['one that hangs up', (response: ServerResponse) => void response.destroy(), 69, 'could not be reached'],
])('%s in place of the host', async (_what, answer, status, sentence) => {
  await using host = await startStandInHost({ 'GET /v1/capabilities': answer });
  const result = await run(['status', ...at(host)]);
  expect(result).toMatchObject({ status, out: '', err: expect.stringContaining(sentence) });
});

test('a host that is gone, or is another one than was asked for', async () => {
  await using host = await startStandInHost({});
  // Port 1 isn't the one in the published record, so the endpoint asked for and the host that was
  // found disagree.
  const endpoint = ['--endpoint', 'http://127.0.0.1:1'];
  expect(await run(['--json', ...endpoint, ...at(host)])).toMatchObject({
    status: 77,
    err: expect.stringContaining('"code":"unsafe-discovery"'),
  });
  // 2 ** 30 is far above the process IDs that Linux hands out, so no running process should have
  // it. The server itself still listens; only its record has changed.
  host.publish({ pid: 2 ** 30 });
  expect(await run(at(host))).toEqual({
    status: 69,
    out: '',
    err: 'Error: The discovered host process is no longer running.\nOpen Melvane, enable Local API in Preferences, and run melvane-cli status.\n',
  });
  // Both runs must end before a single request is made, as each would have carried the token.
  expect(host.asked).toEqual([]);
});

test('the token never reaches a proxy', async () => {
  await using proxy = await startStandInHost({});
  await using host = await startStandInHost({});
  // This changes the HTTP requests of the whole process. Without the `finally` below, later tests
  // would be sent to a proxy that is closed by then.
  const endProxy = setGlobalProxyFromEnv({ http_proxy: `http://127.0.0.1:${proxy.port}` });
  try {
    // The host must still answer, or an empty list at the proxy would prove nothing.
    expect(await run(at(host))).toMatchObject({ status: 0 });
  } finally {
    endProxy();
  }
  expect(proxy.asked).toEqual([]);
});

// One home is built up step by step: user file, project file, environment, then options. Each run
// relies on the files written before it.
test('the nearest place decides on profile and format; a mistake anywhere counts', async () => {
  await using host = await startStandInHost({});
  const user = join(home.path, 'config/melvane');
  mkdirSync(user, { recursive: true });
  writeFileSync(join(user, 'config.json'), JSON.stringify({ profileDir: host.profileDirectory, format: 'tsv' }));
  // No words at all mean "status". Profile and format both come from the user's file, hence the
  // tab.
  expect((await run([])).out).toMatch(/^status\tready\n/);
  const project = join(home.path, '.melvanerc');
  // The byte order mark at the start must not spoil the JSON. "shows" replaces the user's profile
  // folder, and as no host is found there, the run ends with 69.
  writeFileSync(project, '\ufeff{"profileDir":"shows"}');
  expect(await run([])).toMatchObject({ status: 69 });
  const discovery = join(host.profileDirectory, 'control-api.json');
  // The environment wins over the project's folder. An empty MELVANE_FORMAT counts as not given,
  // so tsv from the user's file still holds.
  expect((await run([], { MELVANE_DISCOVERY: discovery, MELVANE_FORMAT: '' })).out).toMatch(/^status\tready\n/);
  expect((await run(['--json', '--discovery', discovery])).out).toMatch(/^\{"ok":true,.*"status":"ready"\}\n$/);
  // --json would decide on the format anyway, but the bad value in the nearer file is reported all
  // the same, and in JSON.
  writeFileSync(project, '{"format":"yaml"}');
  expect(await run(['--json', ...at(host)])).toMatchObject({
    status: 2,
    err: '{"ok":false,"error":{"code":"invalid-request","message":"Choose table, text, json, tsv for format in .melvanerc."}}\n',
  });
  // What needs no host needs no configuration either.
  expect(await run(['--version'])).toMatchObject({ status: 0, out: 'melvane-cli 1\nCommit: c\nBuild date: d\n' });
});

test('a command for the queue is read from a pipe, up to its limit', async () => {
  // There is no result for reading the queue: the piped envelope brings its own revision, 3, and
  // must arrive unchanged.
  await using host = await startStandInHost({ 'POST /v1/queue/commands': DONE });
  const envelope = {
    commandId: '0b5f5a3e-6f0c-4a52-9d52-3f1f6a1c9d10',
    showId: 'show',
    hostEpoch: 'epoch',
    expectedRevision: 3,
    command: { type: 'resetQueueOrder' },
  };
  const words = ['queue', 'command', '-', ...at(host)];
  // The text is ASCII, so characters are bytes. Blanks after the JSON fill it to exactly 2048,
  // which passes; with 2049 the next run is refused.
  expect(await run(words, {}, JSON.stringify(envelope).padEnd(2048))).toMatchObject({ status: 0 });
  expect(host.asked.at(-1)?.body).toEqual(envelope);
  expect(await run(words, {}, JSON.stringify(envelope).padEnd(2049))).toMatchObject({
    status: 2,
    err: 'Error: Queue JSON must fit within 2048 UTF-8 bytes.\n',
  });
});
