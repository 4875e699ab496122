import { hash } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ReadyThread } from '../../machine/ready-thread.ts';
import { type Chunk, makeKit, oggPage } from './kit.fixture.ts';
import type { KitAnswer, KitOrder } from './kit-worker.ts';
import { readKit } from './read-kit.ts';

const TIMING = Buffer.from(
  '\ufeff<karaoke duration="9"><files><file index="3" label="ld_Ana.ogg"/></files><page/></karaoke>',
);
const VORBIS = oggPage('\x01vorbis');
const OPUS = oggPage('OpusHead');
const png = (bytes: number) => Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), Buffer.alloc(bytes)]);
const WHOLE: readonly Chunk[] = [
  [9, OPUS.subarray(0, 3)],
  [3, VORBIS],
  [1, TIMING],
  [9, OPUS.subarray(3)],
  [7, png(1)],
  [8, Buffer.from('something else')],
];

test('a thread reads a kit whose parts lie among each other', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kit-'));
  const thread = new ReadyThread<KitOrder, KitAnswer>(new URL('./kit-worker.ts', import.meta.url), null);
  const order = { path: join(folder, 'song.kit'), largest: 1_000_000 };
  try {
    writeFileSync(order.path, makeKit(WHOLE));
    const answer = await thread.ask(order, null);
    if ('trouble' in answer) throw new Error(answer.trouble);
    const { kit, fingerprint } = answer;
    expect(fingerprint).toBe(hash('sha256', makeKit(WHOLE)));
    expect(kit.lyrics.durationSeconds).toBe(9);
    expect(kit.stems.map(({ data, ...stem }) => ({ ...stem, data: Buffer.from(data) }))).toEqual([
      { id: 3, role: 'lead', voice: 'Ana', data: VORBIS },
      { id: 9, role: 'other', voice: null, data: OPUS },
    ]);
    writeFileSync(order.path, makeKit(WHOLE).subarray(0, -1));
    expect(await thread.ask(order, null)).toEqual({ trouble: 'invalid-container' });
  } finally {
    await thread.end();
    rmSync(folder, { recursive: true });
  }
});

const song = (...others: readonly Chunk[]) => makeKit([[1, TIMING], ...others]);
const stems = (count: number) => song(...Array.from({ length: count }, (_, index) => [index + 2, VORBIS] as const));
test.each([
  ['invalid-container', 'no kit', Buffer.from('<karaoke/>')],
  ['invalid-container', 'nothing but an index', makeKit([], { 1: 1 })],
  ['invalid-container', 'no timing', makeKit([[2, VORBIS]])],
  ['invalid-container', 'more behind it', Buffer.concat([song([2, VORBIS]), Buffer.alloc(3)])],
  [
    'invalid-container',
    'a member longer than it says',
    makeKit(
      [
        [1, TIMING],
        [2, VORBIS],
      ],
      { 2: 5 },
    ),
  ],
  [
    'invalid-container',
    'a member shorter than it says',
    makeKit(
      [
        [1, TIMING],
        [2, VORBIS],
      ],
      { 2: 40 },
    ),
  ],
  ['invalid-container', 'sizes that the file can’t hold', makeKit([[1, TIMING]], { 2: 200_000_000 })],
  ['container-limit', 'a huge member', makeKit([[1, TIMING]], { 2: 300_000_000 })],
  ['container-limit', '65 members', song(...Array.from({ length: 64 }, (_, id) => [id + 2, VORBIS] as const))],
  ['container-limit', '33 stems', stems(33)],
  ['container-limit', 'too many pictures', song([2, png(9 << 20)], [3, png(9 << 20)], [4, VORBIS])],
  [
    'timing-limit',
    'a huge timing',
    makeKit([
      [1, Buffer.alloc((8 << 20) + 1, ' ')],
      [2, VORBIS],
    ]),
  ],
  [
    'invalid-timing',
    'a timing that is no text',
    makeKit([
      [1, Buffer.from([0x80])],
      [2, VORBIS],
    ]),
  ],
  ['unsupported-audio', 'nothing to hear', song([2, png(1)])],
  ['unsupported-audio', 'another codec', song([2, oggPage('\x7fFLAC')])],
  ['unsupported-audio', 'a stem without its beginning', song([2, oggPage('OpusHead', 0)])],
  ['unsupported-audio', 'a stem that ends at once', song([2, VORBIS.subarray(0, 30)])],
] as const)('%s: %s', (trouble, _, file) => {
  expect(() => readKit(file)).toThrow(expect.objectContaining({ trouble }));
});

test('32 stems are accepted', () => expect(readKit(stems(32)).stems).toHaveLength(32));
