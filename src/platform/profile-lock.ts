import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as pause } from 'node:timers/promises';
import { createOwnerOnly } from '../machine/create-owner-only.ts';
import { reasonOf } from '../shared/failure.ts';
import { Refusal } from '../shared/refusal.ts';
import type { Launch } from './application.ts';
import { handOver, openEntrance } from './profile-lock-entrance.ts';

const PATIENCE_MS = 10_000;
const LOCKED = 5;

export interface ProfileLock {
  release(): void;
}

/**
 * Gives the lock on the profile, or null when another process holds it and has taken this launch. `onLaunch` hears of
 * later launches and answers whether it takes them; one that isn't taken waits until this process has ended.
 */
export async function claimProfile(
  profileFolder: string,
  launch: Launch,
  onLaunch: (launch: Launch) => boolean,
): Promise<ProfileLock | null> {
  const addressFile = join(profileFolder, 'application.address');
  let lastSign = performance.now();
  for (;;) {
    const lock = lockFolder(profileFolder);
    if (lock) {
      try {
        const entrance = await openEntrance(addressFile, onLaunch);
        return {
          release() {
            entrance.close();
            lock.release();
          },
        };
      } catch (error) {
        lock.release();
        throw error;
      }
    }
    const answer = await handOver(addressFile, launch, PATIENCE_MS);
    if (answer === 'taken') return null;
    if (answer === 'ended') lastSign = performance.now();
    if (answer === 'silent' || performance.now() - lastSign > PATIENCE_MS) {
      throw new Refusal('The application is already open with this profile, but does not answer.');
    }
    // Two that try in the same instant can both be turned away: chance parts them.
    await pause(10 + Math.random() * 40);
  }
}

function lockFolder(profileFolder: string): ProfileLock | null {
  try {
    mkdirSync(profileFolder, { recursive: true, mode: 0o700 });
    return tryLock(join(profileFolder, 'application.lock'));
  } catch (cause) {
    throw new Refusal(`The profile folder ${profileFolder} can't be used: ${reasonOf(cause)}`, { cause });
  }
}

/**
 * The lock of a database transaction that never ends. The system itself holds it and drops it with the process, however
 * that dies, on every system: Node has no other lock with this quality.
 */
function tryLock(path: string): ProfileLock | null {
  createOwnerOnly(path);
  const database = new DatabaseSync(path);
  try {
    database.exec('BEGIN EXCLUSIVE');
    return { release: () => database.close() };
  } catch (error) {
    database.close();
    if (error instanceof Error && 'errcode' in error && error.errcode === LOCKED) return null;
    throw error;
  }
}
