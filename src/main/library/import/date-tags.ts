import { type FileHandle, open } from 'node:fs/promises';
import { READ_WITHOUT_LINKS } from '../../../machine/file-identity.ts';

/** Parts of an MP4 that hold pictures and sound, where these lie, or nothing. */
const WITHOUT_TAGS = new Set(['ftyp', 'mdat', 'moof', 'mvhd', 'trak', 'free', 'skip', 'wide', 'sidx', 'mfra']);
/** What the names of all tags with a date have in them, and a part that is packed. */
const DATE_NAMES = /date|day|tdr|yrrc|cmov/i;
const MAX_PARTS = 10_000;
const MAX_TAG_BYTES = 1024 * 1024;

/**
 * False: an MP4 surely has no tag with a date. Most have none, and this costs a few short reads, where starting ffprobe
 * holds up the main loop for 10 ms and more.
 */
export async function mayHaveDateTag(path: string): Promise<boolean> {
  const file = await open(path, READ_WITHOUT_LINKS);
  try {
    return await mentionsDate(file, (await file.stat()).size);
  } finally {
    await file.close();
  }
}

async function mentionsDate(file: FileHandle, end: number): Promise<boolean> {
  let position = 0;
  for (let parts = 0; parts < MAX_PARTS; parts += 1) {
    if (position >= end) return false;
    const head = await readAt(file, position, 16);
    const type = head.toString('latin1', 4, 8);
    const length = head.readUInt32BE(0);
    const headLength = length === 1 ? 16 : 8;
    const whole = length === 1 ? Number(head.readBigUInt64BE(8)) : length || end - position;
    // Whatever isn't as it should be is for ffprobe to judge.
    if (whole < headLength) return true;
    if (type === 'moov') position += headLength;
    else {
      if (!WITHOUT_TAGS.has(type)) {
        if (whole > MAX_TAG_BYTES) return true;
        if (DATE_NAMES.test((await readAt(file, position, whole)).toString('latin1'))) return true;
      }
      position += whole;
    }
  }
  return true;
}

/** Zeros stand for what lies behind the end. */
async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length);
  await file.read(bytes, 0, length, position);
  return bytes;
}
