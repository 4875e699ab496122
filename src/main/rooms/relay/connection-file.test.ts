import { chmodSync, mkdtempSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  CONNECTION_FILE,
  installConnection,
  localPresenceIdentity,
  readChosenConnection,
  readConnection,
} from './connection-file.ts';

const ORIGIN = 'https://relay.test';
const CONNECTION = { baseUrl: ORIGIN, ownerToken: 'T.o_k~e-n'.repeat(4) };
const INVALID =
  'The connection file could not be read or is invalid. Ask the room administrator for a valid file for this computer.';
let folder: string;
let file: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'connection-'));
  file = join(folder, CONNECTION_FILE);
});
afterEach(() => rmSync(folder, { recursive: true }));

test.each<[string, unknown]>([
  ['a third key', { ...CONNECTION, more: 1 }],
  ['another relay', { ...CONNECTION, baseUrl: `${ORIGIN}/` }],
  ['a short token', { ...CONNECTION, ownerToken: 'x'.repeat(31) }],
  ['a token that would end its header', { ...CONNECTION, ownerToken: `${'x'.repeat(40)}\n` }],
  ['a list', [CONNECTION]],
])('a connection file with %s is refused', async (_, content) => {
  writeFileSync(file, JSON.stringify(content), { mode: 0o600 });
  await expect(readConnection(file, ORIGIN)).rejects.toThrow(INVALID);
});

test('an installed file is for its owner alone, a chosen one may be open to others', async () => {
  writeFileSync(file, `\uFEFF${JSON.stringify(CONNECTION, null, 2)}`, { mode: 0o644 });
  await expect(readConnection(file, ORIGIN)).rejects.toThrow('must belong to your user account and be private');
  await installConnection(await readChosenConnection(file, ORIGIN), file);
  expect(readFileSync(file, 'utf8')).toBe(JSON.stringify(CONNECTION));
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(await readConnection(file, ORIGIN)).toEqual(CONNECTION);
  symlinkSync(file, join(folder, 'link'));
  await expect(readConnection(join(folder, 'link'), ORIGIN)).rejects.toThrow(INVALID);
  chmodSync(folder, 0o770);
  await expect(installConnection(CONNECTION, file)).rejects.toThrow();
});

test('presence proves itself with the device key only where there is no connection file', async () => {
  const deviceProof = async () => 'proof';
  expect(await localPresenceIdentity(file, ORIGIN, deviceProof)).toEqual({ deviceProof: 'proof' });
  writeFileSync(file, 'rubbish', { mode: 0o600 });
  await expect(localPresenceIdentity(file, ORIGIN, deviceProof)).rejects.toThrow(INVALID);
  writeFileSync(file, JSON.stringify(CONNECTION));
  expect(await localPresenceIdentity(file, ORIGIN, deviceProof)).toEqual({ ownerToken: CONNECTION.ownerToken });
});
