// What is built from the sources lies in `build`, and is built anew when they changed. Runs that build at the same time,
// and an application that uses what they built, don't disturb each other: every file is replaced in one go.
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { rename } from '../src/machine/rename.ts';

export const root = join(import.meta.dirname, '..');

/** `sources`: files, and folders with all that lies in them. */
export async function buildWhenChanged(
  what: 'pages' | 'command-line tool',
  sources: readonly string[],
  build: () => Promise<void>,
): Promise<void> {
  const stamp = join(root, `build/${what.replace(' ', '-')}.sources`);
  const now = describe(sources);
  if (existsSync(stamp) && (await readFile(stamp, 'utf8')) === now) return;
  console.log(`Building the ${what} …`);
  await build();
  await replaceFile(stamp, now);
}

function describe(sources: readonly string[]): string {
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

export async function replaceFile(file: string, content: string | Uint8Array): Promise<void> {
  const draft = `${file}.${process.pid}`;
  await mkdir(dirname(file), { recursive: true });
  await writeFile(draft, content);
  await rename(draft, file);
}
