/*
 * Runs the functions that replace, publish and read files against real files, in a folder made
 * anew for each test. What a real drive won't do on demand is faked: `open`, `link` and the two
 * renames are wrapped, and work as usual until a test gives them another behaviour. Besides the
 * content, the tests look at modes, error codes and the names left in the folder, where a
 * temporary file would show.
 */
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  linkSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { link, open, rename } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { removeLeftFolders } from './own-folder.ts';
import { publishFile } from './publish-file.ts';
import { readPrivateFile, readSmallFile, readSmallFileNow } from './read-file.ts';
import { removeUnfinishedFiles, replaceFile, replaceFileNow } from './replace-file.ts';

vi.mock(import('node:fs/promises'), async (original) => {
  const files = await original();
  return { ...files, link: vi.fn(files.link), open: vi.fn(files.open), rename: vi.fn(files.rename) };
});
vi.mock(import('node:fs'), async (original) => {
  const files = await original();
  return { ...files, renameSync: vi.fn(files.renameSync) };
});

let folder: string;
const inFolder = (name: string) => join(folder, name);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('a replaced file belongs to its owner alone, whoever could read the old one', async () => {
  for (const name of ['one', 'two']) writeFileSync(inFolder(name), 'old', { mode: 0o644 });
  await replaceFile(inFolder('one'), 'new');
  replaceFileNow(inFolder('two'), 'new');
  for (const name of ['one', 'two']) {
    expect(readFileSync(inFolder(name), 'utf8')).toBe('new');
    // The mask drops the bits for the kind of file, so that 0o600 is compared with the permissions
    // alone.
    expect(statSync(inFolder(name)).mode & 0o777).toBe(0o600);
  }
  expect(readdirSync(folder)).toEqual(['one', 'two']);
});

test.each([
  { save: replaceFile, move: vi.mocked<(from: string, to: string) => unknown>(rename) },
  { save: replaceFileNow, move: vi.mocked<(from: string, to: string) => unknown>(renameSync) },
])('on Windows $save.name waits for a virus scanner, but not for ever', async ({ save, move }) => {
  const isOpenElsewhere = () => {
    throw Object.assign(new Error('It is open elsewhere.'), { code: 'EPERM' });
  };
  const path = inFolder('file');
  const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  // The faked platform and the failing rename would otherwise reach the next case and the tests
  // after it.
  onTestFinished(() => {
    system.mockRestore();
    move.mockReset();
  });
  // Two failures are queued and the third move is the real one, so this save only succeeds if it
  // tries at least three times.
  move.mockImplementationOnce(isOpenElsewhere).mockImplementationOnce(isOpenElsewhere);
  await save(path, 'new');
  move.mockImplementation(isOpenElsewhere);
  // `replaceFileNow` throws at once; the async function turns that into a rejection, so that both
  // ways of saving are checked alike. The error has to name the file that was asked for.
  await expect(async () => save(path, 'newer')).rejects.toMatchObject({ code: 'EPERM', path });
  expect(readFileSync(path, 'utf8')).toBe('new');
  expect(readdirSync(folder)).toEqual(['file']);
});

test('what a killed writer left goes, and nothing else', () => {
  const left = 'settings.json.0f8fad5b-d9cb-469f-a165-70867728950e.tmp';
  // `notes.tmp` shares only the ending with the file that was left, and shows that the ending
  // alone isn't enough to be removed.
  for (const name of [left, 'settings.json', 'notes.tmp']) writeFileSync(inFolder(name), '');
  removeUnfinishedFiles(folder);
  // What can't be looked into, like this, stays as it is.
  for (const tidyUp of [removeUnfinishedFiles, removeLeftFolders]) tidyUp(inFolder('notes.tmp'));
  expect(readdirSync(folder)).toEqual(['notes.tmp', 'settings.json']);
});

test.each(['links', 'no links'])('a published file replaces nothing on a drive with %s', async (drive) => {
  if (drive === 'no links') {
    vi.mocked(link).mockRejectedValue(Object.assign(new Error('No links here.'), { code: 'EPERM' }));
  }
  writeFileSync(inFolder('finished'), 'new', { mode: 0o600 });
  writeFileSync(inFolder('taken'), 'old');
  await publishFile(inFolder('finished'), inFolder('free'));
  // Without links the first call has moved `finished` away, yet this one fails with "EEXIST" as
  // well: `claimName` finds the name taken before a rename is tried.
  await expect(publishFile(inFolder('finished'), inFolder('taken'))).rejects.toMatchObject({ code: 'EEXIST' });
  expect(readFileSync(inFolder('free'), 'utf8')).toBe('new');
  expect(statSync(inFolder('free')).mode & 0o777).toBe(0o600);
  expect(readFileSync(inFolder('taken'), 'utf8')).toBe('old');
});

test('only a regular file of the right size is read, and nothing is waited for', async () => {
  writeFileSync(inFolder('file'), 'text');
  symlinkSync(inFolder('file'), inFolder('link'));
  // Four bytes with a limit of 4 are still read, since only a larger size is refused; the last
  // line fails with 3. This way of reading follows links.
  expect(readSmallFileNow(inFolder('link'), 4).toString()).toBe('text');
  expect((await readSmallFile(inFolder('file'), 4)).toString()).toBe('text');
  execFileSync('mkfifo', [inFolder('pipe')]);
  // Nobody writes into the pipe, so its opening returns only because of `O_NONBLOCK`. The kind is
  // checked before the first byte is read, which matters for `/dev/zero`, whose content has no
  // end.
  for (const path of [inFolder('pipe'), folder, '/dev/zero']) {
    expect(() => readSmallFileNow(path, 4)).toThrow('This is no regular file.');
    await expect(readSmallFile(path, 4)).rejects.toThrow('This is no regular file.');
  }
  expect(() => readSmallFileNow(inFolder('file'), 3)).toThrow('The file is too large.');
});

test('a secret is read only from a file that nobody else can touch', async () => {
  const path = inFolder('secret');
  writeFileSync(path, 'text', { mode: 0o600 });
  expect((await readPrivateFile(path, 4)).toString()).toBe('text');
  symlinkSync(path, inFolder('link'));
  await expect(readPrivateFile(inFolder('link'), 4)).rejects.toThrow();
  const files = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises');
  // Another name for the file, made after its first `lstat` and before the opening, leaves content
  // and `mtimeNs` alone but changes `ctimeNs`. The identities then differ, and the bytes already
  // read are thrown away. The real `open` comes from `importActual`, as the imported one is the
  // mock itself.
  vi.mocked(open).mockImplementationOnce((...given) => {
    linkSync(path, inFolder('touched'));
    return files.open(...given);
  });
  await expect(readPrivateFile(path, 4)).rejects.toThrow('The file changed while it was read.');
  // Reading by the group is enough for a refusal: 0o640 & 0o077 gives 0o040, not 0.
  chmodSync(path, 0o640);
  await expect(readPrivateFile(path, 4)).rejects.toThrow('nobody else may have access');
});
