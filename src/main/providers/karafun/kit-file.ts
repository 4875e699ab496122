import { join } from 'node:path';
import { KIT_TROUBLES } from '../../../catalog/karafun/kit-error.ts';
import type { KitAnswer, KitOrder, ReadKit } from '../../../catalog/karafun/kit-worker.ts';
import { isMediaAddress, type KitDescription, LARGEST_KIT_BYTES } from '../../../catalog/karafun/songs.ts';
import { ReadyThread } from '../../../machine/ready-thread.ts';
import { rename } from '../../../machine/rename.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { IsRead } from '../../preparation/song-supplier.ts';
import type { Bringing } from '../account-songs.ts';
import { fetchRecording, type RecordingPlace } from '../fetch-recording.ts';

const IDLE_MS = 60_000;

const UNPROVEN = 'The KaraFun song was incomplete or could not be verified. Retry preparation.';
const NOT_GIVEN = 'KaraFun did not provide the song. Check the account and retry preparation.';
const LATE = 'KaraFun preparation timed out. Check the connection and retry.';

/** Reading a kit takes up to a second, and the song that plays comes first. */
const thread = new ReadyThread<KitOrder, KitAnswer, boolean>(
  new URL('../../../catalog/karafun/kit-worker.ts', import.meta.url),
  IDLE_MS,
);

/** The name tells the recording: another one has another digest. */
export const kitPath = (folder: string, songId: string, { md5 }: KitDescription): string =>
  join(folder, `catalog-${songId}-${md5}.kit`);

/** Null: it isn't there, or isn't the recording that KaraFun describes. */
export async function openKit(
  path: string,
  described: KitDescription,
  signal: AbortSignal,
  isRead?: IsRead,
): Promise<ReadKit | null> {
  const answer = await thread.ask({ path, largest: LARGEST_KIT_BYTES }, signal, isRead).catch(() => null);
  signal.throwIfAborted();
  return answer && 'kit' in answer && answer.md5 === described.md5 ? answer : null;
}

/** Puts the kit in its place when it is whole and can be read. Refuses with its sentence. */
export function downloadKit(
  path: string,
  song: Bringing<'karafun', KitDescription>,
  mediaDomains: readonly string[],
): Promise<ReadKit> {
  const { signal, report } = song;
  const { address, bytes: size, md5 } = song.offer;
  const place: RecordingPlace = {
    address,
    types: null,
    size,
    largest: size ?? LARGEST_KIT_BYTES,
    mostRedirects: 2,
    approve: (next) => isMediaAddress(next, mediaDomains),
    sentenceOf(trouble, hasBegun) {
      if (trouble === 'too-long') return LATE;
      return trouble === 'status' || (trouble === 'unreachable' && !hasBegun) ? NOT_GIVEN : UNPROVEN;
    },
  };
  return fetchRecording(song, place, async (arrived, { bytes, sha256 }) => {
    if (size !== null && size !== bytes) throw new Refusal(UNPROVEN);
    report({ phase: 'checking', received: 0, total: null });
    const answer = await thread.ask({ path: arrived, largest: LARGEST_KIT_BYTES }, signal);
    if ('trouble' in answer) throw new Refusal(KIT_TROUBLES[answer.trouble]);
    if (answer.md5 !== md5 || answer.fingerprint !== sha256) throw new Refusal(UNPROVEN);
    signal.throwIfAborted();
    await rename(arrived, path);
    return answer;
  });
}
