import { writeSync } from 'node:fs';
import { adviceOn, errorCode } from '../../shared/failure.ts';
import { completionAnswer } from './completion.ts';
import type { BuildRecord } from './run.ts';

/** Put in by the build. */
declare const CLI_BUILD: BuildRecord;

async function run([first, ...others]: readonly string[]): Promise<void> {
  // Whoever presses Tab waits for it: nothing else is loaded then, not even the streams for output.
  if (first === '__complete') {
    writeSync(1, completionAnswer(others));
    return;
  }
  const { stdin, stdout, stderr } = process;
  stdout.on('error', (error) => {
    // Whoever reads may have seen enough, such as `head`.
    if (errorCode(error) === 'EPIPE') return;
    stderr.write(`Error: ${adviceOn(error) || 'The output could not be written.'}\n`);
    process.exitCode = 1;
  });
  const [{ runCli }, { homedir }] = await Promise.all([import('./run.ts'), import('node:os')]);
  const status = await runCli(process.argv.slice(2), {
    build: CLI_BUILD,
    environment: process.env,
    home: homedir(),
    workingFolder: process.cwd(),
    out: (text) => void stdout.write(text),
    err: (text) => void stderr.write(text),
    input: stdin,
    isTerminal: stdout.isTTY,
  });
  // Not ended by force: what was written may still be on its way.
  process.exitCode ||= status;
}

await run(process.argv.slice(2)).catch(() => {
  process.stderr.write('Error: The Melvane CLI could not start.\n');
  process.exitCode = 1;
});
