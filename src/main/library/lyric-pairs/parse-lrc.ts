/*
 * Turns LRC text into cues in order of time. A line that isn't blank is either a tag, which goes
 * into the metadata or sets the offset, or one or more times followed by text, which gives a timed
 * line for each of its times. Once the last line is read, the timed lines are sorted, put together
 * by equal time and shifted, so an offset tag works wherever it stands. The first error throws a
 * Refusal: a caller gets the whole text parsed or nothing.
 */
import { Refusal } from '../../../shared/refusal.ts';

export type LrcPart =
  /** Not trimmed: the parts of a line put together are its text. */
  { readonly type: 'text'; readonly text: string } | { readonly type: 'time'; readonly timeMs: number };

/** What appears at one moment. */
export interface LrcCue {
  /** Can be negative, by the offset. */
  readonly startMs: number;
  /** Empty text only ends what was shown before. */
  readonly lines: readonly string[];
  /** An entry for each line, null for one without times for its words. Null: no line has any. */
  readonly timedParts: readonly (readonly LrcPart[] | null)[] | null;
}

export type LrcTiming = 'line' | 'enhanced' | 'mixed';

export interface ParsedLrc {
  /** By the tag's key in lower case. */
  readonly metadata: ReadonlyMap<string, readonly string[]>;
  readonly offsetMs: number;
  /** "enhanced": each word has its time. "mixed": in some lines. */
  readonly timing: LrcTiming;
  readonly cues: readonly LrcCue[];
}

const MAX_SOURCE_CHARS = 1024 * 1024;
const MAX_LINE_CHARS = 4096;
const MAX_CUES = 10_000;
const MAX_TIME_MS = 24 * 60 * 60 * 1000;

const TAG = /^\[([a-z][\w-]*):([^\]]*)\]\s*$/i;
/**
 * Sticky like the two patterns below: a match must begin exactly at lastIndex. The patterns are
 * shared and keep that position between calls, so they go through matchAt, which sets it each
 * time.
 */
const LINE_TIME = /\[(\d{1,4}):(\d{2})(?:\.(\d{1,3}))?\]/y;
const WORD_TIME = /<(\d{1,4}):(\d{2})(?:\.(\d{1,3}))?>/y;
/**
 * The lookahead leaves the bracket for LINE_TIME, and spaces that no further time follows stay in
 * the text.
 */
const NEXT_LINE_TIME = /\s*(?=\[\d)/y;
const LIKE_A_TIME_OR_TAG = /^\[(?:\d|[a-z][\w-]*:)/i;

interface TimedLine {
  readonly timeMs: number;
  readonly text: string;
  readonly parts: readonly LrcPart[] | null;
}

/** Reads timed lyrics. Whatever it doesn't understand is refused with the number of its line. */
export function parseLrc(source: string): ParsedLrc {
  if (source.length > MAX_SOURCE_CHARS) throw new Refusal('LRC text is missing or exceeds the size limit.');
  const metadata = new Map<string, string[]>();
  const entries: TimedLine[] = [];
  // Null tells "none yet" from an offset of 0, so a second tag is refused even after [offset:0].
  let offsetMs: number | null = null;
  for (const [index, written] of source
    .replace(/^\uFEFF/, '')
    .split(/\r\n|\r|\n/)
    .entries()) {
    const number = index + 1;
    if (written.length > MAX_LINE_CHARS) throw new Refusal(`LRC line ${number} exceeds the length limit.`);
    const line = written.trimStart();
    if (line === '') continue;
    // A tag's key begins with a letter and nothing may follow its bracket, so [00:12.00] goes on
    // to timedLines.
    const [, key, value] = TAG.exec(line) ?? [];
    if (key === undefined || value === undefined) {
      entries.push(...timedLines(line, number));
      if (entries.length > MAX_CUES) throw new Refusal('LRC has too many timestamped lines.');
    } else if (key.toLowerCase() === 'offset') {
      if (offsetMs !== null) throw new Refusal(`Invalid or repeated LRC offset on line ${number}.`);
      offsetMs = offsetOf(value.trim(), number);
    } else {
      const name = key.toLowerCase();
      metadata.set(name, [...(metadata.get(name) ?? []), value.trim()]);
    }
  }
  if (entries.length === 0) throw new Refusal('LRC contains no timed lyric lines.');
  return { metadata, offsetMs: offsetMs ?? 0, timing: timingOf(entries), cues: cuesOf(entries, offsetMs ?? 0) };
}

function offsetOf(value: string, line: number): number {
  // Number alone would take an empty value as 0 and also accept 1e3 or 0x10.
  if (!/^[+-]?\d+$/.test(value)) throw new Refusal(`Invalid or repeated LRC offset on line ${line}.`);
  const offsetMs = Number(value);
  if (Math.abs(offsetMs) > MAX_TIME_MS) throw new Refusal(`LRC offset on line ${line} exceeds the limit.`);
  return offsetMs;
}

/** The same text can appear at several times. */
function timedLines(line: string, number: number): readonly TimedLine[] {
  if (!line.startsWith('[')) throw new Refusal(`LRC line ${number} has no timestamp.`);
  const times: number[] = [];
  let end = 0;
  // Starts at 0, so the first time is required; later ones are optional. "[00:01.00] [00:05.00]la"
  // gives 1000 and 5000: the first match ends at 10, the next begins at 11 and ends at 21, and
  // "la" is left.
  for (let next: number | null = 0; next !== null; next = endOfMatch(NEXT_LINE_TIME, line, end)) {
    const time = matchAt(LINE_TIME, line, next);
    if (time === null) throw new Refusal(`Invalid LRC timestamp on line ${number}.`);
    const timeMs = millisecondsOf(time);
    if (timeMs === null) throw new Refusal(`LRC timestamp on line ${number} is out of range.`);
    times.push(timeMs);
    end = next + time[0].length;
  }
  const rest = line.slice(end);
  if (LIKE_A_TIME_OR_TAG.test(rest)) throw new Refusal(`Invalid LRC timestamp on line ${number}.`);

  // A digit and a colon must follow the "<", so a text with "<3" remains an ordinary line.
  if (!/<\d+:/.test(rest)) return times.map((timeMs) => ({ timeMs, text: rest.trim(), parts: null }));
  const [timeMs, ...others] = times;
  if (timeMs === undefined || others.length > 0) {
    throw new Refusal(`Enhanced LRC on line ${number} has ambiguous multiple line timestamps.`);
  }
  const parts = partsOf(rest, timeMs, number);
  const text = parts.map((part) => (part.type === 'text' ? part.text : '')).join('');
  return [{ timeMs, text: text.trim(), parts }];
}

function partsOf(text: string, lineMs: number, number: number): readonly LrcPart[] {
  const parts: LrcPart[] = [];
  const addText = (start: number, end: number) => {
    if (end > start) parts.push({ type: 'text', text: text.slice(start, end) });
  };
  let end = 0;
  // Word times may be equal but not go back, and the first can't be before the time of its line.
  let earliestMs = lineMs;
  // Looser than WORD_TIME on purpose of the check below: "<00:1>" is found here and then refused,
  // not shown as text.
  for (const { index } of text.matchAll(/<\d+:/g)) {
    const time = matchAt(WORD_TIME, text, index);
    if (time === null) throw new Refusal(`Invalid enhanced LRC timestamp on line ${number}.`);
    const timeMs = millisecondsOf(time);
    if (timeMs === null || timeMs < earliestMs) {
      throw new Refusal(`Enhanced LRC timestamp on line ${number} is out of order or range.`);
    }
    addText(end, index);
    parts.push({ type: 'time', timeMs });
    earliestMs = timeMs;
    end = index + time[0].length;
  }
  addText(end, text.length);
  return parts;
}

function matchAt(pattern: RegExp, text: string, index: number): RegExpExecArray | null {
  pattern.lastIndex = index;
  return pattern.exec(text);
}

function endOfMatch(pattern: RegExp, text: string, index: number): number | null {
  const match = matchAt(pattern, text, index);
  // An empty match at 0 gives 0, so callers must compare with null.
  return match && index + match[0].length;
}

/** Null: there is no such time. */
function millisecondsOf([, minutes, seconds, fraction = '']: RegExpExecArray): number | null {
  // Padding makes the fraction milliseconds: ".5" is 500 and ".05" is 50, so 01:02.5 gives 60,000
  // + 2,000 + 500 = 62,500.
  const timeMs = Number(minutes) * 60_000 + Number(seconds) * 1000 + Number(fraction.padEnd(3, '0'));
  return Number(seconds) < 60 && timeMs <= MAX_TIME_MS ? timeMs : null;
}

function timingOf(entries: readonly TimedLine[]): LrcTiming {
  if (entries.every(({ parts }) => parts === null)) return 'line';
  // Lines without text don't count: an empty one that ends the last words leaves the timing
  // "enhanced".
  return entries.some(({ parts, text }) => parts === null && text !== '') ? 'mixed' : 'enhanced';
}

/** A positive offset shows everything earlier. */
function cuesOf(entries: readonly TimedLine[], offsetMs: number): readonly LrcCue[] {
  const together = new Map<number, TimedLine[]>();
  // The sort is stable and a Map keeps its order of insertion, so cues ascend and lines of the
  // same moment stay as written.
  for (const entry of entries.toSorted((one, other) => one.timeMs - other.timeMs)) {
    const lines = together.get(entry.timeMs);
    if (lines) lines.push(entry);
    else together.set(entry.timeMs, [entry]);
  }
  // Words move along with their cue: with an offset of 200, a word at 5000 comes at 4800.
  const shifted = (part: LrcPart) => (part.type === 'time' ? { ...part, timeMs: part.timeMs - offsetMs } : part);
  return Array.from(together, ([timeMs, lines]) => ({
    startMs: timeMs - offsetMs,
    lines: lines.map(({ text }) => text),
    timedParts: lines.every(({ parts }) => parts === null)
      ? null
      : lines.map(({ parts }) => parts?.map(shifted) ?? null),
  }));
}
