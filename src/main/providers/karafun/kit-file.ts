import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { KIT_TROUBLES } from '../../../catalog/karafun/kit-error.ts';
import type { KitAnswer, KitOrder, ReadKit } from '../../../catalog/karafun/kit-worker.ts';
import { isMediaAddress, type KitDescription, LARGEST_KIT_BYTES } from '../../../catalog/karafun/songs.ts';
import { ServiceError } from '../../../machine/ask-service.ts';
import { downloadNewFile } from '../../../machine/download-proven-file.ts';
import { makeOwnFolder } from '../../../machine/own-folder.ts';
import { ReadyThread } from '../../../machine/ready-thread.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { NoConnection } from '../../preparation/preparation-queue.ts';

const MOST_REDIRECTS = 2;
/** A slow line may take its time. */
const LONGEST_SILENCE_MS = 60_000;
const IDLE_MS = 60_000;

const UNPROVEN = 'The KaraFun song was incomplete or could not be verified. Retry preparation.';
const NOT_GIVEN = 'KaraFun did not provide the song. Check the account and retry preparation.';
const LATE = 'KaraFun preparation timed out. Check the connection and retry.';

/** Reading a kit takes up to a second, and the song that plays comes first. */
const thread = new ReadyThread<KitOrder, KitAnswer>(
  new URL('../../../catalog/karafun/kit-worker.ts', import.meta.url),
  IDLE_MS,
);

/** The name tells the recording: another one has another digest. */
export const kitPath = (folder: string, songId: string, { md5 }: KitDescription): string =>
  join(folder, `catalog-${songId}-${md5}.kit`);

/** Null: it isn't there, or isn't the recording that KaraFun describes. */
export async function openKit(path: string, described: KitDescription, signal: AbortSignal): Promise<ReadKit | null> {
  const answer = await thread.ask({ path, largest: LARGEST_KIT_BYTES }, signal).catch(() => null);
  signal.throwIfAborted();
  return answer && 'kit' in answer && answer.md5 === described.md5 ? answer : null;
}

export interface KitDownload {
  readonly described: KitDescription;
  readonly mediaDomains: readonly string[];
  readonly signal: AbortSignal;
  arriving(received: number, total: number | null): void;
  checking(): void;
}

/** Puts the kit in its place when it is whole and can be read. Refuses with its sentence. */
export async function downloadKit(path: string, folder: string, download: KitDownload): Promise<ReadKit> {
  const { described, signal } = download;
  const staging = await makeOwnFolder(folder, '.qmr-karafun-');
  const arrived = join(staging.path, 'song.kit');
  try {
    const { bytes, sha256 } = await fetchKit(arrived, download);
    if (described.bytes !== null && described.bytes !== bytes) throw new Refusal(UNPROVEN);
    download.checking();
    const answer = await thread.ask({ path: arrived, largest: LARGEST_KIT_BYTES }, signal);
    if ('trouble' in answer) throw new Refusal(KIT_TROUBLES[answer.trouble]);
    if (answer.md5 !== described.md5 || answer.fingerprint !== sha256) throw new Refusal(UNPROVEN);
    signal.throwIfAborted();
    await rename(arrived, path);
    return answer;
  } finally {
    await rm(staging.path, { recursive: true, force: true });
  }
}

async function fetchKit(path: string, { described, mediaDomains, signal, arriving }: KitDownload) {
  let hasBegun = false;
  const expected = {
    types: null,
    largest: described.bytes ?? LARGEST_KIT_BYTES,
    arriving(received: number, total: number | null) {
      hasBegun = true;
      arriving(received, total ?? described.bytes);
    },
  };
  try {
    return await downloadNewFile(path, expected, {
      address: described.address.href,
      longestMs: null,
      longestSilenceMs: LONGEST_SILENCE_MS,
      signal,
      redirects: { most: MOST_REDIRECTS, approve: (address) => isMediaAddress(address, mediaDomains) },
    });
  } catch (cause) {
    signal.throwIfAborted();
    if (!(cause instanceof ServiceError)) throw cause;
    switch (cause.reason) {
      case 'status':
        throw new Refusal(NOT_GIVEN, { cause });
      case 'too-long':
        throw new Refusal(LATE, { cause });
      case 'unreachable':
        throw hasBegun ? new Refusal(UNPROVEN, { cause }) : new NoConnection(NOT_GIVEN, { cause });
      default:
        throw new Refusal(UNPROVEN, { cause });
    }
  }
}
