import type { BigIntStats } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { inTurn } from '../../shared/in-turn.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import { type ProbeContainer, probeContainerFile } from '../programs/container-probe.ts';
import type { MediaRow } from '../store/media-rows.ts';
import { readCatalogTag } from './container-metadata.ts';
import { NewestEntries } from './newest-entries.ts';

/** The catalog number in a song's own file, as it is stored; null: the file was checked and has none. */
export interface CatalogTag {
  readonly catalogTag: string | null;
}

const FILES_IN_A_CHECK = 4;

/**
 * Which songs' own files carry which catalog number. No evidence means that nobody has looked, that it didn't tell, or
 * that the file isn't the one that was looked at.
 */
export class CatalogEvidence {
  readonly #checkFile: CheckSongFile;
  readonly #probeFile: ProbeContainer;
  /** Null: looked at, in vain. */
  readonly #evidence = new NewestEntries<CatalogTag | null>();
  /** One file at a time: the song that plays may lie on the same drive. */
  readonly #inTurn = inTurn();

  constructor(checkFile: CheckSongFile, probeFile: ProbeContainer = probeContainerFile) {
    this.#checkFile = checkFile;
    this.#probeFile = probeFile;
  }

  /** `status`: of the song's file as it is now. */
  catalogTagFor(item: MediaRow, status: BigIntStats): CatalogTag | null {
    return this.#evidence.get(item.id, mediaStatKey(item, status)) ?? null;
  }

  /** Looks at the first few of these videos that nobody has looked at yet. Never fails. */
  async check(media: readonly MediaRow[], signal: AbortSignal): Promise<void> {
    let looked = 0;
    for (const item of media) {
      if (looked === FILES_IN_A_CHECK || signal.aborted) return;
      if (await this.#inTurn(() => this.#look(item, signal))) looked += 1;
    }
  }

  /** False: there is nothing to find out. */
  async #look(item: MediaRow, signal: AbortSignal): Promise<boolean> {
    const status = await lstat(item.path, { bigint: true }).catch(() => null);
    const identity = status?.isFile() ? mediaStatKey(item, status) : null;
    if (identity === null || this.#evidence.get(item.id, identity) !== undefined) return false;
    let tag: CatalogTag | null = null;
    try {
      const probed = await this.#probeFile(item.path, '.mp4', signal);
      // Without ffprobe nobody has looked.
      if (probed === null) return true;
      const catalogTag = readCatalogTag(probed);
      const isImported =
        catalogTag !== undefined && (await this.#checkFile(item.path, signal)).fingerprint === item.fingerprint;
      const isSame = mediaStatKey(item, await lstat(item.path, { bigint: true })) === identity;
      if (isImported && isSame) tag = { catalogTag };
    } catch {
      // No evidence.
    }
    if (!signal.aborted) this.#evidence.set(item.id, identity, tag);
    return true;
  }
}

function mediaStatKey(item: MediaRow, { dev, ino, size, mtimeNs, ctimeNs, birthtimeNs }: BigIntStats): string {
  return [item.path, item.fingerprint, dev, ino, size, mtimeNs, ctimeNs, birthtimeNs].join('\0');
}
