// Makes the Debian package build/*.deb. What it puts into its folder under /opt also runs from any other place.
import { spawnSync } from 'node:child_process';
import { chmodSync, globSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { MELVANE_PUBLISHER_NAME } from '../src/shared/product-names.ts';
import { root } from './build.ts';
import {
  deliverApplication,
  description,
  name,
  productName,
  version,
  write,
  writeProgram,
} from './delivered-application.ts';

/**
 * From Node's names to Debian's. A processor that isn't listed ends the script before anything is
 * built.
 */
const DEBIAN_ARCHITECTURES: Readonly<Record<string, string>> = { x64: 'amd64', arm64: 'arm64' };
/**
 * One of the browsers parted by | is enough for the first entry.
 */
const NEEDED = [
  'chromium | google-chrome-stable | microsoft-edge-stable',
  'ffmpeg',
  // For Node.
  'libatomic1',
  'libc6 (>= 2.28)',
  'libgcc-s1',
  'libstdc++6',
];

/**
 * Begins with a slash, yet join keeps it below the stage: build/package/opt/…. With resolve it
 * would be the computer's own /opt.
 */
const place = `/opt/${name}`;
const stage = join(root, 'build/package');

const menuEntry = `[Desktop Entry]
Type=Application
Name=${productName}
Comment=${description}
Exec=${place}/${name}
Icon=${place}/resources/branding/app.svg
Categories=AudioVideo;Audio;Video;
`;

async function makePackage(architecture: string): Promise<number> {
  await deliverApplication(join(stage, place));
  writeProgram(join(stage, 'usr/bin/melvane-cli'), `#!/bin/sh\nexec ${place}/melvane-cli "$@"\n`);
  write(join(stage, `usr/share/applications/${name}.desktop`), menuEntry);
  // Comes after all installed files are written, since it sets their rights and adds up their
  // sizes. The control file needs that sum, so it follows and isn't counted.
  const bytes = readableByAll();
  // Debian wants the size in KiB; it is rounded up, so 1025 bytes give 2.
  const control = `Package: ${name}
Version: ${version}
Architecture: ${architecture}
Maintainer: ${MELVANE_PUBLISHER_NAME}
Installed-Size: ${Math.ceil(bytes / 1024)}
Depends: ${NEEDED.join(', ')}
Section: sound
Priority: optional
Description: ${description}
`;
  write(join(stage, 'DEBIAN/control'), control);
  const result = join(root, 'build', `${name}_${version}_${architecture}.deb`);
  // The files belong to root in the package, whoever builds it.
  const { status, error } = spawnSync('dpkg-deb', ['--root-owner-group', '-Zxz', '--build', stage, result], {
    stdio: 'inherit',
  });
  if (error) console.error('Please install dpkg-deb, which makes Debian packages.');
  // There is no status when dpkg-deb didn't start or a signal ended it: that is a failure too.
  return status ?? 1;
}

/** Whatever rights the files had here, only the system can change the installed ones. Gives the size of all. */
function readableByAll(): number {
  let bytes = 0;
  for (const file of globSync('**/*', { cwd: stage })) {
    const status = statSync(join(stage, file));
    // The owner's right to execute decides for everyone: 0o700 becomes 0o755, and 0o600 becomes
    // 0o644.
    chmodSync(join(stage, file), status.isDirectory() || status.mode & 0o100 ? 0o755 : 0o644);
    bytes += status.size;
  }
  return bytes;
}

const architecture = DEBIAN_ARCHITECTURES[process.arch];
if (process.platform !== 'linux' || !architecture) {
  console.error('The package is made on Linux, on a computer of the kind that it is for.');
  process.exitCode = 1;
} else {
  // What an interrupted run left here would otherwise get into the package. The finished package
  // lies beside this folder, so the removal at the end spares it.
  rmSync(stage, { recursive: true, force: true });
  try {
    process.exitCode = await makePackage(architecture);
  } finally {
    rmSync(stage, { recursive: true, force: true });
  }
}
