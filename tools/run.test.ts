/*
 * Runs a copy of run.js twice in a temporary folder, in a child process that believes it is on
 * Windows, and checks its output and what it leaves in `build/replaced`. A small npm.js written
 * into the same folder does the installing, reached through `npm_execpath`. The order of the two
 * runs matters: the second starts from the packages that the first has put in place.
 */
import { spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

/** Replaces all packages, as npm does, but not a program that runs, which Windows refuses to delete. */
const NPM = `
import { cpSync, existsSync, mkdirSync, rmSync, symlinkSync } from 'node:fs';
const node = 'node_modules/node-here/bin/node.exe';
if (existsSync(node)) throw new Error('EPERM: operation not permitted, unlink');
rmSync('node_modules', { recursive: true });
mkdirSync('node_modules/node-here/bin', { recursive: true });
symlinkSync(process.execPath, node);
cpSync('package-lock.json', 'node_modules/.package-lock.json');
`;

test.skipIf(process.platform === 'win32')('on Windows new packages replace the Node that is running', () => {
  const folder = mkdtempSync(join(tmpdir(), 'run-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const lock = (version: string) => JSON.stringify({ packages: { 'node_modules/node-here': { version } } });
  // The locks differ at first, 2.0.0 wanted and 1.0.0 installed. Installing copies the first over
  // the second, so the next run finds them equal.
  const files = {
    'package.json': JSON.stringify({ type: 'module', optionalDependencies: { 'node-here': '2.0.0' } }),
    'package-lock.json': lock('2.0.0'),
    'node_modules/.package-lock.json': lock('1.0.0'),
    'node_modules/node-here/bin/node.exe': 'It runs.',
    'npm.js': NPM,
    'tools/check.ts': "console.log('checked');",
  };
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  copyFileSync(join(import.meta.dirname, 'run.js'), join(folder, 'tools/run.js'));
  // `--import` evaluates this before run.js is loaded, so even its top-level code sees win32.
  const onWindows = 'data:text/javascript,Object.defineProperty(process, "platform", { value: "win32" })';
  const run = () =>
    spawnSync(process.execPath, ['--import', onWindows, join(folder, 'tools/run.js'), 'check'], {
      encoding: 'utf8',
      env: { ...process.env, npm_execpath: join(folder, 'npm.js'), npm_node_execpath: process.execPath },
    });
  // npm.js throws while node.exe still lies at its old path, so an install succeeds only once that
  // file is out of the way.
  expect(run()).toMatchObject({ status: 0, stdout: expect.stringMatching(/^Installing .*\nchecked\n$/) });
  expect(existsSync(join(folder, 'build/replaced'))).toBe(true);
  // By now it has ended.
  expect(run()).toMatchObject({ status: 0, stdout: 'checked\n' });
  expect(existsSync(join(folder, 'build/replaced'))).toBe(false);
});
