import { execFileSync } from 'node:child_process';
import { chmodSync, mkdtempDisposableSync, writeFileSync } from 'node:fs';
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
