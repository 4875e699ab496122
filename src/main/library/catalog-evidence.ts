import type { BigIntStats } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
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
 * Which songs' own files carry which catalog number. No evidence means that nobody has looked, or that the file isn't the
 * one that was looked at.
 */
export class CatalogEvidence {
  readonly #probeFile: ProbeContainer;
  readonly #evidence = new NewestEntries<CatalogTag>();
  #isChecking = false;

  constructor(probeFile: ProbeContainer = probeContainerFile) {
    this.#probeFile = probeFile;
  }

  /** `status`: of the song's file as it is now. */
  catalogTagFor(item: MediaRow, status: BigIntStats): CatalogTag | null {
    if (!status.isFile() || status.size < 1n) return null;
    return this.#evidence.get(item.id, mediaStatKey(item, status)) ?? null;
  }

  /** Looks at the first few files unless others are being looked at. An abort ends the waiting at once. */
  async verifyCatalogFiles(media: readonly MediaRow[], signal: AbortSignal): Promise<void> {
    if (media.length === 0 || this.#isChecking || signal.aborted) return;
    this.#isChecking = true;
    const checks = Promise.all(media.slice(0, FILES_IN_A_CHECK).map((item) => this.#verify(item, signal))).finally(
      () => {
        this.#isChecking = false;
      },
    );
    const { promise: aborted, resolve } = Promise.withResolvers<void>();
    const stopWaiting = () => resolve();
    signal.addEventListener('abort', stopWaiting);
    await Promise.race([checks, aborted]);
    signal.removeEventListener('abort', stopWaiting);
  }

  async #verify(item: MediaRow, signal: AbortSignal): Promise<void> {
    if (!isAbsolute(item.path) || !/\.mp4$/i.test(item.path)) return;
    try {
      const before = await lstat(item.path, { bigint: true });
      if (!before.isFile() || before.size < 1n || this.catalogTagFor(item, before) !== null) return;
      const catalogTag = readCatalogTag(await this.#probeFile(item.path, '.mp4', signal));
      if (catalogTag === undefined || signal.aborted) return;
      const { fingerprint } = await fingerprintMedia(item.path, signal);
      const after = await lstat(item.path, { bigint: true });
      const identity = mediaStatKey(item, after);
      if (fingerprint !== item.fingerprint || identity !== mediaStatKey(item, before)) return;
      this.#evidence.set(item.id, identity, { catalogTag });
    } catch {
      // No evidence.
    }
  }
}

function mediaStatKey(item: MediaRow, { dev, ino, size, mtimeNs, ctimeNs, birthtimeNs }: BigIntStats): string {
  return [item.path, item.fingerprint, dev, ino, size, mtimeNs, ctimeNs, birthtimeNs].join('\0');
}
