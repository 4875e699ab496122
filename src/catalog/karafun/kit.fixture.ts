/** Of the file of a kit: the number of its member, and a part of the content. */
export type Chunk = readonly [id: number, data: Buffer];

/** A kit with these chunks in this order. `sizes`: what its index says, where that isn't the truth. */
export function makeKit(chunks: readonly Chunk[], sizes: Readonly<Record<number, number>> = {}): Buffer {
  const real = new Map<number, number>();
  for (const [id, data] of chunks) real.set(id, (real.get(id) ?? 0) + data.length);
  const named = new Map([...real, ...Object.entries(sizes).map(([id, size]) => [Number(id), size] as const)]);
  const head = (id: number, size: number, rest: string) => {
    const bytes = Buffer.alloc(5);
    bytes.writeUInt8(id);
    bytes.writeUInt32BE(size, 1);
    return Buffer.concat([bytes, Buffer.from(rest)]);
  };
  return Buffer.concat([
    Buffer.from([0x01, 0xce, 0xd7, named.size]),
    ...[...named].map(([id, size]) => head(id, size, '')),
    ...chunks.flatMap(([id, data]) => [head(id, data.length, 'any '), data]),
  ]);
}

/** The first page of an Ogg file. */
export function oggPage(codec: string, flags = 2): Buffer {
  const body = Buffer.from(codec, 'latin1');
  const head = Buffer.alloc(28);
  head.write('OggS');
  head.writeUInt8(flags, 5);
  head.writeUInt8(1, 26);
  head.writeUInt8(body.length, 27);
  return Buffer.concat([head, body]);
}

export const cueText = (seconds: number) => `${new Date(seconds * 1000).toISOString().slice(11, 23).replace('.', ',')}`;

/** Words, each of syllables with their start and end. */
export function timedLine(words: readonly (readonly (readonly [string, number, number])[])[], inside = ''): string {
  const syllable = ([text, start, end]: readonly [string, number, number]) =>
    `<syllabe><start>${cueText(start)}</start><end>${cueText(end)}</end><text>${text}</text></syllabe>`;
  return `<line>${inside}${words.map((word) => `<word>${word.map(syllable).join('')}</word>`).join('')}</line>`;
}
