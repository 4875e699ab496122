import { dirname } from 'node:path';
import { isOwnFolder } from '../../../machine/private-file.ts';
import { readPrivateFile, readUnchangedFile, UnfitFile } from '../../../machine/read-file.ts';
import { replaceFile } from '../../../machine/replace-file.ts';
import { errorCode } from '../../../shared/failure.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';

/** In the profile. */
export const CONNECTION_FILE = 'remote-queue-connection.json';

const LARGEST_FILE = 8192;
const OWNER_TOKEN = /^[A-Za-z0-9._~-]{32,256}$/;

/** How this computer proves itself to the relay. */
export interface RelayConnection {
  /** The relay's origin. */
  readonly baseUrl: string;
  readonly ownerToken: string;
}

const NOT_PRIVATE =
  'The connection file must belong to your user account and be private. Use Choose Connection File to install it again.';
const INVALID =
  'The connection file could not be read or is invalid. Ask the room administrator for a valid file for this computer.';
const MISSING =
  process.platform === 'win32'
    ? 'This computer needs a private internet-session connection file. Ask the room administrator to provision this device.'
    : 'This computer needs its own internet-session connection file. Ask the room administrator for one, then choose it here.';

export class ConnectionFileError extends Refusal {
  /** There is no such file: access may come in another way. */
  readonly missing: boolean;

  constructor(sentence: string, missing = false) {
    super(sentence);
    this.missing = missing;
  }
}

/** The installed file, which only this user may be able to read. */
export async function readConnection(path: string, relayOrigin: string): Promise<RelayConnection> {
  try {
    return parseConnection(await readPrivateFile(path, LARGEST_FILE), relayOrigin);
  } catch (error) {
    if (errorCode(error) === 'ENOENT') throw new ConnectionFileError(MISSING, true);
    const isShared = error instanceof UnfitFile && error.reason === 'shared';
    throw new ConnectionFileError(isShared ? NOT_PRIVATE : INVALID);
  }
}

/** A file that the host has chosen: others may be able to read it, its installed copy is private. */
export async function readChosenConnection(path: string, relayOrigin: string): Promise<RelayConnection> {
  try {
    return parseConnection(await readUnchangedFile(path, LARGEST_FILE), relayOrigin);
  } catch {
    throw new ConnectionFileError(INVALID);
  }
}

export async function installConnection(connection: RelayConnection, path: string): Promise<void> {
  if (!(await isOwnFolder(dirname(path)))) throw new Refusal('Others can change the folder of the connection file.');
  await replaceFile(path, JSON.stringify(connection));
}

function parseConnection(bytes: Uint8Array, relayOrigin: string): RelayConnection {
  const given: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  const isOurs = isRecord(given) && hasExactKeys(given, ['baseUrl', 'ownerToken']) && given.baseUrl === relayOrigin;
  if (!isOurs || typeof given.ownerToken !== 'string' || !OWNER_TOKEN.test(given.ownerToken))
    throw new Refusal(INVALID);
  return { baseUrl: relayOrigin, ownerToken: given.ownerToken };
}

/** What presence enrols with: the token of the connection file, or without one the secret of this installation. */
export async function localPresenceIdentity(
  path: string,
  relayOrigin: string,
  deviceProof: () => Promise<string>,
): Promise<{ readonly ownerToken: string } | { readonly deviceProof: string }> {
  try {
    const { ownerToken } = await readConnection(path, relayOrigin);
    return { ownerToken };
  } catch (error) {
    if (error instanceof ConnectionFileError && error.missing) return { deviceProof: await deviceProof() };
    throw error;
  }
}
