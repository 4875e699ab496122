// Builds the pages into build/pages, and those for other devices into build/remote-pages, when their sources changed.
// Runs that build at the same time, and an application that serves the pages meanwhile, don't disturb each other: every
// file is replaced in one go, and the scripts of earlier builds, which open pages may still ask for, stay for a day.
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

const root = join(import.meta.dirname, '..');
const target = join(root, 'build/pages');
const remoteTarget = join(root, 'build/remote-pages');
const stamp = join(root, 'build/pages.sources');
const sources = ['ui', 'src/shared', 'src/domain', 'src/bridges', 'src/remote', 'package-lock.json', 'tools/pages.ts'];
const day = 24 * 60 * 60 * 1000;

function describeSources(): string {
  const hash = createHash('sha256');
  for (const source of sources) {
    const place = join(root, source);
    if (!existsSync(place)) continue;
    const files = statSync(place).isDirectory()
      ? readdirSync(place, { recursive: true, encoding: 'utf8' }).filter((file) => !/\.(test|bench)\.tsx?$/.test(file))
      : [''];
    for (const file of files.sort()) {
      const found = statSync(join(place, file), { throwIfNoEntry: false });
      if (found?.isFile()) hash.update(`${source}/${file} ${found.size} ${found.mtimeMs}\n`);
    }
  }
  return hash.digest('hex');
}

async function replaceFile(file: string, content: string | Uint8Array): Promise<void> {
  const draft = `${file}.${process.pid}`;
  await mkdir(dirname(file), { recursive: true });
  await writeFile(draft, content);
  await rename(draft, file);
}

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

export default async function buildPages(): Promise<void> {
  const now = describeSources();
  if (existsSync(stamp) && (await readFile(stamp, 'utf8')) === now) return;
  console.log('Building the pages …');
  // Otherwise a build for tests, or for a developer who has set another, would hold React's slower development form.
  process.env.NODE_ENV = 'production';
  await Promise.all([buildInto(target, ['pages', 'system']), buildInto(remoteTarget, ['remote'])]);
  await replaceFile(stamp, now);
}

if (import.meta.main) await buildPages();
