import { afterEach, expect, test, vi } from 'vitest';
import { programsAreReady } from './programs.ts';

let files: readonly string[] = [];
vi.mock('node:fs', async (original) => ({
  ...(await original<typeof import('node:fs')>()),
  existsSync: (path: string) => files.includes(path),
}));

afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

function computer(platform: string, environment: Readonly<Record<string, string>>, programs: readonly string[]) {
  vi.stubGlobal('process', Object.create(process, { platform: { value: platform } }));
  vi.stubEnv('MELVANE_BROWSER', undefined);
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  files = programs;
}

test.each(['/opt/homebrew/bin', '/usr/local/bin'])(
  'on a Mac ffmpeg is found in %s, whatever the search path says',
  (folder) => {
    const chrome = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';
    computer('darwin', { PATH: '/usr/bin:/bin' }, [chrome, `${folder}/ffmpeg`, `${folder}/ffprobe`]);
    expect(programsAreReady(false)).toBe(true);
  },
);

const CHROME = 'C:\\Programs\\Google\\Chrome\\Application\\chrome.exe';

test.each<[string, platform: string, programs: readonly string[], starts: boolean, said: readonly string[]]>([
  [
    'Windows without ffmpeg',
    'win32',
    [CHROME],
    true,
    [
      'ffmpeg is missing. Without it CD+G and LRC songs can’t be imported, videos from YouTube are poorer or fail, and songs show no length.',
      '  winget install Gyan.FFmpeg',
      'What was installed just now is found only from a new terminal.',
    ],
  ],
  [
    'a Mac without a browser',
    'darwin',
    ['/usr/local/bin/ffmpeg', '/usr/local/bin/ffprobe'],
    false,
    ['Please install what is missing: Chrome, Edge or Chromium', '  brew install --cask google-chrome'],
  ],
  [
    'Ubuntu without both',
    'linux',
    ['/usr/bin/apt-get'],
    false,
    [
      'Please install what is missing: Chrome, Edge or Chromium; ffmpeg',
      '  https://www.google.com/chrome/',
      '  sudo apt-get install ffmpeg',
    ],
  ],
])('on %s the terminal says what brings it', (_, platform, programs, starts, said) => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  computer(platform, { PATH: '/usr/bin', ProgramFiles: 'C:\\Programs' }, programs);
  expect(programsAreReady(false)).toBe(starts);
  expect(errors.mock.calls.flat()).toEqual(said);
});
