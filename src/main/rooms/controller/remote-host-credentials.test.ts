/*
 * Checks what `RemoteHostCredentials` saves, loads and accepts, with a real file in a temporary
 * folder of its own for each test. `loaded` reads that file with a second object, which stands for
 * the program after a restart, so a test can tell what is on the disk from what the first object
 * remembers.
 */
import {
  chmodSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { RemoteHostCredentials } from './remote-host-credentials.ts';

const PASSWORD = 'a dozen lanterns';

let file: string;
let credentials: RemoteHostCredentials;

beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'controller-credentials-'));
  file = join(folder, 'verifier.json');
  credentials = new RemoteHostCredentials(file);
  // Vitest runs the returned function after the test.
  return () => rmSync(folder, { recursive: true });
});

async function loaded(): Promise<RemoteHostCredentials> {
  const others = new RemoteHostCredentials(file);
  await others.load();
  return others;
}

test('the host signs in with what was saved, also after a restart, and with nothing else', async () => {
  // The blanks around the name are trimmed when it is saved. Those of a password count, as the
  // last check in the loop shows.
  await credentials.save(' ottoline ', PASSWORD);
  expect(readFileSync(file, 'utf8')).not.toContain(PASSWORD);
  for (const one of [credentials, await loaded()]) {
    expect(one.username).toBe('ottoline');
    expect(await one.authenticate('ottoline', PASSWORD)).toBe(true);
    expect(await one.authenticate('Ottoline', PASSWORD)).toBe(false);
    expect(await one.authenticate('ottoline', `${PASSWORD} `)).toBe(false);
  }
});

test('a verifier from elsewhere is understood', async () => {
  // Of "pass-word-pass", made with the salt's bytes.
  const hash = '9fcdf52cd9549df65b6fd1d7d35abd1ae70333e347586155b4124ff2d18221b3';
  // Written with mode 0600, because a file open to others would be ignored.
  writeFileSync(file, `{"version":1,"username":"mo","salt":"${'0f'.repeat(16)}","hash":"${hash}"}\n`, { mode: 0o600 });
  expect(await (await loaded()).authenticate('mo', 'pass-word-pass')).toBe(true);
});

// `elevenchars` is one character short of 12, and 129 times `ü` makes 258 bytes in UTF-8, over the
// limit of 256.
test.each([
  ['a short password', 'ottoline', 'elevenchars'],
  ['a password that is long in bytes', 'ottoline', 'ü'.repeat(129)],
  ['a name with a blank', 'otto line', PASSWORD],
  ['a name that begins with a dot', '.ottoline', PASSWORD],
  ['no name', '', PASSWORD],
  ['something else', null, 12],
])('%s is refused, and what was saved stays', async (_, username, password) => {
  await credentials.save('mo', PASSWORD);
  await expect(credentials.save(username, password)).rejects.toThrow('Use a username of up to 64 letters');
  expect(await (await loaded()).authenticate('mo', PASSWORD)).toBe(true);
});

test.skipIf(process.platform === 'win32')('a file that others could read, or a link, counts as none', async () => {
  await credentials.save('ottoline', PASSWORD);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  chmodSync(file, 0o644);
  expect((await loaded()).username).toBe('');
  // Private again, so that the link alone is the reason why nothing is loaded next.
  chmodSync(file, 0o600);
  renameSync(file, `${file}.real`);
  symlinkSync(`${file}.real`, file);
  expect((await loaded()).username).toBe('');
});
