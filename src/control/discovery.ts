import { createHash } from 'node:crypto';
import { lstat, realpath } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { readPrivateFile, UnfitFile } from '../machine/read-file.ts';
import { isSecret } from '../remote/credentials.ts';
import { hasControlCharacters } from '../shared/control-characters.ts';
import { errorCode } from '../shared/failure.ts';
import { hasExactKeys, isRecord } from '../shared/record.ts';
import { checkWindowsAccess, notOwnerOnly } from './owner-only.ts';
import { ControlError, type ControlInstance } from './protocol.ts';

/** In the profile folder while the interface runs: where it is, and the token that opens it. */
export const CONTROL_DISCOVERY_NAME = 'control-api.json';

const MOST_BYTES = 8192;

export interface ControlDiscoveryRecord extends ControlInstance {
  readonly format: 1;
  readonly host: '127.0.0.1';
  readonly port: number;
  readonly token: string;
  /** Without links on the way. */
  readonly profileDirectory: string;
}

/** `profileDirectory`: without links on the way. */
export function profileIdentity(profileDirectory: string): string {
  return createHash('sha256').update(profileDirectory).digest('hex');
}

/** Also when it belongs to another user. */
export function processIsRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return errorCode(error) === 'EPERM';
  }
}

/** What the host of this profile has published. Whether it still runs, the caller asks. */
export async function readControlDiscovery(profileFolder: string): Promise<ControlDiscoveryRecord> {
  const { record, profileDirectory } = await readPublishedRecord(profileFolder);
  if (record.profileDirectory !== profileDirectory) throw invalid();
  return record;
}

/** A folder that was moved or copied has the record of another one in it. `profileDirectory`: where it lies now. */
export async function readPublishedRecord(
  profileFolder: string,
): Promise<{ readonly record: ControlDiscoveryRecord; readonly profileDirectory: string }> {
  const found = await readProfileFile(profileFolder, CONTROL_DISCOVERY_NAME);
  if (!found) {
    throw new ControlError('not-running', 'No enabled local control API was discovered for this profile.');
  }
  const record = parseRecord(found.content);
  if (!record) throw invalid();
  return { record, profileDirectory: found.profileDirectory };
}

function invalid(): ControlError {
  return new ControlError(
    'unsafe-discovery',
    'The control discovery file is invalid, changed, or belongs to another profile.',
  );
}

export interface ProfileFile {
  /** Without links on the way. */
  readonly profileDirectory: string;
  /** Undefined: no JSON. */
  readonly content: unknown;
}

/**
 * A small JSON file that only this user can have written and nobody else can read. Null: it isn't there. On Windows each
 * reading takes seconds.
 */
export async function readProfileFile(profileFolder: string, name: string): Promise<ProfileFile | null> {
  try {
    const profileDirectory = await realpath(profileFolder);
    const folder = await lstat(profileDirectory, { bigint: true });
    const path = join(profileDirectory, name);
    await checkWindowsAccess(path);
    const bytes = await readPrivateFile(path, MOST_BYTES);
    await checkWindowsAccess(path);
    const folderNow = await lstat(profileDirectory, { bigint: true });
    if (bytes.length === 0 || folderNow.ino !== folder.ino || folderNow.dev !== folder.dev) throw changed(null);
    return { profileDirectory, content: parseJson(bytes) };
  } catch (error) {
    if (error instanceof ControlError) throw error;
    if (errorCode(error) === 'ENOENT') return null;
    throw error instanceof UnfitFile && error.reason === 'shared' ? notOwnerOnly(error) : changed(error);
  }
}

function changed(cause: unknown): ControlError {
  return new ControlError(
    'unsafe-discovery',
    'Control discovery changed or no longer belongs to its canonical profile.',
    { cause },
  );
}

function parseJson(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  } catch {
    return undefined;
  }
}

function parseRecord(value: unknown): ControlDiscoveryRecord | null {
  const keys = ['format', 'host', 'port', 'pid', 'instanceId', 'token', 'profileDirectory', 'profileId'];
  if (!isRecord(value) || !hasExactKeys(value, keys)) return null;
  const { format, host, port, pid, instanceId, token, profileDirectory, profileId } = value;
  const isGood =
    format === 1 &&
    host === '127.0.0.1' &&
    isNumberTo(port, 65535) &&
    isNumberTo(pid, Number.MAX_SAFE_INTEGER) &&
    typeof instanceId === 'string' &&
    /^[\da-f]{32}$/.test(instanceId) &&
    isSecret(token) &&
    isFolder(profileDirectory) &&
    profileId === profileIdentity(profileDirectory);
  return isGood ? { format, host, port, pid, instanceId, token, profileDirectory, profileId } : null;
}

function isNumberTo(value: unknown, most: number): value is number {
  return Number.isInteger(value) && Number(value) >= 1 && Number(value) <= most;
}

function isFolder(value: unknown): value is string {
  return typeof value === 'string' && value.length <= 4096 && isAbsolute(value) && !hasControlCharacters(value);
}
