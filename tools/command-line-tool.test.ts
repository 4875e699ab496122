/*
 * Runs the built command-line tool as a process of its own and compares what it prints and the
 * status it ends with. One test starts it directly; the others go through a shell, because they
 * need a pipe or a redirection.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import buildCommandLineTool from './command-line-tool.ts';

const tool = resolve(import.meta.dirname, '../build/control/cli.mjs');
/**
 * The lines leave $TOOL unquoted, so that the shell splits it at the space into Node and the file.
 */
const inShell = (line: string) => {
  const { status, stdout, stderr } = spawnSync('sh', ['-c', line], {
    encoding: 'utf8',
    env: { ...process.env, TOOL: `${process.execPath} ${tool}` },
  });
  return { status, stdout, stderr };
};

beforeAll(buildCommandLineTool);

test('the tool is one file that answers Tab, help and version', () => {
  const run = (...words: string[]) => execFileSync(process.execPath, [tool, ...words], { encoding: 'utf8' });
  expect(run('__complete', '@cursor=qu')).toBe('queue\n');
  expect(run('--help')).toMatch(/^Control the running Melvane desktop app\.\n/);
  expect(JSON.parse(run('--json', '--version'))).toEqual({
    version: expect.stringMatching(/^\d/),
    commit: expect.any(String),
    buildDate: expect.stringMatching(/Z$/),
  });
});

test.skipIf(process.platform === 'win32')('a reader who has seen enough ends it quietly', () => {
  // The status of a pipe is that of its last command, here head. Whether the tool stayed quiet
  // shows in the empty stderr.
  expect(inShell('$TOOL shortcuts explain | head -1')).toEqual({
    status: 0,
    stdout: expect.stringMatching(/^id .*defaults\n$/),
    stderr: '',
  });
  expect(inShell('$TOOL completion nothing')).toMatchObject({ status: 2 });
});

// Every write to this device fails as if the disk were full.
test.skipIf(!existsSync('/dev/full'))('output that can’t be written is no success', () => {
  expect(inShell('$TOOL --help > /dev/full')).toEqual({
    status: 1,
    stdout: '',
    stderr: 'Error: The disk is full. Make room on it, then try again.\n',
  });
});
