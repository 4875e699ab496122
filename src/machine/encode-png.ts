import { crc32, deflateSync } from 'node:zlib';

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
/** Eight bits for each of red, green, blue and alpha. */
const FORMAT = [8, 6, 0, 0, 0];

/** `pixels`: blue, green, red and alpha of each, row by row. `width`: in pixels. */
export function encodePng(width: number, pixels: Uint8Array): Buffer {
  const rowLength = width * 4;
  const height = pixels.length / rowLength;
  // Before each row stands how it is filtered: not at all.
  const rows = Buffer.alloc((rowLength + 1) * height);
  for (let y = 0; y < height; y += 1) {
    const start = y * (rowLength + 1) + 1;
    rows.set(pixels.subarray(y * rowLength, (y + 1) * rowLength), start);
    for (let place = start; place < start + rowLength; place += 4) {
      const blue = rows[place] ?? 0;
      rows[place] = rows[place + 2] ?? 0;
      rows[place + 2] = blue;
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set(FORMAT, 8);
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, content: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(type, 'latin1'), content]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(content.length);
  const sum = Buffer.alloc(4);
  sum.writeUInt32BE(crc32(named));
  return Buffer.concat([length, named, sum]);
}
