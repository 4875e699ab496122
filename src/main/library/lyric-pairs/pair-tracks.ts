import { mkdir, readdir, realpath, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { makeOwnFolder, type OwnFolder } from '../../../machine/own-folder.ts';
import { readSmallFile } from '../../../machine/read-file.ts';
import { errorCode } from '../../../shared/failure.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import type { LibraryRunning } from '../library-running.ts';

/** What a video was made from: the SHA-256 of each file. */
export interface PairSources {
  readonly audio: string;
  readonly lyrics: string;
  /** Null: a solid background. */
  readonly backdrop: string | null;
}

export interface PairTrack {
  readonly path: string;
  readonly fingerprint: string;
}

const FOLDER = /^track-[A-Za-z0-9]{6}$/;
export const TRACK = 'track.mp4';
/** Beside the video: what it was made from, and its own fingerprint. */
const SOURCES = 'sources.json';
const MAX_SOURCES_BYTES = 4096;

/** The videos that were made of lyric pairs, each in a folder of its own. */
export class PairTracks {
  readonly #running: Pick<LibraryRunning, 'profileFolder' | 'reportFault'>;
  #tidied: Promise<void> = Promise.resolve();
  #made: Promise<Map<string, PairTrack>> | null = null;

  constructor(running: Pick<LibraryRunning, 'profileFolder' | 'reportFault'>) {
    this.#running = running;
  }

  /** Nothing new is made meanwhile. */
  removeUnfinished(): void {
    this.#tidied = this.#tidy().catch(this.#running.reportFault);
  }

  /** An empty folder for the next one. */
  async createFolder(): Promise<OwnFolder> {
    await this.#tidied;
    await mkdir(this.#root, { recursive: true });
    return makeOwnFolder(await realpath(this.#root), 'track-');
  }

  /** The video that was made from the same files, or null. */
  async madeFrom(sources: PairSources): Promise<PairTrack | null> {
    this.#made ??= this.#readAll();
    return (await this.#made).get(keyOf(sources)) ?? null;
  }

  /** Notes beside a new video what it was made from. */
  async note(folder: OwnFolder, sources: PairSources, fingerprint: string): Promise<PairTrack> {
    await writeFile(join(folder.path, SOURCES), JSON.stringify({ ...sources, video: fingerprint }), {
      flag: 'wx',
      mode: 0o600,
    });
    const track = { path: join(folder.path, TRACK), fingerprint };
    (await this.#made)?.set(keyOf(sources), track);
    return track;
  }

  async #tidy(): Promise<void> {
    for (const name of await this.#folders()) await removeStaged(join(this.#root, name));
  }

  async #readAll(): Promise<Map<string, PairTrack>> {
    const made = new Map<string, PairTrack>();
    for (const name of await this.#folders()) {
      const folder = join(this.#root, name);
      const note = await readNote(folder);
      if (note) made.set(keyOf(note.sources), { path: join(folder, TRACK), fingerprint: note.video });
    }
    return made;
  }

  get #root(): string {
    return join(this.#running.profileFolder, 'cdg-library');
  }

  async #folders(): Promise<readonly string[]> {
    try {
      const entries = await readdir(this.#root, { withFileTypes: true });
      return entries.filter((entry) => entry.isDirectory() && FOLDER.test(entry.name)).map(({ name }) => name);
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return [];
      throw error;
    }
  }
}

/** Whether a video was made from a lyric pair: by what was noted beside it, wherever its folder lies now. */
export async function isPairTrack(path: string, fingerprint: string): Promise<boolean> {
  return basename(path) === TRACK && (await readNote(dirname(path)))?.video === fingerprint;
}

export async function clearFolder(folder: OwnFolder, keepsTrack: boolean): Promise<void> {
  if (!(await folder.isThere())) return;
  if (keepsTrack) await removeStaged(folder.path);
  else await rm(folder.path, { recursive: true, force: true });
}

/** Leaves a finished video, or nothing at all. A run that was killed has left its copies and half a video. */
async function removeStaged(folder: string): Promise<void> {
  const files = await readdir(folder);
  if (!files.includes(TRACK)) return rm(folder, { recursive: true, force: true });
  const staged = files.filter((file) => file !== TRACK && file !== SOURCES);
  for (const file of staged) await rm(join(folder, file), { force: true });
}

function keyOf({ audio, lyrics, backdrop }: PairSources): string {
  return `${audio} ${lyrics} ${backdrop}`;
}

interface Note {
  readonly sources: PairSources;
  readonly video: string;
}

/** Null: nobody can tell any more what the video was made from. */
function readNote(folder: string): Promise<Note | null> {
  return readSmallFile(join(folder, SOURCES), MAX_SOURCES_BYTES).then(parseNote, () => null);
}

function parseNote(content: Buffer): Note | null {
  const note: unknown = JSON.parse(content.toString());
  if (!isRecord(note) || !hasExactKeys(note, ['audio', 'lyrics', 'backdrop', 'video'])) return null;
  const { audio, lyrics, backdrop, video } = note;
  const isNote = isFingerprint(audio) && isFingerprint(lyrics) && isFingerprint(video);
  return isNote && (backdrop === null || isFingerprint(backdrop))
    ? { sources: { audio, lyrics, backdrop }, video }
    : null;
}

function isFingerprint(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);
}
