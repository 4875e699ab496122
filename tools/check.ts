// Types, lint, format, import layers and the database's schema, all at once.
import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';

/**
 * Each value holds arguments for Node itself, so the tools' scripts start without a shell; their
 * paths count from the current folder.
 */
const checks: Readonly<Record<string, readonly string[]>> = {
  types: ['node_modules/typescript/bin/tsc', '-p', '.'],
  'types of the pages': ['node_modules/typescript/bin/tsc', '-p', 'ui'],
  'lint, format and layers': [
    'node_modules/@biomejs/biome/bin/biome',
    'check',
    '--error-on-warnings',
    `--colors=${process.stderr.isTTY ? 'force' : 'off'}`,
    '--diagnostic-level=warn',
    '--max-diagnostics=50',
  ],
  'schema of the show database': ['tools/check-schema.ts'],
};

async function passes(name: string, command: readonly string[]): Promise<boolean> {
  const child = spawn(process.execPath, command, { stdio: ['ignore', 'pipe', 'pipe'] });
  // Listens before anything is awaited, so that an early exit isn't missed. Both outputs are read
  // while the check runs, since a full pipe would halt it.
  const ended = new Promise<number | null>((resolve) => child.once('exit', resolve));
  const [output, errors, code] = await Promise.all([text(child.stdout), text(child.stderr), ended]);
  // The code is null when a signal ended the check, which counts as failed too.
  if (code !== 0) console.error(`${output}${errors}\nNot in order: ${name}.`);
  return code === 0;
}

const start = performance.now();
/**
 * All run at once. A failed check gives false instead of throwing, so the others still finish and
 * report.
 */
const results = await Promise.all(Object.entries(checks).map(([name, command]) => passes(name, command)));
if (results.includes(false)) process.exitCode = 1;
else console.log(`In order: ${Object.keys(checks).join('; ')} (${((performance.now() - start) / 1000).toFixed(1)} s).`);
