import { chmodSync, cpSync, globSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { root } from './build.ts';
import { buildPagesInto } from './pages.ts';

export const { name, productName, version, description } = JSON.parse(
  readFileSync(join(root, 'package.json'), 'utf8'),
) as Readonly<Record<'name' | 'productName' | 'version' | 'description', string>>;

/** What the launchers share: the folder they lie in, also when a link led there. */
const HERE = `#!/bin/sh
file=$0
[ -L "$file" ] && file=$(readlink -f "$file")
here=\${file%/*}
`;

/** The memory as in `run.js`, which says why. */
const APPLICATION_LAUNCHER = `${HERE}export MELVANE_RESOURCES="$here/resources"
export MALLOC_MMAP_THRESHOLD_="\${MALLOC_MMAP_THRESHOLD_:-268435456}"
export MALLOC_TRIM_THRESHOLD_="\${MALLOC_TRIM_THRESHOLD_:-268435456}"
exec "$here/node" "$here/src/main/start.ts" "$@"
`;

const TOOL_LAUNCHER = `${HERE}exec "$here/node" "$here/resources/control/cli.mjs" "$@"
`;

/** Fills a new folder with all that the application and its command-line tool need, wherever it is moved then. */
export async function deliverApplication(folder: string): Promise<void> {
  const inFolder = (place: string) => join(folder, place);
  const used = packagesOf('src');
  write(inFolder('package.json'), JSON.stringify({ name, version, type: 'module' }));
  cpSync(process.execPath, inFolder('node'), { dereference: true });
  cpSync(join(root, 'src'), inFolder('src'), { recursive: true, filter: (file) => !isForTests(file) });
  for (const each of used) cpSync(packageFolder(each), inFolder(`node_modules/${each}`), { recursive: true });
  await buildPagesInto(inFolder('build'));

  cpSync(join(root, 'assets'), inFolder('resources'), { recursive: true });
  cpSync(join(root, 'build/control/cli.mjs'), inFolder('resources/control/cli.mjs'));
  cpSync(join(root, 'src/control/cli/completions'), inFolder('resources/control/completions'), {
    recursive: true,
    filter: (file) => !file.endsWith('.ts'),
  });
  writeProgram(inFolder(name), APPLICATION_LAUNCHER);
  writeProgram(inFolder('melvane-cli'), TOOL_LAUNCHER);

  copyLicence('node', dirname(dirname(process.execPath)), folder);
  // Also of what became part of the pages.
  for (const each of used.union(packagesOf('ui/src'))) copyLicence(each, packageFolder(each), folder);
}

export function write(file: string, content: string): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}

export function writeProgram(file: string, content: string): void {
  write(file, content);
  chmodSync(file, 0o755);
}

const packageFolder = (used: string) => join(root, 'node_modules', used);

/** Those that the sources in a folder import, and all that these need. What only gives types isn't there at run time. */
function packagesOf(folder: string): ReadonlySet<string> {
  const imported = /^(?:import|export)(?! type)(?:[^'";]* from)? '(@?\w[\w./-]*)'|\bimport\('(@?\w[\w./-]*)'\)/gm;
  const found = new Set<string>();
  const add = (specifier: string) => {
    const [used = ''] = /^(@[^/]+\/)?[^/]+/.exec(specifier) ?? [];
    const file = join(packageFolder(used), 'package.json');
    // Of the packages for other computers none is installed.
    if (found.has(used) || !statSync(file, { throwIfNoEntry: false })) return;
    found.add(used);
    const { dependencies, optionalDependencies } = JSON.parse(readFileSync(file, 'utf8'));
    for (const next of Object.keys({ ...dependencies, ...optionalDependencies })) add(next);
  };
  for (const file of globSync(`${folder}/**/*.{ts,tsx}`, { cwd: root })) {
    if (isForTests(file)) continue;
    for (const [, plain, lazy] of readFileSync(join(root, file), 'utf8').matchAll(imported)) add(plain ?? lazy ?? '');
  }
  return found;
}

function isForTests(file: string): boolean {
  return /\.(test|bench|fixture)\.tsx?$/.test(file);
}

function copyLicence(used: string, from: string, folder: string): void {
  const [file] = globSync('{LICENSE,LICENCE,license,COPYING}*', { cwd: from });
  if (file) cpSync(join(from, file), join(folder, 'licences', `${used.replace('/', '-')}.txt`));
}
