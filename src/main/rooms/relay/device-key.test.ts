import {
  chmodSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { secretsInMemory } from '../../providers/secrets.fixture.ts';
import { findOrKeepDeviceKey, loadOrCreateRoomDeviceKey, ROOM_DEVICE_KEY_FILE } from './device-key.ts';

const KEY = 'k'.repeat(43);
let folder: string;
let file: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'device-key-'));
  file = join(folder, ROOM_DEVICE_KEY_FILE);
});
afterEach(() => rmSync(folder, { recursive: true }));

test('whoever asks first and at once gets the same secret, which nobody else can read', async () => {
  const keys = await Promise.all(Array.from({ length: 20 }, () => loadOrCreateRoomDeviceKey(file)));
  expect(new Set([...keys, await loadOrCreateRoomDeviceKey(file)])).toEqual(new Set([readFileSync(file, 'latin1')]));
  expect(keys[0]).toMatch(/^[\w-]{43}$/);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readdirSync(folder)).toEqual([ROOM_DEVICE_KEY_FILE]);
});

test('where files protect nothing, the system keeps the secret of each profile', async () => {
  const secrets = secretsInMemory();
  const ask = (name: string) => findOrKeepDeviceKey(secrets, join(folder, name));
  const [key, again, other] = await Promise.all([ask('one'), ask('one'), ask('other')]);
  expect(key).toMatch(/^[\w-]{43}$/);
  expect([again, await ask('one')]).toEqual([key, key]);
  expect(other).not.toBe(key);
  secrets.isLocked = true;
  await expect(ask('one')).rejects.toThrow('Secure device storage is unavailable.');
});

test.each<[string, () => void, string]>([
  ['a line break', () => writeFileSync(file, `${KEY}\n`, { mode: 0o600 }), 'Invalid room device key.'],
  ['nothing in it', () => writeFileSync(file, '', { mode: 0o600 }), 'Invalid room device storage.'],
  ['too much in it', () => writeFileSync(file, KEY.repeat(100), { mode: 0o600 }), 'Invalid room device storage.'],
  ['a link in its place', () => symlinkSync('/dev/null', file), 'Invalid room device storage.'],
  ['other readers', () => writeFileSync(file, KEY, { mode: 0o644 }), 'Room device storage is not private.'],
  ['a shared folder', () => chmodSync(folder, 0o770), 'Room device storage is not private.'],
])('a key with %s is refused, and stays', async (_, spoil, sentence) => {
  spoil();
  const before = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'latin1'));
  await expect(loadOrCreateRoomDeviceKey(file)).rejects.toThrow(sentence);
  expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), 'latin1'))).toEqual(before);
});
