// Runs as a process of its own. The input is a pipe from the application that is ending: nothing ever comes through it,
// and the system closes it when that process is gone.
import { spawn } from 'node:child_process';

const [program = '', ...programArguments] = process.argv.slice(2);

process.stdin.on('error', () => {});
process.stdin.on('close', () => {
  // No inherited output: the terminal or program that read it may be gone too, and writing to it would fail.
  spawn(program, programArguments, { detached: true, stdio: 'ignore', windowsHide: true }).unref();
});
process.stdin.resume();
