/*
 * Runs stagePair on real files in a temporary folder, new for each test, and looks at the copies
 * or at the words of the refusal. The cases go from files beside each other, through wrong sizes
 * and kinds, to ZIP files built by zipOf. One test calls copyAsset directly, because it has to
 * change the source while the copy runs. The helpers take names relative to the folder that
 * beforeEach makes, so they work only inside a test.
 */
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Refusal } from '../../../shared/refusal.ts';
import { copyAsset } from './copy-asset.ts';
import { cdgDisc, type ZippedFile, zipOf } from './pairs.fixture.ts';
import { stagePair } from './stage-pair.ts';

const { signal } = new AbortController();
const MP3 = Buffer.from('sound');
const CDG = cdgDisc(1, [{ at: 0, fill: 1 }]);

let folder: string;
let staging: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'pairs-'));
  staging = join(folder, 'staging');
  mkdirSync(staging);
});
afterEach(() => rmSync(folder, { recursive: true }));

function stage(selected: string) {
  return stagePair(join(folder, selected), staging, signal);
}

function write(...names: readonly string[]): void {
  // Everything but a CDG gets the same few bytes, even an LRC: names and sizes matter here, not
  // what the lyrics say.
  for (const name of names) writeFileSync(join(folder, name), /\.cdg$/i.test(name) ? CDG : MP3);
}

// The chosen file settles what would be ambiguous otherwise: a.WAV is taken although a.mp3 also
// fits a.lrc. Copies get fixed names with the extension in lower case.
test.each([
  { files: ['Song.CDG', 'song.mp3', 'other.mp3'], selected: 'Song.CDG', staged: ['audio.mp3', 'lyrics.cdg'] },
  { files: ['Song.LRC', 'song.Mp3'], selected: 'song.Mp3', staged: ['audio.mp3', 'lyrics.lrc'] },
  { files: ['a.lrc', 'a.mp3', 'a.WAV'], selected: 'a.WAV', staged: ['audio.wav', 'lyrics.lrc'] },
  { files: ['a.lrc', 'a.cdg', 'a.mp3'], selected: 'a.cdg', staged: ['audio.mp3', 'lyrics.cdg'] },
])('$selected among $files', async ({ files, selected, staged }) => {
  write(...files);
  expect(await stage(selected)).toMatchObject({ metadataPath: join(folder, selected) });
  expect(readdirSync(staging)).toEqual(staged);
});

const NO_LRC_PAIR = 'Place a unique LRC and a matching audio file with the same name in the same folder.';
const NO_CDG_PAIR = 'A unique MP3 and CDG with the same name must be in the same folder.';

// The cases with a.lrc beside A.LRC, or a.mp3 beside A.MP3, need a file system that tells upper
// from lower case; elsewhere both names are one file and the pair is unique.
test.each([
  { files: ['a.lrc', 'a.mp3', 'a.wav'], selected: 'a.lrc', sentence: 'More than one matching audio file was found.' },
  { files: ['a.lrc', 'A.LRC', 'a.mp3'], selected: 'a.lrc', sentence: NO_LRC_PAIR },
  { files: ['a.wav'], selected: 'a.wav', sentence: NO_LRC_PAIR },
  { files: ['a.lrc', 'a.cdg', 'a.mp3'], selected: 'a.mp3', sentence: 'This MP3 has both LRC and CDG lyrics.' },
  { files: ['a.mp3'], selected: 'a.mp3', sentence: NO_CDG_PAIR },
  { files: ['a.cdg', 'a.mp3', 'A.MP3'], selected: 'a.cdg', sentence: NO_CDG_PAIR },
  { files: ['a.txt'], selected: 'a.txt', sentence: 'Choose a CDG, MP3 or ZIP file.' },
])('$selected among $files is refused', async ({ files, selected, sentence }) => {
  write(...files);
  await expect(stage(selected)).rejects.toThrow(sentence);
});

test('files of the wrong size or kind are refused', async () => {
  write('a.mp3', 'b.mp3', 'c.mp3', 'c.lrc');
  const outsideLimits = 'The pair must contain regular files within the import size limits.';
  // The name makes a pair, but the link is not a regular file, even though it leads to one.
  symlinkSync(join(folder, 'a.mp3'), join(folder, 'a.cdg'));
  await expect(stage('a.mp3')).rejects.toThrow(outsideLimits);
  writeFileSync(join(folder, 'b.cdg'), '');
  await expect(stage('b.mp3')).rejects.toThrow(outsideLimits);
  // Makes the file longer with zeros, to one byte more than 32 MiB, without writing them from
  // here.
  truncateSync(join(folder, 'b.cdg'), 32 * 1024 * 1024 + 1);
  await expect(stage('b.mp3')).rejects.toThrow(outsideLimits);
  // 25 bytes are within the limits but leave 1 over after a packet of 24, so this is refused only
  // after copying.
  truncateSync(join(folder, 'b.cdg'), 25);
  await expect(stage('b.mp3')).rejects.toThrow('CDG data must contain complete 24-byte packets.');
  // The last attempt left both copies behind, so the next pair starts with an empty folder.
  rmSync(staging, { recursive: true });
  mkdirSync(staging);
  truncateSync(join(folder, 'c.lrc'), 1024 * 1024 + 1);
  await expect(stage('c.lrc')).rejects.toThrow('Source pair is invalid or exceeds size limits.');
});

test('a file that changes while it is copied is refused', async () => {
  const source = join(folder, 'a.mp3');
  // Large enough that the copy is still running when the timer first appends.
  writeFileSync(source, Buffer.alloc(8 * 1024 * 1024));
  // Not awaited yet, so that the changes can begin. The limit of 256 MiB leaves room for the added
  // bytes: size can't be the reason for the refusal.
  const copied = copyAsset(source, join(staging, 'audio.mp3'), 2 ** 28, signal);
  const changing = setInterval(() => appendFileSync(source, 'x'), 1);
  // Which of the two it is depends on when the first append lands.
  await expect(copied).rejects.toThrow(/^Source changed (before|during) import\.$/);
  clearInterval(changing);
});

/**
 * The names of the two defaults differ in case, in the folder too, so each test that uses both
 * also needs pairing to ignore case.
 */
const mp3 = (name = 'Songs/Ann - One.MP3', claims: ZippedFile['claims'] = {}) => ({ name, content: MP3, claims });
const cdg = (name = 'songs/ann - one.cdg', claims: ZippedFile['claims'] = {}) => ({ name, content: CDG, claims });

test('a ZIP gives its one pair, and the name that tells the song', async () => {
  // With the four entries below these make 1,000, the most that is accepted: the table further
  // down has 1,001 refused.
  const notes = Array.from({ length: 996 }, (_, index) => ({ name: `notes/${index}`, content: MP3 }));
  // These notes match each other by name, so they would count as a second pair if they weren't
  // passed over.
  const ofMac = [mp3('__MACOSX/Zoë/._Ann - Één.MP3'), cdg('__MACOSX/zoë/._ann - één.cdg')];
  const pair = [mp3('Zoë/Ann - Één.MP3'), cdg('zoë/ann - één.cdg')];
  writeFileSync(join(folder, 'disc.zip'), zipOf([...notes, ...ofMac, ...pair]));
  expect(await stage('disc.zip')).toMatchObject({ metadataPath: join(folder, 'Zoë/Ann - Één.MP3') });
  expect(readFileSync(join(staging, 'lyrics.cdg'))).toEqual(CDG);
  expect(readFileSync(join(staging, 'audio.mp3'))).toEqual(MP3);
});

const UNSAFE = 'ZIP contains an unsafe path or symbolic link.';
const NOT_ONE_PAIR = 'ZIP must contain exactly one matching MP3/CDG pair in the same directory.';
const UNUSABLE = 'ZIP uses encryption, unsupported compression or exceeds import size limits.';
const DAMAGED_ENTRY = 'ZIP entry failed its integrity check.';
const text = (name: string, claims: ZippedFile['claims'] = {}) => ({ name, content: MP3, claims });

// The unsafe entries come with a good pair, so that only they can be the reason. The wrong sizes
// keep to steps of 24 bytes, so the check of whole packets can't be what refuses them.
test.each([
  ['a way out', [mp3(), cdg(), text('../x.mp4')], UNSAFE],
  ['a way out by backslashes', [mp3(), cdg(), text('..\\x.mp4')], UNSAFE],
  ['an absolute path', [mp3(), cdg(), text('/x')], UNSAFE],
  ['a drive', [mp3(), cdg(), text('c:x')], UNSAFE],
  ['a link', [mp3(), cdg(), text('x', { attributes: 0xa1ff0000 })], UNSAFE],
  ['1,001 entries', [mp3(), cdg(), ...Array(999).fill(text('x'))], 'ZIP has too many entries or import was cancelled.'],
  ['two pairs', [mp3(), cdg(), mp3('b.mp3'), cdg('b.cdg')], NOT_ONE_PAIR],
  ['a pair in two folders', [mp3('a/a.mp3'), cdg('b/a.cdg')], NOT_ONE_PAIR],
  ['a password', [mp3(undefined, { flags: 1 }), cdg()], UNUSABLE],
  ['another compression', [mp3(), cdg(undefined, { method: 14 })], UNUSABLE],
  ['too much data', [mp3(), cdg(undefined, { size: 32 * 1024 * 1024 + 1 })], UNUSABLE],
  ['a wrong checksum', [mp3(), cdg(undefined, { checksum: 1 })], DAMAGED_ENTRY],
  ['more data than declared', [mp3(), cdg(undefined, { size: 24 })], DAMAGED_ENTRY],
  ['less data than declared', [mp3(), cdg(undefined, { size: CDG.length + 24 })], DAMAGED_ENTRY],
])('a ZIP with %s is refused in our own words', async (_, files, sentence) => {
  writeFileSync(join(folder, 'disc.zip'), zipOf(files));
  // Given an error, toThrow compares the whole message; given a string, it is content to find it
  // inside.
  await expect(stage('disc.zip')).rejects.toThrow(new Refusal(sentence));
});

test('what is no ZIP is refused in our own words', async () => {
  // These 40 bytes are more than the 22 of the smallest ZIP, so the text isn't refused for being
  // too short.
  writeFileSync(join(folder, 'disc.zip'), 'no ZIP at all, and long enough to be one');
  await expect(stage('disc.zip')).rejects.toThrow('The ZIP is damaged or of an unsupported kind.');
  truncateSync(join(folder, 'disc.zip'), 288 * 1024 * 1024 + 1);
  await expect(stage('disc.zip')).rejects.toThrow('Choose a regular ZIP smaller than 288 MiB.');
});
