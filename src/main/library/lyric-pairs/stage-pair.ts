import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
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
    const { audio, lyrics } = await findLrcPair(selected);
    const staged = { audio: join(folder, `audio${extensionOf(audio)}`), lyrics: join(folder, 'lyrics.lrc') };
    return {
      ...staged,
      audioFingerprint: await copyAsset(audio, staged.audio, AUDIO_LIMIT, signal),
      lyricsFingerprint: await copyAsset(lyrics, staged.lyrics, LRC_LIMIT, signal),
      kind: 'lrc',
      metadataPath: selected,
    };
  }
  const disc = extensionOf(selected) === '.zip' ? stageZip : stageCdg;
  const staged = { ...(await disc(selected, folder, signal)), kind: 'cdg' as const };
  const { size } = await stat(staged.lyrics);
  if (size === 0 || size % PACKET_BYTES !== 0) throw new Refusal('CDG data must contain complete 24-byte packets.');
  return staged;
}

async function stageZip(selected: string, folder: string, signal: AbortSignal) {
  const { metadataName, ...staged } = await extractCdgZip(selected, folder, signal);
  return { ...staged, metadataPath: join(dirname(selected), metadataName) };
}

async function stageCdg(selected: string, folder: string, signal: AbortSignal) {
  const { audio, lyrics } = await findCdgPair(selected);
  const staged = { audio: join(folder, 'audio.mp3'), lyrics: join(folder, 'lyrics.cdg') };
  return {
    ...staged,
    audioFingerprint: await copyAsset(audio, staged.audio, AUDIO_LIMIT, signal),
    lyricsFingerprint: await copyAsset(lyrics, staged.lyrics, CDG_LIMIT, signal),
    metadataPath: selected,
  };
}
