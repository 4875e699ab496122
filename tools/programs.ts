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

const suffix = process.platform === 'win32' ? '.exe' : '';

function onPath(name: string): boolean {
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => folder !== '');
  return folders.some((folder) => existsSync(join(folder, name + suffix)));
}

const needed: readonly Program[] = [
  {
    name: 'Chrome, Edge or Chromium',
    debianPackage: 'chromium',
    isThere: () => browserPlaces(process.platform, process.env).some((place) => existsSync(place)),
  },
  { name: 'ffmpeg', debianPackage: 'ffmpeg', isThere: () => onPath('ffmpeg') && onPath('ffprobe') },
];

const fonts = '/usr/share/fonts';
const neededByTestsOnLinux: readonly Program[] = [
  { name: 'Xvfb', debianPackage: 'xvfb', isThere: () => onPath('Xvfb') },
  { name: 'Openbox', debianPackage: 'openbox', isThere: () => onPath('openbox') },
  { name: 'xdotool', debianPackage: 'xdotool', isThere: () => onPath('xdotool') },
  { name: 'PulseAudio', debianPackage: 'pulseaudio', isThere: () => onPath('pulseaudio') },
];
const neededByTestsOnDebian: readonly Program[] = [
  {
    name: 'Noto fonts',
    debianPackage: 'fonts-noto-core',
    isThere: () => existsSync(join(fonts, 'truetype/noto/NotoSansArabic-Regular.ttf')),
  },
  {
    name: 'Noto CJK fonts',
    debianPackage: 'fonts-noto-cjk',
    isThere: () => existsSync(join(fonts, 'opentype/noto/NotoSansCJK-Regular.ttc')),
  },
];

function isDebian(): boolean {
  const release = '/etc/os-release';
  return existsSync(release) && /^ID=debian$/m.test(readFileSync(release, 'utf8'));
}

function installFromDebian(packages: readonly string[]): boolean {
  console.log(`Installing the Debian packages ${packages.join(', ')}, which takes a minute or two …`);
  const steps = [
    ['update'],
    ['install', '--yes', '--no-install-recommends', '-o', 'DPkg::Lock::Timeout=300', ...packages],
  ];
  for (const step of steps) {
    const { status, stdout, stderr } = spawnSync('apt-get', ['-q', ...step], {
      encoding: 'utf8',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      stdio: ['ignore', 'pipe', 'pipe'],
      maxBuffer: Number.POSITIVE_INFINITY,
    });
    if (status !== 0) {
      console.error(`${stdout}${stderr}\nThe Debian packages could not be installed; the lines above say why.`);
      return false;
    }
  }
  return true;
}

export function programsAreReady(forTests: boolean): boolean {
  const debian = isDebian();
  const programs = [
    ...needed,
    ...(forTests && process.platform === 'linux' ? neededByTestsOnLinux : []),
    ...(forTests && debian ? neededByTestsOnDebian : []),
  ];
  const missing = () => programs.filter((program) => !program.isThere());
  const absent = missing();
  if (absent.length === 0) return true;
  const packages = absent.map((program) => program.debianPackage);
  if (debian && process.getuid?.() === 0) {
    if (!installFromDebian(packages)) return false;
    if (missing().length === 0) return true;
    console.error(
      `Still missing after installing: ${missing()
        .map((program) => program.name)
        .join(', ')}.`,
    );
  } else if (debian) {
    console.error(`Please install what is missing, then start again: sudo apt-get install ${packages.join(' ')}`);
  } else {
    console.error(
      `Please install what is missing, then start again: ${absent.map((program) => program.name).join(', ')}`,
    );
  }
  return false;
}
