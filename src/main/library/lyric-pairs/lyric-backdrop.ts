import { open, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { Settings } from '../../../domain/settings/settings.ts';
import { type FileIdentity, identityOf, sameIdentity } from '../../../machine/file-identity.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { hashImportFile } from '../import/hash-import-file.ts';

export type BackdropChoice = Pick<Settings, 'lyricBackdrop' | 'lyricBackdropFile'>;

const DEFAULT_LYRIC_BACKDROP_FILE = 'qmr-karaoke-v3.mp4';

/** The video that loops behind lyrics; null for a solid background. Whether it can be read is another question. */
export function lyricBackdropPath(
  { lyricBackdrop, lyricBackdropFile }: BackdropChoice,
  resourcesFolder: string,
): string | null {
  if (lyricBackdrop === 'none') return null;
  return lyricBackdrop === 'custom'
    ? lyricBackdropFile
    : join(resourcesFolder, 'backdrops', DEFAULT_LYRIC_BACKDROP_FILE);
}

/** Fails with its sentence when the file can't be read. */
export async function checkLyricBackdrop(path: string): Promise<void> {
  await identityOfBackdrop(path);
}

async function identityOfBackdrop(path: string): Promise<FileIdentity> {
  try {
    // Opening a pipe could take for ever.
    const identity = identityOf(await stat(path, { bigint: true }));
    if (identity !== null && identity.size > 0) {
      await (await open(path)).close();
      return identity;
    }
  } catch {
    // The host reads the same of every backdrop that doesn't do.
  }
  throw new Refusal(
    'The lyric backdrop video cannot be read. Choose another MP4 in Preferences → Singer Display, restore the bundled backdrop, or select Solid Background.',
  );
}

/** Remembers the last one: all pairs of an import have the same. */
export class BackdropFingerprints {
  #last: { readonly identity: FileIdentity; readonly fingerprint: string } | null = null;

  async of(path: string, signal: AbortSignal): Promise<string> {
    const identity = await identityOfBackdrop(path);
    if (!this.#last || !sameIdentity(this.#last.identity, identity)) {
      this.#last = { identity, fingerprint: await hashImportFile(await realpath(path), signal, null) };
    }
    return this.#last.fingerprint;
  }
}
