// Builds the command-line tool as one file, which any Node from 20 on runs: read from many, it would keep Tab waiting.
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';
import { buildWhenChanged, replaceFile, root } from './build.ts';

const sources = [
  'src/control',
  'src/domain',
  'src/machine',
  'src/remote',
  'src/shared',
  'package.json',
  'package-lock.json',
  'tools/command-line-tool.ts',
];

function currentCommit(): string {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], { cwd: root, encoding: 'utf8', stdio: 'pipe' }).trim();
  } catch {
    return 'unknown';
  }
}

/** Node's own modules are loaded with what uses them. Imported as usual, one file would load them all at its start. */
const nodeWhenNeeded: Plugin = {
  name: 'node-when-needed',
  enforce: 'pre',
  resolveId(id, importer) {
    // What loads the others comes first.
    if (!id.startsWith('node:') || id === 'node:module') return null;
    return importer === `\0${id}` ? { id, external: true } : `\0${id}`;
  },
  load: (id) => (id.startsWith('\0node:') ? `module.exports = require(${JSON.stringify(id.slice(1))});` : null),
};

export default function buildCommandLineTool(): Promise<void> {
  return buildWhenChanged('command-line tool', sources, async () => {
    const { build } = await import('vite');
    const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
    const record = { version, commit: currentCommit(), buildDate: new Date().toISOString() };
    const built = await build({
      configFile: false,
      root,
      publicDir: false,
      logLevel: 'warn',
      define: { CLI_BUILD: JSON.stringify(record) },
      plugins: [nodeWhenNeeded],
      build: {
        ssr: 'src/control/cli/entry.ts',
        target: 'node20',
        write: false,
        rolldownOptions: {
          output: { codeSplitting: false },
          // What a module does while it is loaded counts only when something of it is used.
          treeshake: { moduleSideEffects: false },
        },
      },
    });
    const [file] = 'output' in built ? built.output : [];
    if (file?.type === 'chunk') await replaceFile(join(root, 'build/control/cli.mjs'), file.code);
  });
}

if (import.meta.main) await buildCommandLineTool();
