/*
 * Keeps the host's list of music files as JSON in the profile folder, and finds the track that
 * comes with the application. The list is read and checked as a whole when a BumperList is made;
 * one broken entry refuses it all and leaves the file alone. Each change builds a new array,
 * writes it and only then takes it over in memory. Two entries with the same id are refused on
 * reading, as tracks are found and removed by their id.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { basename, extname, isAbsolute, join } from 'node:path';
import { DEFAULT_BUMPER_TRACK } from '../../domain/settings/vocabularies.ts';
import { readSmallFileNow, UnfitFile } from '../../machine/read-file.ts';
import { replaceFile } from '../../machine/replace-file.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';

export interface BumperFile {
  readonly id: string;
  readonly name: string;
  /** Absolute. */
  readonly path: string;
}

/**
 * Holds for adding and for reading: a stored list of six is refused as invalid, not cut to five.
 */
const MAX_TRACKS = 5;
const MAX_LIST_BYTES = 1024 * 1024;

export const BUMPER_TYPES: ReadonlyMap<string, string> = new Map([
  ['.mp3', 'audio/mpeg'],
  ['.m4a', 'audio/mp4'],
  ['.wav', 'audio/wav'],
  ['.ogg', 'audio/ogg'],
]);

/** The music that comes with the application. */
export function builtInBumpers(resourcesFolder: string): readonly BumperFile[] {
  // A missing file gives an empty list instead of an entry that can't be played.
  const path = join(resourcesFolder, 'bumpers', 'Zen.ogg');
  return existsSync(path) ? [{ id: DEFAULT_BUMPER_TRACK, name: 'Zen', path }] : [];
}

/** Whether this computer has the track, also before bumper music is open. */
export function hasBumper(profileFolder: string, id: string): boolean {
  // Answered by its id alone, without a look at whether the file is there.
  if (id === DEFAULT_BUMPER_TRACK) return true;
  try {
    // Reads the file anew with each call, so it needs no open list and sees what was saved last.
    return new BumperList(bumperListOf(profileFolder)).tracks.some((track) => track.id === id);
  } catch {
    // The host is told when bumper music opens.
    return false;
  }
}

export function bumperListOf(profileFolder: string): string {
  return join(profileFolder, 'bumper-tracks.json');
}

/** The host's own music, which stays where it is: only the list of it is kept. */
export class BumperList {
  readonly #path: string;
  #tracks: readonly BumperFile[];

  /** Throws when the list is there and can't be read. */
  constructor(path: string) {
    this.#path = path;
    // No file is simply an empty list. The file itself is first written when something is added.
    this.#tracks = existsSync(path) ? parseTracks(readList(path)) : [];
  }

  get tracks(): readonly BumperFile[] {
    return this.#tracks;
  }

  async add(selected: string): Promise<void> {
    if (this.#tracks.length >= MAX_TRACKS) throw new Refusal('A maximum of five bumper tracks is allowed.');
    if (!isAbsolute(selected) || !BUMPER_TYPES.has(extname(selected).toLowerCase())) {
      throw new Refusal('Choose a local MP3, M4A, WAV or OGG file.');
    }
    // Links are resolved, so the same file can't get in under two names, and the entry keeps the
    // path and name of the real file. Fails when there is no such file.
    const path = await realpath(selected);
    if (!(await stat(path)).isFile()) throw new Refusal('Choose an audio file.');
    if (this.#tracks.some((track) => comparable(track.path) === comparable(path))) {
      throw new Refusal('That audio file is already in the list.');
    }
    await this.#save([...this.#tracks, { id: randomUUID(), name: basename(path), path }]);
  }

  async remove(id: string): Promise<void> {
    const rest = this.#tracks.filter((track) => track.id !== id);
    // An unknown id writes nothing.
    if (rest.length < this.#tracks.length) await this.#save(rest);
  }

  async #save(tracks: readonly BumperFile[]): Promise<void> {
    // The file comes first: if writing fails, the list in memory still matches what was stored
    // before.
    await replaceFile(this.#path, `${JSON.stringify(tracks, null, 2)}\n`);
    this.#tracks = tracks;
  }
}

function comparable(path: string): string {
  // Windows paths usually ignore case, so C:\A.mp3 and c:\a.mp3 count as one file there. Elsewhere
  // they stay two.
  return process.platform === 'win32' ? path.toLowerCase() : path;
}

/** Empty for what can't be a list, such as a pipe. */
function readList(path: string): string {
  try {
    return readSmallFileNow(path, MAX_LIST_BYTES).toString();
  } catch (error) {
    // Other failures, such as a missing permission, go on to the caller and aren't taken for a
    // broken list.
    if (error instanceof UnfitFile) return '';
    throw error;
  }
}

function parseTracks(text: string): readonly BumperFile[] {
  let stored: unknown = null;
  try {
    stored = JSON.parse(text);
  } catch {
    // Like a list that is none.
  }
  // What is no array, or too long a one, becomes a single null and so fails like a broken entry.
  // An empty array has no null in it and is a valid list.
  const tracks = Array.isArray(stored) && stored.length <= MAX_TRACKS ? stored.map(parseTrack) : [null];
  const whole = tracks.filter((track) => track !== null);
  // One null is enough: of three entries with one broken, 2 < 3 refuses the whole list, so that a
  // later save can't drop the broken one unnoticed.
  if (whole.length < tracks.length) throw new Refusal('Invalid bumper catalog; the file was not changed.');
  // A set keeps each id once: a, a and b give 2 < 3.
  if (new Set(whole.map(({ id }) => id)).size < whole.length) {
    throw new Refusal('Invalid bumper catalog: duplicate IDs.');
  }
  return whole;
}

function parseTrack(value: unknown): BumperFile | null {
  if (!isRecord(value)) return null;
  const { id, name, path } = value;
  if (typeof id !== 'string' || typeof name !== 'string' || typeof path !== 'string') return null;
  // Builds a new object, so other properties of a stored entry are gone with the next save.
  return id !== '' && name !== '' && isAbsolute(path) ? { id, name, path } : null;
}
