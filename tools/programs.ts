// The programs of the computer that we use. Debian's are installed when they are missing and we may; elsewhere the
// user learns what to install.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { browserPlaces } from '../src/shared/browser-places.ts';

type Program = {
  readonly name: string;
  readonly debianPackage: string;
  readonly isThere: () => boolean;
};

function onPath(name: string): boolean {
  const file = process.platform === 'win32' ? `${name}.exe` : name;
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => folder !== '');
  return folders.some((folder) => existsSync(join(folder, file)));
}

const font = (file: string) => () => existsSync(join('/usr/share/fonts', file));

const forAll: readonly Program[] = [
  {
    name: 'Chrome, Edge or Chromium',
    debianPackage: 'chromium',
    isThere: () => browserPlaces(process.platform, process.env).some((place) => existsSync(place)),
  },
  { name: 'ffmpeg', debianPackage: 'ffmpeg', isThere: () => onPath('ffmpeg') && onPath('ffprobe') },
];

const forTestsOnLinux: readonly Program[] = [
  { name: 'Xvfb', debianPackage: 'xvfb', isThere: () => onPath('Xvfb') },
  { name: 'Openbox', debianPackage: 'openbox', isThere: () => onPath('openbox') },
  { name: 'xdotool', debianPackage: 'xdotool', isThere: () => onPath('xdotool') },
  { name: 'PulseAudio', debianPackage: 'pulseaudio', isThere: () => onPath('pulseaudio') },
];

const forTestsOnDebian: readonly Program[] = [
  {
    name: 'Noto fonts',
    debianPackage: 'fonts-noto-core',
    isThere: font('truetype/noto/NotoSansArabic-Regular.ttf'),
  },
  {
    name: 'Noto CJK fonts',
    debianPackage: 'fonts-noto-cjk',
    isThere: font('opentype/noto/NotoSansCJK-Regular.ttc'),
  },
];

function isDebian(): boolean {
  const release = '/etc/os-release';
  return existsSync(release) && /^ID=debian$/m.test(readFileSync(release, 'utf8'));
}

function installFromDebian(packages: string): boolean {
  console.log(`Installing the Debian packages ${packages}, which takes a minute or two …`);
  // Another installation may be under way, as often after a start of the computer: apt-get waits for its end.
  const install = 'apt-get -q install --yes --no-install-recommends -o DPkg::Lock::Timeout=300';
  const { status, stdout, stderr } = spawnSync('sh', ['-c', `apt-get -q update && ${install} ${packages}`], {
    encoding: 'utf8',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'pipe', 'pipe'],
    maxBuffer: Number.POSITIVE_INFINITY,
  });
  if (status !== 0) console.error(`${stdout}${stderr}\nThey could not be installed; the lines above say why.`);
  return status === 0;
}

export function programsAreReady(forTests: boolean): boolean {
  const chosen = process.env.MELVANE_BROWSER;
  if (chosen && !existsSync(chosen)) {
    console.error(`MELVANE_BROWSER names ${chosen}, which does not exist.`);
    return false;
  }
  const debian = isDebian();
  const missing = [
    ...forAll,
    ...(forTests && process.platform === 'linux' ? forTestsOnLinux : []),
    ...(forTests && debian ? forTestsOnDebian : []),
  ].filter((program) => !program.isThere());
  if (missing.length === 0) return true;

  const packages = missing.map((program) => program.debianPackage).join(' ');
  if (debian && process.getuid?.() === 0) return installFromDebian(packages);
  const names = missing.map((program) => program.name).join('; ');
  console.error(`Please install what is missing: ${debian ? `sudo apt-get install ${packages}` : names}`);
  return false;
}
