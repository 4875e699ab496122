/*
 * Pins down how LRC text is read and how it becomes WebVTT, without any files or ffmpeg. The first
 * half feeds sources to `parseLrc` and compares cues, word times and refusals. The second passes
 * parsed lyrics on to `exportLrcWebVtt` with media of 4000 milliseconds and compares whole
 * documents.
 */
import { expect, test } from 'vitest';
import { exportLrcWebVtt } from './export-web-vtt.ts';
import { parseLrc } from './parse-lrc.ts';

/**
 * Drops the times of words and the kind of timing, which have a test of their own.
 */
function timesAndTexts(source: string): readonly (readonly [number, ...string[]])[] {
  return parseLrc(source).cues.map(({ startMs, lines }) => [startMs, ...lines]);
}

// One to three decimals all mean fractions of a second, so three spellings of 12.3 seconds share a
// cue. A positive offset makes lyrics earlier: 1000 - 1500 = -500, and a negative start is kept.
// The greatest time is 1440 minutes, 86,400,000 milliseconds.
test.each([
  ['[00:12.3]a\n[00:12.30]b\n[00:12.300]c', [[12_300, 'a', 'b', 'c']]],
  [
    '\uFEFF[ar:Someone]\r\n\r  [0:12]Hey \u3000\r[1440:00.000]',
    [
      [12_000, 'Hey'],
      [86_400_000, ''],
    ],
  ],
  [
    '[00:05.00] [00:01.00]\tHey',
    [
      [1000, 'Hey'],
      [5000, 'Hey'],
    ],
  ],
  ['[00:01.00][Chorus] Hey', [[1000, '[Chorus] Hey']]],
  [
    '[00:01.00]Hey\n[offset:+1500]\n[00:02]you',
    [
      [-500, 'Hey'],
      [500, 'you'],
    ],
  ],
  ['[OFFSET: -500 ]\n[00:01]Hey', [[1500, 'Hey']]],
  // Next line is no white space here.
  ['[00:01]\u0085', [[1000, '\u0085']]],
])('reads %j', (source, expected) => {
  expect(timesAndTexts(source)).toEqual(expected);
});

// The offset moves words as well as lines: 1500 - 500 = 1000. The blank at the end is trimmed from
// the line but stays in the timed part.
test('words keep their times, and a plain line among them makes the timing mixed', () => {
  const words = '[offset:500]\n[00:01.00]<00:01.00>Hel<00:01.50>lo ';
  expect(parseLrc(words)).toMatchObject({
    timing: 'enhanced',
    cues: [
      {
        startMs: 500,
        lines: ['Hello'],
        timedParts: [
          [
            { type: 'time', timeMs: 500 },
            { type: 'text', text: 'Hel' },
            { type: 'time', timeMs: 1000 },
            { type: 'text', text: 'lo ' },
          ],
        ],
      },
    ],
  });
  // A timestamp without text is no plain line, so the timing stays enhanced.
  expect(parseLrc(`${words}\n[00:09]`).timing).toBe('enhanced');
  expect(parseLrc(`${words}\n[00:09]you`).timing).toBe('mixed');
});

// The long sources are each built to meet one limit. Seventeen lines of 600 timestamps have 3600
// characters each, fewer than the 4097 that are refused as too long, but 10,200 timestamps in all.
test.each([
  ['', 'LRC contains no timed lyric lines.'],
  ['[ti:Song]   ', 'LRC contains no timed lyric lines.'],
  ['\n[0:1.00]', 'Invalid LRC timestamp on line 2.'],
  ['[00:12:34]Hey', 'Invalid LRC timestamp on line 1.'],
  ['[ar:Someone] Hey', 'Invalid LRC timestamp on line 1.'],
  ['[00:01.00][ar:Someone]', 'Invalid LRC timestamp on line 1.'],
  ['[00:01.00] [7]', 'Invalid LRC timestamp on line 1.'],
  ['[Chorus]', 'Invalid LRC timestamp on line 1.'],
  ['Hey', 'LRC line 1 has no timestamp.'],
  ['[00:60.00]', 'LRC timestamp on line 1 is out of range.'],
  ['[1440:00.001]', 'LRC timestamp on line 1 is out of range.'],
  ['[offset:1.5]', 'Invalid or repeated LRC offset on line 1.'],
  ['[offset:1]\n[offset:1]', 'Invalid or repeated LRC offset on line 2.'],
  ['[offset:-86400001]', 'LRC offset on line 1 exceeds the limit.'],
  ['[00:01][00:02]<00:01>Hi', 'Enhanced LRC on line 1 has ambiguous multiple line timestamps.'],
  ['[00:01]<00:1>Hi', 'Invalid enhanced LRC timestamp on line 1.'],
  ['[00:01]<00:00.5>Hi', 'Enhanced LRC timestamp on line 1 is out of order or range.'],
  [' '.repeat(4097), 'LRC line 1 exceeds the length limit.'],
  ['[0:00]'.repeat(600).concat('\n').repeat(17), 'LRC has too many timestamped lines.'],
  [' \n'.repeat(600_000), 'LRC text is missing or exceeds the size limit.'],
])('refuses %j', (source, sentence) => {
  expect(() => parseLrc(source)).toThrow(sentence);
});

// In the second case the offset gives starts of -3000, -1000 and 1000: `one` is over before the
// media begins, and `two` is cut to start at 0. An empty line ends the cue before it but shows
// nothing itself; beside another line it keeps its row as `&nbsp;`.
test.each([
  [
    '[00:01]A < B & C\n[00:02.5]\n[00:03]you\n[00:03]',
    '00:00:01.000 --> 00:00:02.500\nA &lt; B &amp; C\n\n00:00:03.000 --> 00:00:04.000\nyou\n&nbsp;\n\n',
  ],
  [
    '[offset:3000]\n[00:00]one\n[00:02]two\n[00:04]three',
    '00:00:00.000 --> 00:00:01.000\ntwo\n\n00:00:01.000 --> 00:00:04.000\nthree\n\n',
  ],
  ['[00:01]one\n[00:04]two', '00:00:01.000 --> 00:00:04.000\none\n\n'],
])('shows %j while the media of four seconds plays', (source, cues) => {
  expect(exportLrcWebVtt(parseLrc(source), 4000)).toBe(`WEBVTT\n\n${cues}`);
});

// An empty line at 0 and a text that starts just as the media ends leave no cue, hence null.
test('lyrics outside the media, and texts that could break the document, give none', () => {
  expect(exportLrcWebVtt(parseLrc('[00:00]\n[00:04]late'), 4000)).toBeNull();
  // Gives a function, since `toThrow` has to make the call itself.
  const refusal = (source: string) => () => exportLrcWebVtt(parseLrc(source), 4000);
  for (const text of ['a\u2028b', 'a\0b', 'a\u0085b', 'a\uD800b']) {
    expect(refusal(`[00:01]${text}`)).toThrow('Invalid or excessive LRC lyric text.');
  }
  // The source has only about 20,000 characters, but each text counts once for each of its 500
  // timestamps: 5 * 500 * 500 = 1,250,000, above the limit of 1,048,576.
  expect(refusal(`${'[00:01]'.repeat(500)}${'a'.repeat(500)}\n`.repeat(5))).toThrow('Invalid or excessive');
  // The form feed is trimmed from the line, which passes, but remains in the timed part, so this
  // needs the check of the parts.
  expect(refusal('[00:01]<00:01>a\f')).toThrow('Invalid enhanced LRC text.');
});
