/*
 * Fetches a Party Tyme video into its folder and later tells whether the file there is still the
 * one wanted. `downloadVideo` checks what arrived, then moves the video and a JSON note into
 * place; `savedFingerprint` holds that note against the address and the file's size. The video
 * moves first and the note last, so a stop between the two leaves the new video without its own
 * note.
 */
import { lstat, open, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { lstatOrNull } from '../../../machine/file-identity.ts';
import { readUnchangedFile } from '../../../machine/read-file.ts';
import { rename } from '../../../machine/rename.ts';
import { type FieldsOf, fieldThat, readFields } from '../../../shared/read-fields.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Bringing } from '../account-songs.ts';
import { fetchRecording, type RecordingPlace } from '../fetch-recording.ts';

const LEAST_BYTES = 12;
const MOST_BYTES = 512 * 1024 * 1024;
const MOST_NOTE_BYTES = 4096;

export const OCCUPIED = 'Party Tyme cache needs recovery.';

/** What is noted beside a video. */
interface VideoNote {
  /** Where the service has it: another place is another recording. */
  readonly contentKey: string;
  /**
   * Compared with the size on disk, which shows up a shortened file without reading it through.
   */
  readonly bytes: number;
  /**
   * The SHA-256 of the whole video, as 64 lower-case hex digits.
   */
  readonly fingerprint: string;
}

const NOTE: FieldsOf<VideoNote> = {
  contentKey: fieldThat((value): value is string => typeof value === 'string'),
  bytes: fieldThat((value): value is number => Number.isSafeInteger(value)),
  fingerprint: fieldThat((value): value is string => typeof value === 'string' && /^[\da-f]{64}$/.test(value)),
};

/** Two addresses of one recording differ in what stands behind their path. */
export const contentKeyOf = ({ origin, pathname }: URL): string => origin + pathname;

export const videoPath = (folder: string, videoId: string): string => join(folder, `${videoId}.mp4`);

/** The fingerprint that the video had when it came. Null: it isn't there, or it is another recording. */
export async function savedFingerprint(path: string, contentKey: string): Promise<string | null> {
  try {
    const note = readFields<VideoNote>(
      JSON.parse(String(await readUnchangedFile(`${path}.json`, MOST_NOTE_BYTES))),
      NOTE,
    );
    const { size } = await lstat(path);
    return note?.contentKey === contentKey && note.bytes === size ? note.fingerprint : null;
  } catch {
    // A missing note, broken JSON and a missing video all come to the same: nothing is saved, and
    // the caller goes on without it.
    return null;
  }
}

const ELSEWHERE = 'Party Tyme returned an unsupported video location.';
const TOO_LARGE = 'Party Tyme video exceeds the supported size.';
const INCOMPLETE = 'Party Tyme video download was incomplete. Retry.';
const NOT_LOADED = 'Party Tyme video could not be loaded. Reconnect and retry.';

/** Puts the video in its place when it is whole, and gives its fingerprint. `origins`: where the service may have it. */
export function downloadVideo(
  path: string,
  song: Bringing<'partytyme', URL>,
  origins: readonly string[],
): Promise<string> {
  const place: RecordingPlace = {
    address: song.offer,
    types: ['video/mp4', 'application/octet-stream'],
    size: null,
    largest: MOST_BYTES,
    mostRedirects: 3,
    // Scheme, host and port must all match an entry in `origins`, and an address with a fragment
    // is turned down.
    approve: ({ origin, hash }) => origins.includes(origin) && hash === '',
    sentenceOf(trouble, hasBegun) {
      if (trouble === 'elsewhere') return ELSEWHERE;
      if (trouble === 'length') return TOO_LARGE;
      // A connection that breaks or takes too long after the video has begun leaves it incomplete;
      // the same trouble before that means it was never loaded.
      return hasBegun && (trouble === 'unreachable' || trouble === 'too-long') ? INCOMPLETE : NOT_LOADED;
    },
  };
  return fetchRecording(song, place, async (arrived, { bytes, sha256 }) => {
    if (bytes < LEAST_BYTES) throw new Refusal(INCOMPLETE);
    if (!(await isMp4(arrived))) throw new Refusal('Party Tyme returned an unsupported video.');
    const note: VideoNote = { contentKey: contentKeyOf(song.offer), bytes, fingerprint: sha256 };
    // `wx` refuses to write over an existing file, and `flush` brings the note to disk before it
    // is moved.
    await writeFile(`${arrived}.json`, JSON.stringify(note), { flag: 'wx', mode: 0o600, flush: true });
    for (const taken of [path, `${path}.json`]) {
      // A folder or a link in either place stops the move before anything is replaced. A free
      // place gives undefined, not false, and passes.
      if ((await lstatOrNull(taken))?.isFile() === false) throw new Refusal(OCCUPIED);
    }
    // The last moment at which an abort leaves both places untouched.
    song.signal.throwIfAborted();
    await rename(arrived, path);
    await rename(`${arrived}.json`, `${path}.json`);
    return sha256;
  });
}

async function isMp4(path: string): Promise<boolean> {
  await using file = await open(path);
  const { buffer } = await file.read(Buffer.alloc(LEAST_BYTES), 0, LEAST_BYTES, 0);
  // An MP4 names its first box in bytes 4 to 7. After a short read the rest of the buffer is still
  // zero, which doesn't match.
  return buffer.toString('latin1', 4, 8) === 'ftyp';
}
