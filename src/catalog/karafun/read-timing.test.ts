/*
 * Runs readTiming, parseCue and stemLabelOf on small documents and compares the whole outcome, so
 * the tests cover the XML reader together with the rules for lyrics. The helpers nest: page wraps
 * a line, karaoke wraps pages, and read goes on to the lyrics. The later tables hold refused
 * input, each with the trouble its KitError must carry, and inputs that lie exactly on or just
 * past a limit.
 */
import { expect, test } from 'vitest';
import { timedLine } from './kit.fixture.ts';
import { parseCue, readTiming, stemLabelOf } from './read-timing.ts';

/**
 * The words run from second 1 to second 4, and the times expected below are worked out from these
 * two ends.
 */
const LINE = timedLine([
  [
    ['Hel', 1, 2],
    ['lo', 2, 3],
  ],
  [['world', 3, 4]],
]);
const karaoke = (inside: string, attributes = 'duration="180"') => `<karaoke ${attributes}>${inside}</karaoke>`;
/**
 * An omitted second argument means a duration of 180, while an empty string leaves the attribute
 * out.
 */
const read = (inside: string, attributes?: string) => readTiming(karaoke(inside, attributes)).lyrics;
const page = (attributes: string, inside = LINE) => `<page ${attributes}>${inside}</page>`;

// The first page fades, so it lasts from 10 to 20 + 1 = 21. The second has no fades and takes its
// times from its words: 1 - 0.5 = 0.5 and 4 + 1 = 5. Track 0 comes first in the list of tracks, so
// its page is the first singer's although it stands second.
test('a song for two, with a count-in', () => {
  const document = `<kit><files>
      <file index="2" label="stems/INS.ogg"/><file index="4" label="ld_Ana.ogg"/><file index="5" label="ld_Bo.ogg"/>
    </files><k:karaoke duration="180">
      <kfntracks><kfntrack id="0" file_index="4" caption=" Anička "/><kfntrack id="1" file_index="5"/></kfntracks>
      <page kfntrackid="1" activecolor="0eb7ffcc">
        <fadeinstart>00:00:10,000</fadeinstart><fadeinduration>00:00:00,500</fadeinduration>
        <fadeoutstart>00:00:20,000</fadeoutstart><fadeoutduration>00:00:01,000</fadeoutduration>
        ${timedLine([[['سلام', 11, 12]]], '<position x="600" y="40" width="100" height="400"/><progressivebar x="9"><start>00:00:10,250</start></progressivebar>')}
      </page>
      <page kfntrackid="0" activecolor="#ff0000" isrighttoleft="1">${LINE}</page>
      <silence step="00:00:00,500" count="3" activecolor="ff0000"><start>00:00:05,000</start><end>00:00:07,000</end></silence>
      <silence activecolor="0eb7ff"/>
    </k:karaoke></kit>`;
  const { lyrics, stems } = readTiming(document);
  // Track 1 has no caption, so "Bo" comes from the file's name; "Anička" is a caption, trimmed,
  // and wins over "Ana".
  expect(stems).toEqual(
    new Map([
      [2, { role: 'instrumental', voice: null }],
      [4, { role: 'lead', voice: 'Anička' }],
      [5, { role: 'lead', voice: 'Bo' }],
    ]),
  );
  // The box reaches 600 + 100 = 700 and 40 + 400 = 440, beyond the smallest bounds of 640 by 360.
  expect(lyrics).toMatchObject({
    durationSeconds: 180,
    bounds: { x: 0, y: 0, width: 700, height: 440 },
    pages: [
      {
        startSeconds: 10,
        endSeconds: 21,
        isFirstSingers: false,
        sungColor: '#0EB7FF',
        unsungColor: null,
        rightToLeft: false,
        lines: [{ leadIn: { x: 9, startSeconds: 10.25 }, syllables: [{ text: 'سلام', startSeconds: 11 }] }],
      },
      {
        startSeconds: 0.5,
        endSeconds: 5,
        isFirstSingers: true,
        rightToLeft: true,
        lines: [{ box: null, leadIn: null, syllables: [{ text: 'Hel' }, { text: 'lo' }, { text: ' world' }] }],
      },
    ],
    countIns: [{ startSeconds: 5, stepSeconds: 0.5, steps: 3, isFirstSingers: true }, { isFirstSingers: false }],
  });
});

test('without tracks the first colour is the first singer’s, as is what has none', () => {
  // The second and the fourth differ only in case and must count as one colour.
  const pages = ['', 'activecolor="00ff00"', 'activecolor="0000ff"', 'activecolor="00FF00"'].map((each) => page(each));
  expect(read(pages.join('')).pages.map((each) => each.isFirstSingers)).toEqual([true, true, false, true]);
});

test('a song that doesn’t say how long it is ends two seconds after its words', () => {
  // The last syllable ends at 4, and 4 + 2 = 6. With neither a duration nor words, as in the next
  // case, there is nothing to go by.
  expect(read(page(''), 'duration="0"').durationSeconds).toBe(6);
  expect(() => read('', '')).toThrow();
});

// Exactly 24 hours is the latest cue accepted, and hours may have three digits.
test.each([
  ['', 0],
  [' 01:02:03,450 ', 3723.45],
  ['024:00:00,000', 86_400],
])('the cue %j', (text, seconds) => expect(parseCue(text)).toBe(seconds));

// The first three break the pattern; the last fits it, but is a millisecond past 24 hours.
test.each(['1:02:03,456', '01:02:03.456', '01:60:00,000', '024:00:00,001'])('%j is no cue', (text) => {
  expect(() => parseCue(text)).toThrow('invalid or unsupported');
});

// "instrumental.ogg" is no "ins", because neither an underscore nor the end of the name follows
// those letters.
test.each([
  ['bv_Alto.ogg', '', 'backing', 'Alto'],
  ['LD.ogg', ' ', 'lead', null],
  ['C:\\a\\ld_x.y.ogg', ' Ana', 'lead', 'Ana'],
  ['instrumental.ogg', 'Ana', 'other', null],
  ['', '', 'other', null],
])('the file %j with the caption %j', (label, caption, role, voice) => {
  expect(stemLabelOf(label, caption)).toEqual({ role, voice });
});

/**
 * The karaoke element is itself a level, hence one less inside it.
 */
const nested = (levels: number) => karaoke('<i>'.repeat(levels - 1) + '</i>'.repeat(levels - 1));
// The limits are passed by one: 41 levels, 8193 characters, 40,001 syllables. The last document is
// sound, but its trailing spaces take it over the size in bytes.
test.each([
  ['invalid-timing', '<lyrics/>'],
  ['invalid-timing', karaoke(page('activecolor="red"'))],
  ['invalid-timing', karaoke(page('isrighttoleft="true"'))],
  ['invalid-timing', karaoke(page('kfntrackid="7.5"'))],
  ['invalid-timing', karaoke('', 'duration="-1"')],
  ['invalid-timing', karaoke('', 'duration="0x10"')],
  ['invalid-timing', karaoke(page('', timedLine([[['a', 2, 1]]])))],
  ['invalid-timing', karaoke(page('', timedLine([], '<position/><position/>')))],
  ['invalid-timing', karaoke('<kfntracks><kfntrack id="1"/><kfntrack id="1"/></kfntracks>')],
  ['invalid-timing', karaoke('<files><file index="1" label=" "/></files>')],
  ['invalid-timing', `<!DOCTYPE karaoke>${karaoke('')}`],
  ['timing-limit', nested(41)],
  ['timing-limit', karaoke(page('', timedLine([[['a'.repeat(8193), 1, 2]]])))],
  ['timing-limit', karaoke(page('', `<line><word>${'<syllabe/>'.repeat(40_001)}</word></line>`))],
  ['timing-limit', `${karaoke('')}${' '.repeat(8 * 1024 * 1024)}`],
])('%s', (trouble, document) => {
  expect(() => readTiming(document)).toThrow(expect.objectContaining({ trouble }));
});

test('forty levels are accepted', () => expect(() => readTiming(nested(40))).not.toThrow());

test('a document full of singers and pages is read at once', () => {
  // With the pages this makes 140,002 elements, still below the reader's 150,000. Comparing each
  // singer with each page would take 4.9 billion steps.
  const singers = Array.from({ length: 70_000 }, (_, id) => `<kfntrack id="${id}"/>`).join('');
  const start = process.threadCpuUsage();
  readTiming(karaoke(`<kfntracks>${singers}</kfntracks>${'<page/>'.repeat(70_000)}`));
  // In microseconds, so ten seconds of this thread's own computing.
  expect(process.threadCpuUsage(start).user).toBeLessThan(10_000_000);
});
