import type { FileHandle } from 'node:fs/promises';
import type { MediaResponse } from '../../platform/platform.ts';
import { mediaRange } from './media-range.ts';

/** Few large reads: each one is a way through the thread pool. */
const READ_BYTES = 256 * 1024;

/** A player shows its first picture once the first answer has ended, and asks for the rest by itself. */
const PIECE_BYTES = 1_000_000;

export function emptyAnswer(status: number): MediaResponse {
  return { status, headers: {}, body: null };
}

/** What a "Range" header asks of an open file; null: no header. The answer takes the file over and closes it. */
export async function rangedAnswer(
  file: FileHandle,
  size: number,
  contentType: string,
  header: string | null,
): Promise<MediaResponse> {
  const range = mediaRange(header, size);
  if (!range) {
    await file.close();
    return { status: 416, headers: { 'Content-Range': `bytes */${size}` }, body: null };
  }
  const { start, partial } = range;
  const end = header?.endsWith('-') ? Math.min(range.end, start + PIECE_BYTES - 1) : range.end;
  return {
    status: partial ? 206 : 200,
    headers: {
      'Content-Type': contentType,
      'Accept-Ranges': 'bytes',
      'Content-Length': String(end - start + 1),
      'Cache-Control': 'no-store',
      ...(partial && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    },
    body: file.createReadStream({ start, end, highWaterMark: READ_BYTES }),
  };
}
