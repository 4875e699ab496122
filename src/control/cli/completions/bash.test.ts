import { execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempDisposableSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import { COMPLETION_SCRIPTS } from './scripts.ts';

/** The words are split as bash does it: also at "=" and ":". The last is the one that it will replace. */
test.skipIf(process.platform === 'win32').each([
  [['melvane-cli', 'qu'], 'melvane-cli qu', 'queue', '[@cursor=qu]', 'queue'],
  [['melvane-cli', '--format', '=', 'j'], 'melvane-cli --format=j', '--format=json', '[@cursor=--format=j]', 'json'],
  [
    ['melvane-cli', '--endpoint', 'http', ':', '//127.0.0.1', ':', '80', 'qu'],
    'melvane-cli --endpoint http://127.0.0.1:80  qu',
    'queue',
    '[--endpoint][http://127.0.0.1:80][@cursor=qu]',
    'queue',
  ],
  [
    ['melvane-cli', '--discovery', '=', '/et'],
    'melvane-cli --discovery=/et',
    '@file=--discovery=',
    '[@cursor=--discovery=/et]',
    '/etc',
  ],
])('bash asks about %j', (words, line, answer, asked, offered) => {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'completion-'));
  const tool = join(folder.path, 'melvane-cli');
  const log = join(folder.path, 'asked');
  writeFileSync(tool, `#!/bin/sh\nshift\nprintf '[%s]' "$@" > '${log}'\necho '${answer}'\n`);
  chmodSync(tool, 0o755);
  const quoted = words.map((word) => `'${word}'`).join(' ');
  const script = `${COMPLETION_SCRIPTS.bash}
    COMP_WORDS=(${quoted}) COMP_CWORD=${words.length - 1} COMP_LINE='${line}' COMP_POINT=${line.length}
    _melvane_cli_complete melvane-cli '${words.at(-1)}' ''
    cat '${log}'; printf '%s\\n' "" "\${COMPREPLY[@]}"`;
  const environment = { ...process.env, PATH: [folder.path, process.env.PATH].join(delimiter) };
  const output = execFileSync('bash', ['-c', script], { encoding: 'utf8', env: environment });
  expect(output).toBe(`${asked}\n${offered}\n`);
});

/** Bash itself says which part of a word it replaces. Ctrl+X and Q keep what Tab has made of the line. */
test.skipIf(process.platform !== 'linux').each([
  ['--profile-dir="d', '@directory=--profile-dir=', '--profile-dir="d2/'],
  ["--profile-dir='my so", '@directory=--profile-dir=', "--profile-dir='my songs'/"],
  [String.raw`--profile-dir=my\ so`, '@directory=--profile-dir=', String.raw`--profile-dir=my\ songs/`],
  [String.raw`--discovery=at\ 20:0`, '@file=--discovery=', String.raw`--discovery=at\ 20:00 `],
  ['--discovery="it\'s', '@file=--discovery=', '--discovery="it\'s" '],
  ['--format="j', '--format=json', '--format="json" '],
])('after %s and Tab the line of bash is right', (typed, answer, completed) => {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'completion-'));
  const inFolder = (name: string) => join(folder.path, name);
  for (const name of ['d2', 'my songs']) mkdirSync(inFolder(name));
  for (const name of ['at 20:00', "it's"]) writeFileSync(inFolder(name), '');
  // It knows options only without quotes.
  const tool = `#!/bin/sh\ncase $2 in @cursor=--*=[!\\"\\']*) echo '${answer}';; esac\n`;
  writeFileSync(inFolder('melvane-cli'), tool, { mode: 0o755 });
  const keep = `bind -x '"\\C-xq": printf %s "$READLINE_LINE" >line; READLINE_LINE='`;
  writeFileSync(inFolder('start'), `${COMPLETION_SCRIPTS.bash}\n${keep}\n`);
  // In a session and a home of its own it leaves the terminal of the tests alone, and the user's history.
  execFileSync('setsid', ['--wait', 'bash', '--rcfile', 'start', '-i'], {
    cwd: folder.path,
    input: `melvane-cli ${typed}\t\x18qexit\n`,
    stdio: ['pipe', 'ignore', 'ignore'],
    env: {
      ...process.env,
      HOME: folder.path,
      PATH: [folder.path, process.env.PATH].join(delimiter),
      INPUTRC: '/dev/null',
      TERM: 'dumb',
    },
  });
  expect(readFileSync(inFolder('line'), 'utf8')).toBe(`melvane-cli ${completed}`);
});
