// What `npm start`, `npm test` and the others in package.json call. It runs on any Node from 20 on and needs no
// package: it installs the packages, then hands over to the Node that came with them.
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { constants } from 'node:os';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
const [command = '', ...rest] = process.argv.slice(2);

/** @type {Record<string, string[][]>} */
const commands = {
  start: [['tools/prepare.ts'], ['src/main/start.ts', ...rest]],
  test: [['tools/prepare.ts', '--tests'], ['tools/check.ts'], ['node_modules/vitest/vitest.mjs', 'run', ...rest]],
  check: [['tools/check.ts']],
  package: [['tools/prepare.ts'], ['tools/package.ts']],
  bench: [
    ['tools/prepare.ts', '--tests'],
    ['tools/bench.ts', ...rest],
  ],
};

/** Of the packages that hold Node, npm installs the one for this computer. */
function findNode() {
  const names = Object.keys(JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).optionalDependencies);
  const program = process.platform === 'win32' ? 'node.exe' : 'node';
  return names.map((name) => join(root, 'node_modules', name, 'bin', program)).find((file) => existsSync(file));
}

/**
 * @param {string} file
 * @returns {Record<string, { version?: string, optional?: boolean, devOptional?: boolean }>}
 */
function lockedPackages(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {};
}

/** The Node that came with the packages, when all of them are there. */
function installedNode() {
  const installed = lockedPackages(join(root, 'node_modules/.package-lock.json'));
  const complete = Object.entries(lockedPackages(join(root, 'package-lock.json'))).every(
    ([place, { version, optional }]) =>
      place === '' || installed[place]?.version === version || (optional && !installed[place]),
  );
  return complete ? findNode() : undefined;
}

/** Programs that were running when their package was replaced. */
const replaced = join(root, 'build/replaced');

/**
 * npm begins by deleting all packages, and Windows deletes no program that runs: the Node among them runs this file, and
 * an application that is still open. It can be moved, though. What calls it by name goes first, so that another start
 * finds the computer's own Node when npm comes to no end.
 */
function moveNodeAway() {
  const node = findNode();
  if (!node) return;
  rmSync(join(root, 'node_modules/.bin'), { recursive: true, force: true });
  mkdirSync(replaced, { recursive: true });
  renameSync(node, join(replaced, `${Date.now()}.exe`));
}

function removeReplaced() {
  try {
    rmSync(replaced, { recursive: true, force: true });
  } catch {
    // One still runs. It goes at a later start.
  }
}

function installPackages() {
  console.log('Installing the npm packages, which takes about half a minute …');
  const npm = process.env.npm_execpath;
  const options = ['ci', '--no-audit', '--no-fund', '--no-update-notifier', '--loglevel=error'];
  if (process.platform === 'win32') moveNodeAway();
  // npm with the Node that it came with: the one in node_modules is about to be replaced.
  const { status } = npm
    ? spawnSync(process.env.npm_node_execpath ?? process.execPath, [npm, ...options], {
        cwd: root,
        stdio: 'inherit',
      })
    : spawnSync('npm', options, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' });
  const node = status === 0 ? installedNode() : undefined;
  if (status === 0 && !findNode()) {
    console.error(
      `npm installed no Node for this computer (${process.platform}, ${process.arch}): it could not be fetched, or there is none.`,
    );
  } else if (!node) {
    console.error('The npm packages could not be installed; the lines above say why.');
  }
  return node;
}

/**
 * Each save hands the whole text of the show to SQLite. Linux takes pieces above 32 MiB back at once, and fetching them
 * again takes longer than the save: here it leaves them with the process.
 */
const keptMemory = String(256 * 1024 * 1024);
const environment = {
  MALLOC_MMAP_THRESHOLD_: keptMemory,
  MALLOC_TRIM_THRESHOLD_: keptMemory,
  ...process.env,
  INIT_CWD: process.env.INIT_CWD ?? process.cwd(),
};

/**
 * When we are told to end, the step ends itself in order, and we wait for it. What comes from a terminal, Ctrl+C or its
 * end, reaches the step by itself.
 * @param {string} node
 * @param {string[]} step
 * @returns {Promise<number>}
 */
function runStep(node, step) {
  return new Promise((resolve, reject) => {
    const fromTerminal = process.stdin.isTTY;
    const child = spawn(node, step, { cwd: root, stdio: 'inherit', env: environment });
    /** @type {NodeJS.Signals[]} */
    const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
    /** @param {NodeJS.Signals} signal */
    const passOn = (signal) => {
      if (signal === 'SIGTERM' || !fromTerminal) child.kill(signal);
    };
    for (const signal of signals) process.on(signal, passOn);
    child.once('error', reject);
    child.once('exit', (code, signal) => {
      for (const each of signals) process.off(each, passOn);
      resolve(code ?? 128 + (signal ? constants.signals[signal] : 0));
    });
  });
}

const steps = commands[command];
if (!steps) {
  console.error(`Unknown command "${command}"; there are ${Object.keys(commands).join(', ')}.`);
  process.exitCode = 2;
} else {
  if (process.platform === 'win32') removeReplaced();
  const node = installedNode() ?? installPackages();
  if (!node) process.exitCode = 1;
  else {
    for (const step of steps) {
      process.exitCode = await runStep(node, step);
      if (process.exitCode !== 0) break;
    }
  }
}
