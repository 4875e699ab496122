import type { Lyrics } from '../../domain/songs/lyrics.ts';
import type { Stem } from '../../domain/songs/stems.ts';
import { KitError } from './kit-error.ts';
import { LARGEST_TIMING_BYTES, readTiming } from './read-timing.ts';

/** A recording as KaraFun delivers it: one file with the words and a sound file for each part. */
export interface Kit {
  readonly lyrics: Lyrics;
  /** At least one, in the order of their ids. */
  readonly stems: readonly KitStem[];
}

export interface KitStem extends Stem {
  /** An Ogg file with Vorbis or Opus, in memory of its own, which can pass to another thread. */
  readonly data: Uint8Array<ArrayBuffer>;
}

const MARK = Buffer.from([0x01, 0xce, 0xd7]);
const TIMING_MEMBER = 1;
const HEAD_BYTES = 4;
const ENTRY_BYTES = 5;
const CHUNK_HEAD_BYTES = 9;
const LARGEST_KIT_BYTES = 512 * 1024 * 1024;
const LARGEST_MEMBER_BYTES = 256 * 1024 * 1024;
const LARGEST_ARTWORK_BYTES = 16 * 1024 * 1024;
const MOST_MEMBERS = 64;
const MOST_CHUNKS = 100_000;
const MOST_STEMS = 32;
const OGG_PAGE_HEAD_BYTES = 27;
const OGG_BEGINNING = 2;

interface Member {
  readonly id: number;
  readonly size: number;
  readonly chunks: Buffer[];
  missing: number;
}

/** Throws a `KitError` for whatever isn't whole. */
export function readKit(file: Buffer): Kit {
  const members = readMembers(file);
  const timing = members.find(({ id }) => id === TIMING_MEMBER);
  if (!timing) throw new KitError('invalid-container');
  if (timing.size > LARGEST_TIMING_BYTES) throw new KitError('timing-limit');
  const { lyrics, stems: labels } = readTiming(decoded(Buffer.concat(timing.chunks)));

  const stems: KitStem[] = [];
  let artworkBytes = 0;
  for (const member of members.toSorted((one, other) => one.id - other.id)) {
    if (member === timing) continue;
    const beginning = beginningOf(member);
    if (beginning.startsWith('OggS')) {
      if (stems.length === MOST_STEMS) throw new KitError('container-limit');
      const data = joined(member);
      if (!isOggSong(data)) throw new KitError('unsupported-audio');
      stems.push({ id: member.id, ...(labels.get(member.id) ?? { role: 'other', voice: null }), data });
    } else if (beginning.startsWith('\x89PNG\r\n\x1a\n') || beginning.startsWith('\xff\xd8\xff')) {
      artworkBytes += member.size;
      if (artworkBytes > LARGEST_ARTWORK_BYTES) throw new KitError('container-limit');
    }
  }
  if (stems.length === 0) throw new KitError('unsupported-audio');
  return { lyrics, stems };
}

/** Looks at all sizes before anything is copied. */
function readMembers(file: Buffer): readonly Member[] {
  if (file.length < HEAD_BYTES + ENTRY_BYTES || !file.subarray(0, MARK.length).equals(MARK)) {
    throw new KitError('invalid-container');
  }
  if (file.length > LARGEST_KIT_BYTES) throw new KitError('container-limit');
  const count = file.readUInt8(MARK.length);
  const start = HEAD_BYTES + count * ENTRY_BYTES;
  if (count > MOST_MEMBERS) throw new KitError('container-limit');
  if (count === 0 || start > file.length) throw new KitError('invalid-container');

  const members = new Map<number, Member>();
  let bytes = 0;
  for (let at = HEAD_BYTES; at < start; at += ENTRY_BYTES) {
    const id = file.readUInt8(at);
    const size = file.readUInt32BE(at + 1);
    if (members.has(id) || size === 0) throw new KitError('invalid-container');
    bytes += size;
    if (size > LARGEST_MEMBER_BYTES || bytes > LARGEST_KIT_BYTES) throw new KitError('container-limit');
    members.set(id, { id, size, chunks: [], missing: size });
  }
  if (bytes > file.length - start) throw new KitError('invalid-container');

  let chunks = 0;
  for (let at = start; at < file.length; ) {
    const content = at + CHUNK_HEAD_BYTES;
    if (content > file.length) throw new KitError('invalid-container');
    chunks += 1;
    if (chunks > MOST_CHUNKS) throw new KitError('container-limit');
    const member = members.get(file.readUInt8(at));
    const length = file.readUInt32BE(at + 1);
    at = content + length;
    if (!member || length === 0 || length > member.missing || at > file.length) throw new KitError('invalid-container');
    member.chunks.push(file.subarray(content, at));
    member.missing -= length;
  }
  const all = [...members.values()];
  if (all.some(({ missing }) => missing > 0)) throw new KitError('invalid-container');
  return all;
}

function decoded(bytes: Buffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch (error) {
    throw new KitError('invalid-timing', error);
  }
}

/** A chunk may be a single byte. */
function beginningOf({ chunks }: Member): string {
  const longest = 8;
  let beginning = '';
  for (const chunk of chunks) {
    beginning += chunk.toString('latin1', 0, longest);
    if (beginning.length >= longest) break;
  }
  return beginning;
}

function joined({ size, chunks }: Member): Uint8Array<ArrayBuffer> {
  const data = new Uint8Array(size);
  let at = 0;
  for (const chunk of chunks) {
    data.set(chunk, at);
    at += chunk.length;
  }
  return data;
}

/** Looks at the first page, which holds nothing but the codec's name and settings. */
function isOggSong(data: Uint8Array<ArrayBuffer>): boolean {
  const [version, flags = 0] = data.subarray(4, 6);
  const segments = data[OGG_PAGE_HEAD_BYTES - 1] ?? 0;
  const start = OGG_PAGE_HEAD_BYTES + segments;
  if (version !== 0 || !(flags & OGG_BEGINNING) || segments === 0 || start > data.length) return false;
  const length = data.subarray(OGG_PAGE_HEAD_BYTES, start).reduce((sum, segment) => sum + segment, 0);
  const name = Buffer.from(data.buffer, start, Math.min(8, length, data.length - start)).toString('latin1');
  return start + length <= data.length && (name.startsWith('\x01vorbis') || name === 'OpusHead');
}
