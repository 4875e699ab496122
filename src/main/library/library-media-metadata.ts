/*
 * Gathers what a song's file can tell: the day it was added, what its container holds and what its
 * name says. A load shares its songs between two readers, which look at each file's status first
 * and probe the container only when no details are remembered for the file in that state. Details
 * from the name depend on the templates, so they are worked out anew for each full load and stay
 * out of what is remembered.
 */
import type { BigIntStats } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { extname, isAbsolute } from 'node:path';
import {
  type LibraryMediaDetails,
  type LibraryMediaDetailsById,
  MAX_LIBRARY_METADATA_BATCH,
} from '../../bridges/library.ts';
import { metadataFromPath } from '../../domain/library/filename-metadata.ts';
import type { MetadataFormat } from '../../domain/settings/vocabularies.ts';
import { Refusal } from '../../shared/refusal.ts';
import { type ProbeContainer, probeContainerFile } from '../programs/container-probe.ts';
import type { MediaRecord } from '../store/media-rows.ts';
import { dayAdded } from './added-day.ts';
import { readContainerMetadata } from './container-metadata.ts';
import { namedAsVideo } from './named-as-video.ts';
import { NewestEntries } from './newest-entries.ts';

const MAX_LOADS = 2;
/**
 * Two loads with two readers each make at most four songs being read at a time.
 */
const READERS_IN_A_LOAD = 2;

/** What the library shows of the songs' files. */
export class LibraryMediaMetadata {
  readonly #probeFile: ProbeContainer;
  /**
   * Kept by song id, together with the identity of the file that the details were read from.
   */
  readonly #known = new NewestEntries<LibraryMediaDetails>();
  #loads = 0;

  constructor(probeFile: ProbeContainer = probeContainerFile) {
    this.#probeFile = probeFile;
  }

  /** Null: too many are being read already. `dateOnly` asks for nothing but the day on which a file was added. */
  async load(
    media: readonly MediaRecord[],
    templates: readonly string[],
    format: MetadataFormat,
    dateOnly: boolean,
  ): Promise<LibraryMediaDetailsById | null> {
    if (media.length > MAX_LIBRARY_METADATA_BATCH) throw new Refusal('Too many library metadata requests.');
    if (this.#loads >= MAX_LOADS) return null;
    // Taken before the first wait, so that calls in the same turn see each other, and given back
    // in finally, so that a failing load doesn't hold its place for good.
    this.#loads += 1;
    try {
      const found: [string, LibraryMediaDetails][] = [];
      // One iterator for both loops, so each song goes to exactly one reader. Of three songs, the
      // third goes to whichever reader is done first.
      const remaining = media.values();
      const readOn = async () => {
        // Both readers take from the same list.
        for (const item of remaining) {
          const details = await this.#read(item, dateOnly);
          found.push([item.id, dateOnly ? details : { ...details, ...filenameDetails(item, templates, format) }]);
        }
      };
      await Promise.all(Array.from({ length: READERS_IN_A_LOAD }, readOn));
      return Object.fromEntries(found);
    } finally {
      this.#loads -= 1;
    }
  }

  async #read(item: MediaRecord, dateOnly: boolean): Promise<LibraryMediaDetails> {
    const status = isAbsolute(item.path) ? await statusOf(item.path) : null;
    if (status === null) return {};
    // The day comes from the source file where one is known, and everything below is about the
    // file at path. If the source can't be read, there is no day; the other file's day is not used
    // instead.
    const dated = item.sourcePath === undefined ? status : await statusOf(item.sourcePath);
    const dateAdded = dated && dayAdded(dated);
    const seen: LibraryMediaDetails = dateAdded === null ? {} : { dateAdded };
    // lstat describes a symbolic link itself, so a link, like a folder, ends here with its day at
    // most.
    if (dateOnly || !status.isFile()) return seen;

    const { size, mtimeNs, birthtimeNs } = status;
    // A change in any part makes the remembered details count as unknown. The separator can't
    // occur in a path, so neighbouring parts can't run together.
    const identity = [item.path, item.fingerprint, size, mtimeNs, birthtimeNs].join('\0');
    const known = this.#known.get(item.id, identity);
    if (known !== undefined) return known;
    const contained = await this.#contained(item.path);
    // Without ffprobe nothing is remembered: the host may install it any moment.
    if (contained === null) return seen;
    const details = { ...seen, ...contained };
    this.#known.set(item.id, identity, details);
    return details;
  }

  /**
   * Null means that the probe could not run, and is not remembered. An empty object means that
   * there is nothing to learn, and #read remembers it like any other result.
   */
  async #contained(path: string): Promise<LibraryMediaDetails | null> {
    const extension = extname(path).toLowerCase();
    if (extension !== '.mp4' && extension !== '.mp3') return {};
    try {
      const probed = await this.#probeFile(path, extension, null);
      return probed === null ? null : readContainerMetadata(probed);
    } catch {
      // A file that can't be read isn't tried again until it changes.
      return {};
    }
  }
}

async function statusOf(path: string): Promise<BigIntStats | null> {
  try {
    return await lstat(path, { bigint: true });
  } catch {
    return null;
  }
}

function filenameDetails(
  { path, sourcePath }: MediaRecord,
  templates: readonly string[],
  format: MetadataFormat,
): LibraryMediaDetails {
  if (templates.length === 0) return {};
  // The name of the source file goes before the name at path. Only the path is parsed, so a song
  // whose file is gone still gets these details.
  const { djCode, trackNumber } = metadataFromPath(namedAsVideo(sourcePath ?? path), templates, format);
  return {
    ...(djCode !== undefined && { filenameDjCode: djCode }),
    ...(trackNumber !== undefined && { filenameTrackNumber: trackNumber }),
  };
}
