// The programs of the computer that we use. Debian's are installed when they are missing and we may; elsewhere the
// user learns what to install, and how.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { browserPlaces } from '../src/shared/browser-places.ts';
import { packageManagerFolders } from '../src/shared/package-manager-folders.ts';

type Program = {
  readonly name: string;
  readonly debianPackage: string;
  readonly isThere: () => boolean;
};

/**
 * The keys are the debianPackage of each program, also on systems that aren't Debian. A platform
 * without an entry gets its advice from the rest of waysToInstall.
 */
const INSTALL_COMMANDS: Partial<Record<NodeJS.Platform, Readonly<Record<string, string>>>> = {
  win32: { chromium: 'winget install Google.Chrome', ffmpeg: 'winget install Gyan.FFmpeg' },
  darwin: { chromium: 'brew install --cask google-chrome', ffmpeg: 'brew install ffmpeg' },
};

/** Where the application looks, too. */
function isInstalled(name: string): boolean {
  const file = process.platform === 'win32' ? `${name}.exe` : name;
  // An empty entry would make join give the bare file name, which is then looked for in the
  // current folder.
  const onPath = (process.env.PATH ?? '').split(delimiter).filter((folder) => folder !== '');
  // The folders of package managers count even when PATH lacks them, as it may on a Mac.
  const folders = [...packageManagerFolders(process.platform, process.env), ...onPath];
  return folders.some((folder) => existsSync(join(folder, file)));
}

/**
 * Gives a function, so that the disk is asked only when the list of missing programs is made.
 */
const font = (file: string) => () => existsSync(join('/usr/share/fonts', file));

const browser: Program = {
  name: 'Chrome, Edge or Chromium',
  debianPackage: 'chromium',
  isThere: () => browserPlaces(process.platform, process.env).some((place) => existsSync(place)),
};

/** The application starts without it, and says where it needs it. */
const ffmpeg: Program = {
  name: 'ffmpeg',
  debianPackage: 'ffmpeg',
  // Both are needed: with ffprobe alone missing, ffmpeg counts as missing.
  isThere: () => isInstalled('ffmpeg') && isInstalled('ffprobe'),
};

const forTestsOnLinux: readonly Program[] = [
  { name: 'Xvfb', debianPackage: 'xvfb', isThere: () => isInstalled('Xvfb') },
  { name: 'Openbox', debianPackage: 'openbox', isThere: () => isInstalled('openbox') },
  { name: 'xdotool', debianPackage: 'xdotool', isThere: () => isInstalled('xdotool') },
  { name: 'PulseAudio', debianPackage: 'pulseaudio', isThere: () => isInstalled('pulseaudio') },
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
  // The whole line must match, so a system that only names Debian in ID_LIKE, such as Ubuntu,
  // doesn't count as Debian.
  const release = '/etc/os-release';
  return existsSync(release) && /^ID=debian$/m.test(readFileSync(release, 'utf8'));
}

function installFromDebian(packages: string): boolean {
  console.log(`Installing the Debian packages ${packages}, which takes a minute or two …`);
  // Another installation may be under way, as often after a start of the computer: apt-get waits for its end.
  const install = 'apt-get -q install --yes --no-install-recommends -o DPkg::Lock::Timeout=300';
  // The names go into the shell's line unquoted, so they must stay plain package names, as in the
  // lists above. Nobody can answer a question here, hence no input and the noninteractive
  // frontend. The output is held back and shown only on failure; without the unlimited buffer, a
  // long one would end the installation midway.
  const { status, stdout, stderr } = spawnSync('sh', ['-c', `apt-get -q update && ${install} ${packages}`], {
    encoding: 'utf8',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'pipe', 'pipe'],
    maxBuffer: Number.POSITIVE_INFINITY,
  });
  if (status !== 0) console.error(`${stdout}${stderr}\nThey could not be installed; the lines above say why.`);
  return status === 0;
}

/**
 * Tells whether the caller may go on, not whether everything is there: without tests, a missing
 * ffmpeg alone still gives true. tools/prepare.ts builds nothing after false.
 */
export function programsAreReady(forTests: boolean): boolean {
  const chosen = process.env.MELVANE_BROWSER;
  // A browser that was chosen but doesn't exist stops everything, even if another is installed.
  // Unset or empty, the variable has no effect.
  if (chosen && !existsSync(chosen)) {
    console.error(`MELVANE_BROWSER names ${chosen}, which does not exist.`);
    return false;
  }
  const debian = isDebian();
  const missing = [
    browser,
    ffmpeg,
    ...(forTests && process.platform === 'linux' ? forTestsOnLinux : []),
    ...(forTests && debian ? forTestsOnDebian : []),
  ].filter((program) => !program.isThere());
  if (missing.length === 0) return true;

  // For tests, whatever is missing is needed; otherwise only the browser is.
  const isNeeded = forTests || missing.includes(browser);
  const packages = missing.map((program) => program.debianPackage);
  // Windows has no getuid, hence the optional call. Only root installs; any other user goes on to
  // the advice below. A failed installation of ffmpeg alone doesn't keep the application from
  // starting.
  if (debian && process.getuid?.() === 0) return installFromDebian(packages.join(' ')) || !isNeeded;
  const names = missing.map((program) => program.name).join('; ');
  console.error(
    isNeeded
      ? `Please install what is missing: ${names}`
      : 'ffmpeg is missing. Without it CD+G and LRC songs can’t be imported, videos from YouTube are poorer or fail, and songs show no length.',
  );
  for (const way of waysToInstall(packages, debian)) console.error(`  ${way}`);
  // There a terminal keeps the search path with which it was opened.
  if (process.platform === 'win32') console.error('What was installed just now is found only from a new terminal.');
  return !isNeeded;
}

function waysToInstall(packages: readonly string[], debian: boolean): readonly string[] {
  const known = INSTALL_COMMANDS[process.platform];
  // A package without a command here adds no line.
  if (known) return packages.flatMap((name) => known[name] ?? []);
  // Elsewhere Chromium often comes in a box of its own, from which it can't reach our files.
  const fromSystem = packages.filter((name) => debian || name !== browser.debianPackage);
  const command = `sudo apt-get install ${fromSystem.join(' ')}`;
  // On Ubuntu without both, packages is chromium and ffmpeg, and fromSystem only ffmpeg: 1 < 2
  // adds the browser's page, then comes the command for ffmpeg. Where apt-get isn't found, no
  // command is given.
  return [
    ...(fromSystem.length < packages.length ? ['https://www.google.com/chrome/'] : []),
    ...(fromSystem.length > 0 && isInstalled('apt-get') ? [command] : []),
  ];
}
