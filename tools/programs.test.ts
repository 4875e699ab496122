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

test('on Windows whoever has just installed ffmpeg reads that he needs a new terminal', () => {
  const said = vi.spyOn(console, 'error').mockImplementation(() => {});
  computer('win32', { PATH: '', ProgramFiles: 'C:\\Programs' }, [
    'C:\\Programs\\Google\\Chrome\\Application\\chrome.exe',
  ]);
  expect(programsAreReady(false)).toBe(false);
  expect(said.mock.calls.flat()).toEqual([
    'Please install what is missing: ffmpeg',
    'What was installed just now is found only from a new terminal.',
  ]);
});
