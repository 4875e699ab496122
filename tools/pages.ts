// Builds the pages into build/pages, and those for other devices into build/remote-pages, when their sources changed.
// The scripts of earlier builds, which open pages may still ask for, stay for a day.
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { buildWhenChanged, replaceFile, root } from './build.ts';

const sources = ['ui', 'src/shared', 'src/domain', 'src/bridges', 'src/remote', 'package-lock.json', 'tools/pages.ts'];
const day = 24 * 60 * 60 * 1000;

async function removeOldAssets(folder: string): Promise<void> {
  const assets = join(folder, 'assets');
  for (const name of await readdir(assets)) {
    const file = join(assets, name);
    const { mtimeMs } = await stat(file);
    if (Date.now() - mtimeMs > day) await rm(file, { force: true });
  }
}

async function buildInto(folder: string, modes: readonly string[]): Promise<void> {
  const { build } = await import('vite');
  const built = await Promise.all(
    modes.map((mode) => build({ configFile: join(root, 'ui/vite.config.ts'), mode, build: { write: false } })),
  );
  const files = built.flat().flatMap((result) => ('output' in result ? result.output : []));
  const contentOf = (file: (typeof files)[number]) => (file.type === 'chunk' ? file.code : file.source);
  // What names other files comes after them.
  const namesOthers = ({ fileName }: (typeof files)[number]) => /\.(html|json)$/.test(fileName);
  for (const file of files.toSorted((one, other) => Number(namesOthers(one)) - Number(namesOthers(other)))) {
    await replaceFile(join(folder, file.fileName), contentOf(file));
  }
  await removeOldAssets(folder);
}

/** Into its folders `pages` and `remote-pages`. */
export async function buildPagesInto(folder: string): Promise<void> {
  // Otherwise a build for tests, or for a developer who has set another, would hold React's slower development form.
  process.env.NODE_ENV = 'production';
  await Promise.all([
    buildInto(join(folder, 'pages'), ['pages', 'system']),
    buildInto(join(folder, 'remote-pages'), ['remote']),
  ]);
}

export default function buildPages(): Promise<void> {
  return buildWhenChanged('pages', sources, () => buildPagesInto(join(root, 'build')));
}

if (import.meta.main) await buildPages();
