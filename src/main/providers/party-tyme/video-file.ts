import { lstat, open, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ServiceError } from '../../../machine/ask-service.ts';
import { downloadNewFile, type ExpectedContent, type ProvenContent } from '../../../machine/download-proven-file.ts';
import { lstatOrNull } from '../../../machine/file-identity.ts';
import { makeOwnFolder } from '../../../machine/own-folder.ts';
import { readUnchangedFile } from '../../../machine/read-file.ts';
import { type FieldsOf, fieldThat, readFields } from '../../../shared/read-fields.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { NoConnection } from '../../preparation/preparation-queue.ts';

const LEAST_BYTES = 12;
const MOST_BYTES = 512 * 1024 * 1024;
const MOST_REDIRECTS = 3;
/** A slow line may take its time. */
const LONGEST_SILENCE_MS = 60_000;
const MOST_NOTE_BYTES = 4096;

export const OCCUPIED = 'Party Tyme cache needs recovery.';

/** What is noted beside a video. */
interface VideoNote {
  /** Where the service has it: another place is another recording. */
  readonly contentKey: string;
  readonly bytes: number;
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
    return null;
  }
}

export interface VideoDownload {
  /** Of the account: there it arrives out of sight. */
  readonly folder: string;
  readonly address: URL;
  /** Where the service may have its videos. */
  readonly origins: readonly string[];
  readonly signal: AbortSignal;
  readonly arriving: ExpectedContent['arriving'];
}

/** Puts the video in its place when it is whole, and gives its fingerprint. Refuses with its sentence. */
export async function downloadVideo(path: string, video: VideoDownload): Promise<string> {
  const { folder, address, origins, signal } = video;
  if (!origins.includes(address.origin)) throw new Refusal(ELSEWHERE);
  const staging = await makeOwnFolder(folder, '.qmr-partytyme-');
  const arrived = join(staging.path, 'video.mp4');
  const note = join(staging.path, 'note.json');
  try {
    const { bytes, sha256 } = await fetchVideo(arrived, video);
    if (bytes < LEAST_BYTES) throw new Refusal(INCOMPLETE);
    if (!(await isMp4(arrived))) throw new Refusal('Party Tyme returned an unsupported video.');
    const content: VideoNote = { contentKey: contentKeyOf(address), bytes, fingerprint: sha256 };
    await writeFile(note, JSON.stringify(content), { flag: 'wx', mode: 0o600, flush: true });
    for (const place of [path, `${path}.json`]) {
      if ((await lstatOrNull(place))?.isFile() === false) throw new Refusal(OCCUPIED);
    }
    signal.throwIfAborted();
    await rename(arrived, path);
    await rename(note, `${path}.json`);
    return sha256;
  } finally {
    await rm(staging.path, { recursive: true, force: true });
  }
}

const ELSEWHERE = 'Party Tyme returned an unsupported video location.';
const INCOMPLETE = 'Party Tyme video download was incomplete. Retry.';
const NOT_LOADED = 'Party Tyme video could not be loaded. Reconnect and retry.';

async function fetchVideo(path: string, { address, origins, signal, arriving }: VideoDownload): Promise<ProvenContent> {
  let hasBegun = false;
  let isElsewhere = false;
  const expected: ExpectedContent = {
    types: ['video/mp4', 'application/octet-stream'],
    largest: MOST_BYTES,
    arriving(received, total) {
      hasBegun = true;
      arriving(received, total);
    },
  };
  const approve = ({ origin, hash }: URL) => {
    isElsewhere = !origins.includes(origin) || hash !== '';
    return !isElsewhere;
  };
  try {
    return await downloadNewFile(path, expected, {
      address: address.href,
      longestMs: null,
      longestSilenceMs: LONGEST_SILENCE_MS,
      signal,
      redirects: { most: MOST_REDIRECTS, approve },
    });
  } catch (error) {
    signal.throwIfAborted();
    if (!(error instanceof ServiceError)) throw error;
    const { reason } = error;
    if (isElsewhere) throw new Refusal(ELSEWHERE, { cause: error });
    if (reason === 'length') throw new Refusal('Party Tyme video exceeds the supported size.', { cause: error });
    if (hasBegun && (reason === 'unreachable' || reason === 'too-long'))
      throw new Refusal(INCOMPLETE, { cause: error });
    if (reason === 'unreachable') throw new NoConnection(NOT_LOADED, { cause: error });
    throw new Refusal(NOT_LOADED, { cause: error });
  }
}

async function isMp4(path: string): Promise<boolean> {
  await using file = await open(path);
  const { buffer } = await file.read(Buffer.alloc(LEAST_BYTES), 0, LEAST_BYTES, 0);
  return buffer.toString('latin1', 4, 8) === 'ftyp';
}
