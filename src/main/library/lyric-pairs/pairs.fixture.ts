import { execFileSync } from 'node:child_process';
import { crc32, deflateRawSync } from 'node:zlib';

const PACKETS_PER_SECOND = 300;

/** What a disc does from a moment on, in seconds. */
export type DiscStep =
  | { readonly at: number; readonly fill: number }
  /** Red, green and blue from 0 to 15 for each colour, from the first on. */
  | { readonly at: number; readonly colours: readonly (readonly [number, number, number])[] }
  /** From 0 to 63 for each colour, from the first on. */
  | { readonly at: number; readonly transparency: readonly number[] }
  /** A filled box, in tiles of 6 by 12 pixels on a screen of 50 by 18. */
  | {
      readonly at: number;
      readonly colour: number;
      readonly column: number;
      readonly row: number;
      readonly columns: number;
      readonly rows: number;
    };

/** A CD+G disc. Nothing but empty packets follows its last step. */
export function cdgDisc(seconds: number, steps: readonly DiscStep[]): Buffer {
  const disc = Buffer.alloc(Math.round(seconds * PACKETS_PER_SECOND) * 24);
  let next = 0;
  for (const step of steps) {
    next = Math.max(next, Math.round(step.at * PACKETS_PER_SECOND));
    for (const [instruction, ...data] of packetsOf(step)) {
      disc.set([9, instruction ?? 0, 0, 0, ...data], next * 24);
      next += 1;
    }
  }
  return disc;
}

function packetsOf(step: DiscStep): readonly (readonly number[])[] {
  if ('fill' in step) return [[1, step.fill, 0]];
  if ('transparency' in step) return [[28, ...step.transparency]];
  if ('colours' in step) {
    const entries = step.colours.flatMap(([red, green, blue]) => [
      (red << 2) | (green >> 2),
      ((green & 3) << 4) | blue,
    ]);
    return [
      [30, ...entries.slice(0, 16)],
      [31, ...entries.slice(16)],
    ];
  }
  const { colour, column, row, columns, rows } = step;
  return Array.from({ length: columns * rows }, (_, tile) => {
    const place = [row + Math.floor(tile / columns), column + (tile % columns)];
    return [6, colour, colour, ...place, ...Array<number>(12).fill(0)];
  });
}

/** Writes a tone; the extension says in which format. */
export function writeTone(path: string, seconds: number, frequency = 440): void {
  const input = ['-f', 'lavfi', '-i', `sine=frequency=${frequency}:duration=${seconds}`];
  execFileSync('ffmpeg', ['-v', 'error', ...input, '-ac', '1', '-b:a', '32k', path]);
}

export interface ZippedFile {
  readonly name: string;
  readonly content: Buffer;
  /** What the ZIP says of it, where that isn't true. */
  readonly claims?: Partial<Readonly<Record<'flags' | 'method' | 'checksum' | 'size' | 'attributes', number>>>;
}

export function zipOf(files: readonly ZippedFile[]): Buffer {
  const entries: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, content, claims = {} } of files) {
    const { flags = 0, method = 8, checksum = crc32(content), size = content.length, attributes = 0 } = claims;
    const packed = deflateRawSync(content);
    const fileName = Buffer.from(name);
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0);
    common.writeUInt16LE(flags, 2);
    common.writeUInt16LE(method, 4);
    common.writeUInt32LE(checksum, 10);
    common.writeUInt32LE(packed.length, 14);
    common.writeUInt32LE(size, 18);
    common.writeUInt16LE(fileName.length, 22);
    const rest = Buffer.alloc(14);
    rest.writeUInt32LE(attributes, 6);
    rest.writeUInt32LE(offset, 10);
    entries.push(Buffer.from('PK\x03\x04'), common, fileName, packed);
    directory.push(Buffer.from('PK\x01\x02\x14\x03'), common, rest, fileName);
    offset += 4 + common.length + fileName.length + packed.length;
  }
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06');
  end.writeUInt16LE(files.length, 8);
  end.writeUInt16LE(files.length, 10);
  end.writeUInt32LE(Buffer.concat(directory).length, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...entries, ...directory, end]);
}
