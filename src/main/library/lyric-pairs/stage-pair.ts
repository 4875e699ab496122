/*
 * Copies the sound and lyrics of a song into a folder and returns the paths and fingerprints of
 * the copies. LRC lyrics are looked for first; whatever is left counts as CDG, from a ZIP or from
 * two files side by side. CDG data is measured once it is copied, so a refusal can leave files in
 * the folder.
 */
import { stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { Refusal } from '../../../shared/refusal.ts';
import { PACKET_BYTES } from './cdg-alpha-mask.ts';
import { copyAsset } from './copy-asset.ts';
import { extractCdgZip } from './extract-cdg-zip.ts';
import {
  AUDIO_LIMIT,
  CDG_LIMIT,
  extensionOf,
  findCdgPair,
  findLrcPair,
  hasLrcLyrics,
  LRC_LIMIT,
  type LyricPair,
} from './find-pair.ts';

export interface StagedPair extends LyricPair {
  readonly audioFingerprint: string;
  readonly lyricsFingerprint: string;
  readonly kind: 'cdg' | 'lrc';
  /** Its name tells title and artist. */
  readonly metadataPath: string;
}

/** Copies what belongs to the chosen file into our folder: ffmpeg reads nothing that may change or lead elsewhere. */
export async function stagePair(selected: string, folder: string, signal: AbortSignal): Promise<StagedPair> {
  if (await hasLrcLyrics(selected)) {
    const staged = await copyPair(await findLrcPair(selected), folder, LRC_LIMIT, signal);
    return { ...staged, kind: 'lrc', metadataPath: selected };
  }
  const isZip = extensionOf(selected) === '.zip';
  const { metadataName, ...staged } = isZip
    ? await extractCdgZip(selected, folder, signal)
    : { ...(await copyPair(await findCdgPair(selected), folder, CDG_LIMIT, signal)), metadataName: basename(selected) };
  const { size } = await stat(staged.lyrics);
  if (size === 0 || size % PACKET_BYTES !== 0) throw new Refusal('CDG data must contain complete 24-byte packets.');
  // For a ZIP this is a name inside it, joined to the folder of the ZIP, so no such file need
  // exist: disc.zip can give "Zoë/Ann - Één.MP3" beside it.
  return { ...staged, kind: 'cdg', metadataPath: join(dirname(selected), metadataName) };
}

async function copyPair({ audio, lyrics }: LyricPair, folder: string, lyricsLimit: number, signal: AbortSignal) {
  const copies = {
    audio: join(folder, `audio${extensionOf(audio)}`),
    lyrics: join(folder, `lyrics${extensionOf(lyrics)}`),
  };
  // One after the other: if the sound fails, the lyrics aren't begun.
  return {
    ...copies,
    audioFingerprint: await copyAsset(audio, copies.audio, AUDIO_LIMIT, signal),
    lyricsFingerprint: await copyAsset(lyrics, copies.lyrics, lyricsLimit, signal),
  };
}
