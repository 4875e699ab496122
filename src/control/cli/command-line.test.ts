import { expect, test } from 'vitest';
import { completionAnswer } from './completion.ts';
import { GRAMMAR, isGroup } from './grammar.ts';
import { helpFor } from './help.ts';
import { formatOutput } from './output.ts';
import { parseCommandLine } from './parse-command-line.ts';

const wordsOf = (line: string) => line.split(' ').filter((word) => word !== '');

test.each([
  ['', 'status', []],
  ['queue', 'queue list', []],
  ['library some words', 'library search', ['some', 'words']],
  ['library search search', 'library search', ['search']],
  ['live-queue start my-room', 'room start', ['my-room']],
  ['--settings', 'open settings', []],
  ['singers --page 2', 'singers list', []],
  ['playback seek -- -5', 'playback seek', ['-5']],
  ['queue command -', 'queue command', ['-']],
])('"%s" is %s', (line, path, operands) => {
  expect(parseCommandLine(wordsOf(line))).toMatchObject({ path: wordsOf(path), operands });
});

test.each([
  ['constructor', 'Unknown command constructor. See melvane-cli --help.'],
  ['--page 2 singers', 'Unknown option --page. See melvane-cli --help.'],
  ['playback seek -5', 'Unknown option -5. See melvane-cli playback seek --help.'],
  ['--format yaml', 'Choose table, text, json, tsv for --format.'],
  ['library --cursor --limit 5', 'Provide a value for --cursor.'],
  ['--output=', 'Provide a value for --output.'],
  ['--json=1', '--json does not accept a value.'],
  ['open', 'Check the arguments with melvane-cli open --help.'],
  ['queue add', 'Check the arguments with melvane-cli queue add --help.'],
  ['queue --settings', 'Choose one desktop navigation action.'],
  [
    'settings --include-private-paths toggle showRoomQr',
    '--include-private-paths is unavailable for this command. See melvane-cli settings toggle --help.',
  ],
])('"%s" is refused', (line, sentence) => {
  expect(() => parseCommandLine(wordsOf(line))).toThrow(sentence);
});

test('the last word on the format counts', () => {
  expect(parseCommandLine(wordsOf('--json -F table')).values.get('-F')).toBe('table');
  expect(parseCommandLine(wordsOf('-F table --json')).values.get('-F')).toBe('json');
});

test('every example in the help can be run', () => {
  const examples = Object.entries(GRAMMAR.commands).flatMap(([word, node]) => [
    helpFor([word], node),
    ...(isGroup(node) ? Object.entries(node.commands).map(([next, action]) => helpFor([word, next], action)) : []),
  ]);
  for (const help of examples) {
    const [, example = ''] = /^Example: melvane-cli (.*?)( <.*)?$/m.exec(help) ?? [];
    expect(() => parseCommandLine(example.match(/"[^"]*"|\S+/g) ?? []), help).not.toThrow();
  }
});

test.each([
  ['@cursor=qu', 'queue'],
  ['live-queue @cursor=st', 'status start stop'],
  ['reports list @cursor=--period=', '--period=all --period=30 --period=90'],
  ['-q @cursor=--q', ''],
  ['--discovery @cursor=', '@file'],
  ['@cursor=--profile-dir=/tm', '@directory=--profile-dir='],
  ['--endpoint http://127.0.0.1:80 @cursor=qu', 'queue'],
  ['--bogus @cursor=qu', ''],
  ['status extra @cursor=', ''],
  ['settings set @cursor=sourceVisibility.you', 'sourceVisibility.youtube'],
  ['settings set hostZoom @cursor=host', ''],
  ['shortcuts set @cursor=play', 'playPause'],
  ['library lantern @cursor=se', ''],
])('completion after "%s"', (line, expected) => {
  expect(wordsOf(completionAnswer(line.split(' ')).replaceAll('\n', ' '))).toEqual(wordsOf(expected));
});

const instance = { pid: 1, instanceId: '', profileId: '' };
const songs = [
  { id: 'r1', title: 'A', artist: 'B' },
  { id: 'r2', title: 'C', artist: null },
];

test.each([
  ['table', songs, 'id  title  artist\nr1  A      B\nr2  C      —\n'],
  ['tsv', songs, 'id\ttitle\tartist\nr1\tA\tB\nr2\tC\t—\n'],
  ['text', songs.slice(0, 1), '  id: r1\n  title: A\n  artist: B\n'],
  ['table', { ok: true, instance, status: 'ready', result: { a: [] } }, 'status: ready\na\n  (empty)\n'],
  // What a guest wrote neither steers the terminal nor begins a line.
  ['text', { name: 'a\nb\u001b[2J\u009b' }, 'name: a\\nb[2J\n'],
  ['json', { ok: true, instance, result: 'a\nb' }, `${JSON.stringify({ ok: true, instance, result: 'a\nb' })}\n`],
  ['json', { title: 'a\u009b2Jü' }, '{"title":"a\\u009b2Jü"}\n'],
] as const)('as %s: %j', (format, output, expected) => {
  expect(formatOutput(output, format, false)).toBe(expected);
});

test('a table cuts what is long, but no id', () => {
  const long = '𝄞'.repeat(41);
  const [, row] = formatOutput([{ title: long, requestId: long }, {}], 'table', false).split('\n');
  expect(row).toBe(`${'𝄞'.repeat(39)}…  ${long}`);
});
