import { Refusal } from '../../../../../src/shared/refusal.ts';
import { applySingerProfileChange, type SingerProfileChange } from './change-profile.ts';
import { isProfileName, normalizeSingerProfile, type SingerProfile } from './singer-profile.ts';

const DATABASE = 'qmr-mobile-singer';
const STORE = 'profile';

function openSingerProfileDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Refusal('Singer storage is unavailable.'));
    try {
      const opening = indexedDB.open(DATABASE, 1);
      opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
      opening.onsuccess = () => resolve(opening.result);
      opening.onerror = fail;
    } catch {
      // Some browsers have none in a private window.
      fail();
    }
  });
}

/**
 * Reads the profile of a singer name and, with a change, writes it back in the same transaction. That one ends by itself
 * as soon as nothing is asked of it: so all the work is done where the record arrives.
 */
export async function updateSingerProfile(
  change: SingerProfileChange | null,
  singerName: string,
): Promise<SingerProfile> {
  const database = await openSingerProfileDatabase();
  const key = isProfileName(singerName) ? `guest:${singerName.trim()}` : 'active';
  try {
    return await new Promise((resolve, reject) => {
      const transaction = database.transaction(STORE, change ? 'readwrite' : 'readonly');
      const records = transaction.objectStore(STORE);
      let profile: SingerProfile;
      let refusal: unknown;
      const reading = records.get(key);
      reading.onsuccess = () => {
        try {
          profile = change ? applySingerProfileChange(reading.result, change) : normalizeSingerProfile(reading.result);
          if (change) records.put(profile, key);
        } catch (error) {
          refusal = error;
          transaction.abort();
        }
      };
      transaction.oncomplete = () => resolve(profile);
      transaction.onabort = () =>
        reject(refusal ?? new Refusal('Singer data could not be saved. Check available device storage.'));
    });
  } finally {
    database.close();
  }
}
