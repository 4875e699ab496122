/*
 * These tests run `Vault` against a real file in a temporary folder and a store of secrets held in
 * memory. `open` builds a new vault with a new `VaultKey` at each call, so no remembered key
 * passes from one step to the next, and each call acts like a fresh launch. Only the file and the
 * `secrets` variable link the steps.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { secretsInMemory } from './secrets.fixture.ts';
import { CREDENTIALS, SESSION, Vault } from './vault.ts';
import { VaultKey } from './vault-key.ts';

/**
 * The scope has to be 64 hex digits, or `load` would refuse the record; the accents show that the
 * text survives its way through UTF-8.
 */
const MINE = { username: 'ana@example.com', password: 'Žluťoučký:kůň', accountScope: 'a'.repeat(64) };

let folder: string;
let file: string;
let secrets: ReturnType<typeof secretsInMemory>;
const open = () => new Vault(file, new VaultKey(secrets), CREDENTIALS);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'vault-'));
  file = join(folder, 'partytyme-credentials.bin');
  secrets = secretsInMemory();
});
afterEach(() => rmSync(folder, { recursive: true }));

test('a sign-in is there again after a restart, and can’t be read from the disk', async () => {
  const vault = open();
  expect(await vault.load()).toBeNull();
  expect(await vault.save(MINE)).toBe(true);
  // Latin-1 turns each byte into one character, so that a pattern can be matched against binary
  // data.
  expect(readFileSync(file, 'latin1')).toMatch(/^QMRKF01\0/);
  expect(readFileSync(file).includes('ana@example.com')).toBe(false);
  expect(await open().load()).toEqual(MINE);

  // A scope that differs from the saved one leaves the file alone; the matching one removes it.
  await open().clear('b'.repeat(64));
  expect(existsSync(file)).toBe(true);
  await open().clear(MINE.accountScope);
  expect(readdirSync(folder)).toEqual([]);
});

test('vaults that are filled at the same time share one key', async () => {
  const key = new VaultKey(secrets);
  const session = { sessionKey: 'abc', accountScope: MINE.accountScope };
  const other = join(folder, 'partytyme-session.bin');
  // Both saves ask before any key exists. `VaultKey` takes them in turn, so the second finds what
  // the first has drawn.
  await Promise.all([new Vault(file, key, CREDENTIALS).save(MINE), new Vault(other, key, SESSION).save(session)]);
  expect(await open().load()).toEqual(MINE);
  expect(await new Vault(other, new VaultKey(secrets), SESSION).load()).toEqual(session);
});

test('a locked store isn’t an empty one: nothing is written, and the saved sign-in waits', async () => {
  await open().save(MINE);
  const before = readFileSync(file);
  // The vaults opened from here on have to ask the store again; the one used above already knew
  // its key.
  secrets.isLocked = true;
  await expect(open().load()).rejects.toMatchObject({ reason: 'unavailable' });
  expect(await open().save({ ...MINE, password: 'another' })).toBe(false);
  expect(readFileSync(file)).toEqual(before);
  secrets.isLocked = false;
  expect(await open().load()).toEqual(MINE);
});

test.each<[string, () => void]>([
  ['somebody else’s file', () => writeFileSync(file, 'a letter to grandmother')],
  ['a link', () => symlinkSync('/dev/null', file)],
])('%s in its place stays', async (_, put) => {
  put();
  // `clear(null)` decrypts nothing, so here the check of the mark alone has to stop it.
  for (const use of [() => open().load(), () => open().save(MINE), () => open().clear(null)]) {
    await expect(use()).rejects.toMatchObject({ reason: 'unreadable' });
  }
  expect(readdirSync(folder)).toHaveLength(1);
});

test('a vault whose key is gone can be cleared and filled anew', async () => {
  await open().save(MINE);
  // `open` reads this variable when it is called, so the next vault meets a store without a key.
  secrets = secretsInMemory();
  await expect(open().load()).rejects.toMatchObject({ reason: 'unreadable' });
  // Saving checks the old file's mark but doesn't decrypt it, which is why a lost key is no
  // obstacle.
  await open().save(MINE);
  expect(await open().load()).toEqual(MINE);
});
