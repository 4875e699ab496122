/*
 * Keeps the host's choice about show reporting in a small private JSON file. Reading and writing
 * both check the folder first; reading turns whatever goes wrong into "no", while writing lets its
 * errors reach the caller, who must tell the host.
 */
import { mkdir, open } from 'node:fs/promises';
import { dirname } from 'node:path';
import { isOwnFolder } from '../../../machine/private-file.ts';
import { readPrivateFile } from '../../../machine/read-file.ts';
import { replaceFile } from '../../../machine/replace-file.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';

const LARGEST_FILE = 256;

/** Whether the host agreed on this device. Only a file that nobody else can have written says yes. */
export async function readPresenceConsent(path: string): Promise<boolean> {
  try {
    await checkFolder(path);
    // `fatal` makes broken UTF-8 throw instead of being replaced, so it ends as no consent.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(await readPrivateFile(path, LARGEST_FILE));
    const given: unknown = JSON.parse(text);
    const isOurs = isRecord(given) && hasExactKeys(given, ['version', 'enabled']) && given.version === 1;
    return isOurs && given.enabled === true;
  } catch {
    return false;
  }
}

export async function writePresenceConsent(path: string, enabled: boolean): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  // `mkdir` leaves the permissions of a folder that already exists, so its mode alone proves
  // nothing.
  await checkFolder(path);
  await replaceFile(path, `${JSON.stringify({ version: 1, enabled })}\n`);
  // A consent that was withdrawn doesn't come back with the power.
  if (process.platform !== 'win32') await flushFolder(dirname(path)).catch(() => {});
}

async function checkFolder(path: string): Promise<void> {
  if (!(await isOwnFolder(dirname(path)))) throw new Refusal('Others can change the folder of this file.');
}

async function flushFolder(path: string): Promise<void> {
  // Opened for reading only, since a folder can't be opened for writing; `sync` works on that
  // handle too.
  await using folder = await open(path, 'r');
  await folder.sync();
}
