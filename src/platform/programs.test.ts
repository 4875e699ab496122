/*
 * Checks how files, folders and addresses are opened, revealed and trashed, with real desktop
 * tools on Linux and with a faked program start for Windows and macOS. On Linux a small shell
 * script is the default application: it notes its arguments in the `record` file, and `given`
 * waits for that file, reads it and removes it. So an opening that succeeds has to be followed by
 * `given` before the next one, or the next check would read old words. The faked part judges by
 * what `startProgram` was asked to start.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { startProgram } from '../machine/start-program.ts';
import { createSystemPrograms } from './programs.ts';

// The mock wraps the real function, so programs really start until `behaveLike` puts a fake in its
// place.
vi.mock(import('../machine/start-program.ts'), async (original) => {
  const starting = await original();
  return { ...starting, startProgram: vi.fn(starting.startProgram) };
});

/**
 * One object is enough for the faked systems too, because its methods read `process.platform` at
 * the time of the call.
 */
const programs = createSystemPrograms();
const folder = mkdtempSync(join(tmpdir(), 'programs-'));
const record = join(folder, 'opened');
const recorder = join(folder, 'recorder');

afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** A desktop whose only program notes what it was given. */
beforeAll(() => {
  // The count comes first, then one word per line: a single word `a b` gives `1` and `a b`, while
  // the same word split in two would give `2`. The file gets its final name only once it is
  // complete, so whoever polls for it never reads half of it.
  writeFileSync(recorder, `#!/bin/sh\nprintf '%s\\n' "$#" "$@" > '${record}.new'\nmv '${record}.new' '${record}'\n`);
  chmodSync(recorder, 0o755);
  const applications = join(folder, 'data', 'applications');
  mkdirSync(applications, { recursive: true });
  writeFileSync(
    join(applications, 'recorder.desktop'),
    `[Desktop Entry]\nType=Application\nName=Recorder\nExec=${recorder} %u\n`,
  );
  const kinds = ['text/plain', 'inode/directory', 'x-scheme-handler/https', 'x-scheme-handler/http'];
  writeFileSync(
    join(applications, 'mimeapps.list'),
    `[Default Applications]\n${kinds.map((kind) => `${kind}=recorder.desktop\n`).join('')}`,
  );
  const environment = {
    // The trash of its drive is in the data folder.
    HOME: folder,
    XDG_DATA_HOME: join(folder, 'data'),
    XDG_CONFIG_HOME: join(folder, 'config'),
    XDG_CURRENT_DESKTOP: '',
    DESKTOP_SESSION: '',
    DISPLAY: ':none',
    DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere',
    BROWSER: '/bin/false',
  };
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
});

async function given(): Promise<readonly string[]> {
  await expect.poll(() => existsSync(record)).toBe(true);
  const [count, ...words] = readFileSync(record, 'utf8').trimEnd().split('\n');
  rmSync(record);
  // A line break inside a word would make more lines than the count says.
  expect(words).toHaveLength(Number(count));
  return words;
}

describe.runIf(process.platform === 'linux')('with the tools of the desktop', () => {
  test('the names of files and addresses stay one plain word', async () => {
    const file = join(folder, '-n $(touch pwned); `id`, "a" & b.txt');
    writeFileSync(file, 'words');
    await programs.openFile(file);
    expect(await given()).toEqual([file]);
    await programs.openFolder(folder);
    expect(await given()).toEqual([folder]);
    await programs.openAddress("https://example.com/a b?c=$(id)&d='e';f");
    // The address arrives as the URL parser writes it: the space becomes %20 and the quotes in the
    // query %27, while `$(id)`, `&` and `;` stay as they were.
    expect(await given()).toEqual(['https://example.com/a%20b?c=$(id)&d=%27e%27;f']);
    await programs.openAddress('http://192.168.0.20:8080/karaoke');
    expect(await given()).toEqual(['http://192.168.0.20:8080/karaoke']);
    await programs.revealFile(file);
    // No session bus answers at the stubbed address, so selecting the file fails and its folder is
    // opened instead.
    expect(await given()).toEqual([folder]);
  });

  test('what nobody opens is reported', async () => {
    const file = join(folder, 'unknown');
    // Zero bytes aren't plain text, so the recorder isn't registered for this file.
    writeFileSync(file, Buffer.alloc(8));
    await expect(programs.openFile(file)).rejects.toThrow(`The system could not open ${file}.`);
  });
});

test.skipIf(process.platform !== 'linux' || !existsSync('/usr/bin/gio'))(
  'what goes to the trash can come back',
  async () => {
    const file = join(folder, '-f [1] $(touch pwned) 100%.mp4');
    writeFileSync(file, 'song');
    await programs.moveToTrash(file);
    expect(existsSync(file)).toBe(false);
    expect(readFileSync(join(folder, 'data/Trash/files', basename(file)), 'utf8')).toBe('song');
    // The file is gone by now, so the check for its presence refuses it before the trash tool
    // starts. The next path does exist and passes that check, so there the tool itself has to
    // fail.
    await expect(programs.moveToTrash(file)).rejects.toThrow('could not be found');
    await expect(programs.moveToTrash('/proc/version')).rejects.toThrow('could not be moved to the trash');
  },
);

test('what is not there or may not be opened is refused', async () => {
  const missing = join(folder, 'missing.txt');
  await expect(programs.openFile(missing)).rejects.toThrow(`${missing} could not be found.`);
  await expect(programs.revealFile(missing)).rejects.toThrow(`${missing} could not be found.`);
  // Starting a program has no such check before it: here the failed start itself is what gets
  // reported.
  await expect(programs.startDetached(missing, [])).rejects.toThrow(`${missing} could not be started.`);
  // The first two parse as URLs but have another protocol; the last is no URL at all, and the
  // parser gives null for it.
  for (const address of ['ftp://example.com', 'file:///etc/passwd', '--version']) {
    await expect(programs.openAddress(address)).rejects.toThrow('Only web addresses can be opened.');
  }
});

test.skipIf(process.platform === 'win32')('a detached program gets its words as they are', async () => {
  await programs.startDetached(recorder, ['/S', '--force run', '$HOME']);
  expect(await given()).toEqual(['/S', '--force run', '$HOME']);
});

describe('on other systems, as far as their ways are known', () => {
  // The spy passes the real platform through until `behaveLike` sets a value. That value then
  // stays from test to test, since `afterEach` resets only `startProgram`.
  const system = vi.spyOn(process, 'platform', 'get');
  afterEach(() => void vi.mocked(startProgram).mockReset());
  afterAll(() => system.mockRestore());

  /** `run` gives the exit status; null: it was ended. */
  const behaveLike = (name: NodeJS.Platform, run: (start: Parameters<typeof startProgram>[0]) => number | null) => {
    system.mockReturnValue(name);
    vi.mocked(startProgram).mockImplementation(async (start) => {
      const ended = Promise.resolve(run(start));
      return { processId: 1, ended, silent: Promise.resolve(), forget() {} };
    });
  };

  test('Windows opens things and moves them to the trash, and nothing counts as done that was cut short', async () => {
    const reached: unknown[] = [];
    behaveLike('win32', ({ environment, outlivesUs }) => {
      // PowerShell without a console ends at once, and well.
      if (!outlivesUs) reached.push(environment?.OPEN_TARGET);
      // The status is 0 either way, so a PowerShell started without a console shows only as a gap
      // in `reached`.
      return 0;
    });
    await programs.openFile(recorder);
    await programs.openFolder(folder);
    await programs.openAddress('https://example.com/');
    await programs.moveToTrash(recorder);
    expect(reached).toEqual([recorder, folder, 'https://example.com/', recorder]);
    // Null differs from 0, so a trashing that was cut short is refused like one that failed.
    behaveLike('win32', () => null);
    await expect(programs.moveToTrash(recorder)).rejects.toThrow('could not be moved to the trash');
  });

  test('a link on macOS goes to the browser that the user has chosen, and not to the windows of ours', async () => {
    vi.stubEnv('MELVANE_BROWSER', recorder);
    // The last program started shows which way the address took: first the script that asks for
    // the user's browser, then that browser, and `/usr/bin/open` only when one of them fails. With
    // '' neither fails, so the browser comes last.
    const lastStarted = async (failing: string) => {
      behaveLike('darwin', ({ program }) => (program === failing ? 1 : 0));
      await programs.openAddress('https://example.com/');
      return vi.mocked(startProgram).mock.lastCall?.[0];
    };
    const byItself = { program: recorder, arguments: ['https://example.com/'], outlivesUs: true };
    expect(await lastStarted('')).toMatchObject(byItself);
    // The first finds out which one he has chosen.
    for (const failing of ['/usr/bin/osascript', recorder]) {
      expect(await lastStarted(failing)).toMatchObject({ program: '/usr/bin/open' });
    }
  });
});
