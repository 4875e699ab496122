import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import { join } from 'node:path';

/** A place on the computer's own drive for one application profile, apart from those of the others. */
export function cachePlace(cacheFolder: string, name: string, profileFolder: string): string {
  const key = createHash('sha256').update(realpathSync(profileFolder)).digest('hex').slice(0, 16);
  return join(cacheFolder, `${name}-${key}`);
}
