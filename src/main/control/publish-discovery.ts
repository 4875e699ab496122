import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { CONTROL_DISCOVERY_NAME, type ControlDiscoveryRecord, readPublishedRecord } from '../../control/discovery.ts';
import { makeOwnerOnly } from '../../control/owner-only.ts';
import { ControlError, type ControlErrorCode } from '../../control/protocol.ts';
import { CleanupNeeded, createNewFile } from '../../machine/create-new-file.ts';
import { errorCode } from '../../shared/failure.ts';

/** Its folder goes with the next start when this process is killed. */
const UNFINISHED = { folder: '.qmr-control-', name: CONTROL_DISCOVERY_NAME, companions: [] };

/**
 * Tells the clients of this user where the interface is. Only the one host of a profile comes here, so what another run has
 * left no longer counts, whoever has its process id now and wherever the folder was then. A file that isn't surely ours
 * stays, and nothing is published.
 */
export async function publishDiscovery(record: ControlDiscoveryRecord): Promise<void> {
  const { profileDirectory } = record;
  const place = join(profileDirectory, CONTROL_DISCOVERY_NAME);
  if (await readUnless(['not-running'], profileDirectory)) await rm(place);
  try {
    await createNewFile(place, UNFINISHED, async (path) => {
      await writeFile(path, '', { flag: 'wx', mode: 0o600 });
      await makeOwnerOnly(path);
      await writeFile(path, `${JSON.stringify(record)}\n`);
    });
  } catch (cause) {
    if (cause instanceof CleanupNeeded && cause.published) return;
    if (errorCode(cause) !== 'EEXIST') throw cause;
    const message = 'Another process published control discovery for this profile.';
    throw new ControlError('already-running', message, { cause });
  }
}

/** What somebody else has put in its place since, or has changed, stays. */
export async function withdrawDiscovery({ profileDirectory, token }: ControlDiscoveryRecord): Promise<void> {
  const published = await readUnless(['not-running', 'unsafe-discovery'], profileDirectory);
  if (published?.token === token) await rm(join(profileDirectory, CONTROL_DISCOVERY_NAME), { force: true });
}

/** Null: it was refused for one of these reasons. */
async function readUnless(
  reasons: readonly ControlErrorCode[],
  profileDirectory: string,
): Promise<ControlDiscoveryRecord | null> {
  try {
    return (await readPublishedRecord(profileDirectory)).record;
  } catch (error) {
    if (error instanceof ControlError && reasons.includes(error.code)) return null;
    throw error;
  }
}
