import { randomBytes } from 'node:crypto';
import { realpath, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { lstatOrNull } from '../../../machine/file-identity.ts';
import { isOwnFolder } from '../../../machine/private-file.ts';
import { publishFile } from '../../../machine/publish-file.ts';
import { readPrivateFile, UnfitFile, type UnfitReason } from '../../../machine/read-file.ts';
import { digestOf, newSecret } from '../../../machine/secrets.ts';
import { NoSecretStore, type SecretStore, systemSecrets } from '../../../platform/secret-store.ts';
import { isSecret } from '../../../remote/credentials.ts';
import { errorCode } from '../../../shared/failure.ts';
import { inTurn } from '../../../shared/in-turn.ts';
import { APPLICATION_NAME } from '../../../shared/product-names.ts';
import { Refusal } from '../../../shared/refusal.ts';

/** In the profile. */
export const ROOM_DEVICE_KEY_FILE = 'remote-room-device.key';

const LARGEST_FILE = 4096;
const MOST_ATTEMPTS = 5;

const NOT_PRIVATE = 'Room device storage is not private.';
const UNFIT: Readonly<Record<UnfitReason, string>> = {
  kind: 'Invalid room device storage.',
  size: 'Invalid room device storage.',
  shared: NOT_PRIVATE,
  changed: 'Room device storage changed.',
};

/**
 * The secret by which the relay knows this installation; drawn at its first use. A bad file stays as it is: another secret
 * would be another computer to the relay.
 */
export async function loadOrCreateRoomDeviceKey(path: string): Promise<string> {
  if (!isAbsolute(path)) throw new Refusal('Invalid room device storage.');
  const folder = await realpath(dirname(path));
  if (!(await isOwnFolder(folder))) throw new Refusal(NOT_PRIVATE);
  const file = join(folder, basename(path));
  // There the file's permissions protect nothing.
  if (process.platform === 'win32') return findOrKeepDeviceKey(systemSecrets(APPLICATION_NAME), file);
  for (let attempt = 1; ; attempt += 1) {
    try {
      const key = (await lstatOrNull(file)) ? await loadKey(file) : await createKey(file);
      if (key !== null) return key;
    } catch (error) {
      if (!(error instanceof UnfitFile)) throw error;
      // Whoever has just made the file touches it once more when its temporary name goes.
      if (error.reason !== 'changed' || attempt === MOST_ATTEMPTS) throw new Refusal(UNFIT[error.reason]);
    }
  }
}

const keptInTurn = inTurn();

/** The same in the system's own store for secrets. `file` tells the profiles of this user apart. */
export function findOrKeepDeviceKey(secrets: SecretStore, file: string): Promise<string> {
  const name = `Room device ${digestOf(file).slice(0, 16)}`;
  return keptInTurn(async () => {
    try {
      const known = await secrets.read(name);
      const key = known ? Buffer.from(known).toString('latin1') : newSecret();
      if (!isSecret(key)) throw new Refusal('Invalid room device key.');
      if (!known) await secrets.write(name, Buffer.from(key, 'latin1'));
      return key;
    } catch (error) {
      if (!(error instanceof NoSecretStore)) throw error;
      throw new Refusal('Secure device storage is unavailable.', { cause: error });
    }
  });
}

async function loadKey(file: string): Promise<string> {
  const key = (await readPrivateFile(file, LARGEST_FILE)).toString('latin1');
  if (key === '') throw new UnfitFile('size');
  if (!isSecret(key)) throw new Refusal('Invalid room device key.');
  return key;
}

/** Null: somebody else was quicker. */
async function createKey(file: string): Promise<string | null> {
  const key = newSecret();
  const temporary = join(dirname(file), `.room-device-${randomBytes(12).toString('hex')}`);
  try {
    await writeFile(temporary, key, { flag: 'wx', mode: 0o600, flush: true });
    await publishFile(temporary, file);
    return key;
  } catch (error) {
    if (errorCode(error) === 'EEXIST') return null;
    throw error;
  } finally {
    await rm(temporary, { force: true });
  }
}
