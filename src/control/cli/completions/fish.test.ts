/*
 * Runs the real fish shell on the shipped completion script in a throwaway home folder, with a
 * shell stub in place of the command, and compares what fish prints with the expected paths. The
 * stub prints one fixed answer, so the test covers how the script acts on that answer.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempDisposableSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import { COMPLETION_SCRIPTS } from './scripts.ts';

/**
 * Without fish on the PATH, spawnSync gives a null status instead of throwing, so the cases are
 * skipped.
 */
const hasFish = spawnSync('fish', ['--version']).status === 0;

test.skipIf(!hasFish).each([
  ['@file=--discovery=', String.raw`--discovery=Application\ Support/c`, ['Application Support/control-api.json']],
  ['@file=--discovery=', '--discovery=~/App', ['~/Application Support/']],
  ['@directory=--profile-dir=', String.raw`--profile-dir=Application\ Support/`, ['Application Support/shows/']],
])('fish is told %s for %s', (answer, word, paths) => {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'completion-'));
  const home = folder.path;
  mkdirSync(join(home, 'Application Support/shows'), { recursive: true });
  writeFileSync(join(home, 'Application Support/control-api.json'), '');
  const tool = join(home, 'melvane-cli');
  writeFileSync(tool, `#!/bin/sh\necho '${answer}'\n`);
  chmodSync(tool, 0o755);
  // The word travels in LINE, so that fish doesn't parse its backslash or tilde as part of the
  // script.
  const offered = execFileSync('fish', ['-c', `${COMPLETION_SCRIPTS.fish}\ncomplete -C $LINE`], {
    cwd: home,
    encoding: 'utf8',
    env: {
      ...process.env,
      HOME: home,
      PATH: [home, process.env.PATH].join(delimiter),
      LINE: `melvane-cli ${word}`,
    },
  });
  const inline = answer.replace(/^@\w+=/, '');
  expect(offered).toBe(paths.map((path) => `${inline}${path}\n`).join(''));
});
