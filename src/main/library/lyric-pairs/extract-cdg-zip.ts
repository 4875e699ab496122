/*
 * Finds the single MP3 and CDG of the same name in a ZIP and unpacks them under fixed names into a
 * given folder. All entries are listed and checked before the first is unpacked, one after the
 * other, with limits on size and a checksum. Errors about the ZIP's content become refusals on the
 * way out, while cancellation and drive errors pass through unchanged.
 */
import { isUtf8 } from 'node:buffer';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import { type Entry, getFileNameLowLevel, openPromise, type ZipFile } from 'yauzl';
import { Refusal } from '../../../shared/refusal.ts';
import { isMacNote } from '../mac-note.ts';
import { writeAsset } from './copy-asset.ts';
import { AUDIO_LIMIT, CDG_LIMIT, type LyricPair } from './find-pair.ts';

const MAX_ENTRIES = 1000;
const FILE_TYPE = 0xf000;
const SYMBOLIC_LINK = 0xa000;

export interface ExtractedPair extends LyricPair {
  readonly audioFingerprint: string;
  readonly lyricsFingerprint: string;
  /** The MP3's name inside the ZIP, with its folders. */
  readonly metadataName: string;
}

interface NamedEntry {
  readonly name: string;
  readonly entry: Entry;
}

/** Takes the one pair out of a ZIP. No name in it ever becomes a path. */
export async function extractCdgZip(selected: string, folder: string, signal: AbortSignal): Promise<ExtractedPair> {
  const status = await lstat(selected);
  if (!status.isFile() || status.size > AUDIO_LIMIT + CDG_LIMIT) {
    throw new Refusal('Choose a regular ZIP smaller than 288 MiB.');
  }
  // The entries are read after the listing has reached its end, so the reader must not close
  // itself there. Names stay raw bytes for `nameOf` to decode.
  const zip = await openPromise(selected, { autoClose: false, decodeStrings: false }).catch(refuseDamaged);
  try {
    const { audio, lyrics } = await findPair(zip, signal).catch(refuseDamaged);
    const extracted = { audio: join(folder, 'audio.mp3'), lyrics: join(folder, 'lyrics.cdg') };
    // Both extractions are awaited inside the `try`, as `finally` closes the ZIP that they read
    // from.
    return {
      ...extracted,
      audioFingerprint: await extract(zip, audio.entry, extracted.audio, AUDIO_LIMIT, signal),
      lyricsFingerprint: await extract(zip, lyrics.entry, extracted.lyrics, CDG_LIMIT, signal),
      metadataName: audio.name,
    };
  } finally {
    zip.close();
  }
}

/** The reader's own words are for developers, and may quote what the ZIP holds. */
function refuseDamaged(cause: unknown): never {
  if (!isAboutContent(cause)) throw cause;
  throw new Refusal('The ZIP is damaged or of an unsupported kind. Download or copy it again, then retry.', { cause });
}

/** Our own refusals, a cancelled import and what the drive says are told as they are. */
function isAboutContent(cause: unknown): boolean {
  // Errors of the operating system carry a `syscall`, which sets a full disk apart from a damaged
  // ZIP.
  return cause instanceof Error && !(cause instanceof Refusal) && cause.name !== 'AbortError' && !('syscall' in cause);
}

async function findPair(zip: ZipFile, signal: AbortSignal) {
  const audio: NamedEntry[] = [];
  const lyrics: NamedEntry[] = [];
  let count = 0;
  for await (const entry of zip.eachEntry()) {
    count += 1;
    // Counts entries of every kind, folders and notes too, so a huge listing ends early.
    if (count > MAX_ENTRIES || signal.aborted) throw new Refusal('ZIP has too many entries or import was cancelled.');
    const name = nameOf(entry);
    if (isUnsafe(name, entry)) throw new Refusal('ZIP contains an unsafe path or symbolic link.');
    // Comes after the check for unsafe names, so notes must pass that too; they just can't count
    // as a second MP3 or CDG.
    if (isMacNote(name)) continue;
    if (/\.mp3$/i.test(name)) audio.push({ name, entry });
    if (/\.cdg$/i.test(name)) lyrics.push({ name, entry });
  }
  const [oneAudio, ...otherAudio] = audio;
  const [oneLyrics, ...otherLyrics] = lyrics;
  // With neither file in the ZIP both stems are undefined and therefore equal, so the condition
  // below must also ask for the files themselves.
  const isPair = otherAudio.length + otherLyrics.length === 0 && stemOf(oneAudio) === stemOf(oneLyrics);
  if (!oneAudio || !oneLyrics || !isPair) {
    throw new Refusal('ZIP must contain exactly one matching MP3/CDG pair in the same directory.');
  }
  return { audio: oneAudio, lyrics: oneLyrics };
}

/** Some programs write UTF-8 without saying so. */
function nameOf({ fileNameRaw, generalPurposeBitFlag, extraFields }: Entry): string {
  if (isUtf8(fileNameRaw)) return fileNameRaw.toString();
  return getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, true);
}

function isUnsafe(name: string, { externalFileAttributes }: Entry): boolean {
  // The upper 16 bits hold the Unix mode where the ZIP has one: 0xa1ff masked with 0xf000 gives
  // 0xa000, a link.
  const isLink = ((externalFileAttributes >>> 16) & FILE_TYPE) === SYMBOLIC_LINK;
  // Refuses absolute paths, drive letters, any backslash and `..` as a whole segment; a name such
  // as `a..b.mp3` passes.
  return isLink || /^\/|^[a-z]:|\\/i.test(name) || name.split('/').includes('..');
}

function stemOf(named: NamedEntry | undefined): string | undefined {
  // Both extensions have four characters, so one length serves for both. The folders stay in the
  // stem: `Disc/Song.MP3` and `disc/song.cdg` match, but files in different folders don't.
  return named?.name.slice(0, -'.mp3'.length).toLowerCase();
}

async function extract(
  zip: ZipFile,
  entry: Entry,
  destination: string,
  limit: number,
  signal: AbortSignal,
): Promise<string> {
  const { uncompressedSize } = entry;
  // Judges the declared size before anything is written; the blocks are counted again as they
  // arrive.
  if (!entry.canDecodeFileData() || uncompressedSize === 0 || uncompressedSize > limit) {
    throw new Refusal('ZIP uses encryption, unsupported compression or exceeds import size limits.');
  }
  let checksum = 0;
  try {
    const content = await zip.openReadStreamPromise(entry);
    const { fingerprint } = await writeAsset(content, destination, signal, (length, block) => {
      if (length > limit) throw new Refusal('ZIP entry exceeds size limit.');
      // Each call continues from the sum so far, so the blocks must come in order.
      checksum = crc32(block, checksum);
    });
    // Thrown as a plain error, so that the `catch` below turns it into the refusal.
    if (checksum !== entry.crc32) throw new Error('Another checksum.');
    return fingerprint;
  } catch (cause) {
    // Also more or less data than declared, and what can't be unpacked.
    throw isAboutContent(cause) ? new Refusal('ZIP entry failed its integrity check.', { cause }) : cause;
  }
}
