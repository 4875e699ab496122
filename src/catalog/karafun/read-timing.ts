/*
 * Turns the XML of a karaoke song into lyrics with times in seconds and into a label for each
 * audio file. readTiming parses the text, collects the tracks, labels the files with the help of
 * the tracks' captions, and leaves pages and count-ins to lyricsOf. Pages are first read as
 * drafts, because whose page it is can be decided only once all of them are known. Small readers
 * at the end fetch children, cues, numbers and colours; they give a missing value a default, but
 * throw a KitError for a wrong one.
 */
import type {
  CountIn,
  LyricBox,
  LyricFade,
  LyricLine,
  LyricPage,
  Lyrics,
  Syllable,
} from '../../domain/songs/lyrics.ts';
import type { Stem } from '../../domain/songs/stems.ts';
import { KitError } from './kit-error.ts';
import { childrenOf, localName, readXml, type XmlBounds, type XmlElement, XmlError } from './read-xml.ts';

export const LARGEST_TIMING_BYTES = 8 * 1024 * 1024;
/**
 * Holds for an attribute's value and, separately, for the whole text of a syllable.
 */
const LONGEST_TEXT = 8192;
const LONGEST_CUE = 32;
/**
 * For all pages of the song together.
 */
const MOST_SYLLABLES = 40_000;
const LONGEST_SECONDS = 24 * 60 * 60;
const FARTHEST = 1_000_000;
const HIGHEST_ID = 2 ** 31 - 1;
const XML: XmlBounds = {
  elements: 150_000,
  levels: 40,
  attributes: 64,
  nameLength: 256,
  valueLength: LONGEST_TEXT,
  instructions: 'ignored',
};

/**
 * Narrower than Number(), which would also take "0x10" as 16 or accept "Infinity".
 */
const NUMBER = /^[+-]?(?:\d+(?:\.\d+)?|\.\d+)(?:e[+-]?\d+)?$/i;
const CUE = /^(\d{2,3}):([0-5]\d):([0-5]\d),(\d{3})$/;
/**
 * An optional fourth pair of digits is accepted and dropped: "0eb7ffcc" gives 0eb7ff.
 */
const COLOR = /^#?([\da-f]{6})(?:[\da-f]{2})?$/i;

export type StemLabel = Pick<Stem, 'role' | 'voice'>;

export interface KaraFunTiming {
  readonly lyrics: Lyrics;
  /** By the number of the kit's member. */
  readonly stems: ReadonlyMap<number, StemLabel>;
}

/** The document in which KaraFun says when each syllable is sung, and what each file of the recording holds. */
export function readTiming(xml: string): KaraFunTiming {
  const root = readRoot(xml);
  // The element may be the root or a direct child of it; a prefix, as in "k:karaoke", doesn't
  // matter.
  const karaoke = localName(root.name) === 'karaoke' ? root : only(root, 'karaoke');
  if (!karaoke) throw new KitError('invalid-timing');
  const tracks = all(karaoke, 'kfntracks').flatMap((list) => all(list, 'kfntrack').map(trackOf));
  // Pages refer to tracks by id, so a repeated id would be ambiguous.
  if (new Set(tracks.map(({ id }) => id)).size < tracks.length) throw new KitError('invalid-timing');
  const stems = new Map<number, StemLabel>();
  // Looked up in the root, which is the karaoke element itself when nothing surrounds that.
  for (const file of all(root, 'files').flatMap((list) => all(list, 'file'))) {
    const id = wholeNumber(file, 'index', 255);
    const label = file.attributes.get('label') ?? '';
    if (id === null || stems.has(id) || label.trim() === '') throw new KitError('invalid-timing');
    // Several tracks may name one file; the first that has a caption counts.
    const track = tracks.find(({ fileIndex, caption }) => fileIndex === id && caption !== '');
    stems.set(id, stemLabelOf(label, track?.caption ?? ''));
  }
  return { lyrics: lyricsOf(karaoke, tracks), stems };
}

function readRoot(xml: string): XmlElement {
  // Checked before parsing, and in bytes of UTF-8, which can be more than the string's length.
  if (Buffer.byteLength(xml) > LARGEST_TIMING_BYTES) throw new KitError('timing-limit');
  try {
    return readXml(xml, XML);
  } catch (error) {
    if (!(error instanceof XmlError)) throw error;
    throw new KitError(error.reason === 'limit' ? 'timing-limit' : 'invalid-timing', error);
  }
}

/** The singers of a song, each with the file that has his voice. */
function trackOf(track: XmlElement) {
  // A track must have an id, but needs no file: then fileIndex is null and matches none.
  const id = wholeNumber(track, 'id', HIGHEST_ID);
  if (id === null) throw new KitError('invalid-timing');
  const caption = track.attributes.get('caption')?.trim() ?? '';
  return { id, caption, fileIndex: wholeNumber(track, 'file_index', 255) };
}

/** From names such as "bv_Alto.ogg". */
export function stemLabelOf(label: string, caption: string): StemLabel {
  // Both kinds of slash end a folder, and only the last extension goes: "C:\a\ld_x.y.ogg" becomes
  // "ld_x.y".
  const file = label.trim().replace(/^.*[/\\]/s, '');
  const name = file.replace(/\.[^.]*$/, '');
  const kind = /^(ins|bv|ld)(?:_|$)/i.exec(name)?.[1]?.toLowerCase();
  if (kind === undefined) return { role: 'other', voice: null };
  if (kind === 'ins') return { role: 'instrumental', voice: null };
  // Drops the two letters and the underscore. "LD" alone leaves nothing, so without a caption the
  // voice is null.
  return { role: kind === 'bv' ? 'backing' : 'lead', voice: caption.trim() || name.slice(3).trim() || null };
}

function lyricsOf(karaoke: XmlElement, tracks: readonly { readonly id: number }[]): Lyrics {
  let syllables = 0;
  // One counter is handed down to every line, so the limit can't be got round by spreading
  // syllables over pages.
  const count = () => {
    syllables += 1;
    if (syllables > MOST_SYLLABLES) throw new KitError('timing-limit');
  };
  const drafts = all(karaoke, 'page').map((page) => pageOf(page, count));
  // A set, so that the search through the tracks below stays quick with tens of thousands of both.
  const sungTracks = new Set(drafts.map(({ trackId }) => trackId));
  // The order of the tracks decides, not that of the pages; tracks without a page are passed over.
  // If no page names a listed track, the first id found on a page is used.
  const firstTrack = tracks.find(({ id }) => sungTracks.has(id))?.id;
  const trackOfFirst = firstTrack ?? drafts.find(({ trackId }) => trackId !== null)?.trackId ?? null;
  const firstColor = drafts.find(({ sungColor }) => sungColor !== null)?.sungColor;
  // Colours decide only if no page has a track. Pages with no colour, green, blue and green then
  // give true, true, false, true. Once there are tracks, a page without one isn't the first
  // singer's.
  const isFirstSingers = ({ trackId, sungColor }: PageDraft) =>
    trackOfFirst === null ? sungColor === null || sungColor === firstColor : trackId === trackOfFirst;
  // Count-ins are matched by colour alone, so they need the colour in which the first singer's
  // pages are sung.
  const colorOfFirst = drafts.find((page) => isFirstSingers(page) && page.sungColor !== null)?.sungColor ?? null;

  const pages = drafts.map((draft): LyricPage => {
    const { trackId: _, ...page } = draft;
    return { ...page, isFirstSingers: isFirstSingers(draft) };
  });
  const countIns = all(karaoke, 'silence').map((silence) => countInOf(silence, colorOfFirst));
  const end = latestEnd(pages.flatMap(({ lines }) => lines));
  // A duration that is missing, blank or 0 falls back to the last word's end plus two seconds.
  // That sum can pass 24 hours, which is why the limit is checked again.
  const durationSeconds = number(karaoke, 'duration', 0, LONGEST_SECONDS) || (end === null ? 0 : end + 2);
  if (durationSeconds === 0 || durationSeconds > LONGEST_SECONDS) throw new KitError('invalid-timing');
  return { durationSeconds, bounds: boundsOf(pages, countIns), pages, countIns };
}

type PageDraft = Omit<LyricPage, 'isFirstSingers'> & { readonly trackId: number | null };

function pageOf(page: XmlElement, count: () => void): PageDraft {
  const fadeIn: LyricFade = { startSeconds: cue(page, 'fadeinstart'), durationSeconds: cue(page, 'fadeinduration') };
  const fadeOut: LyricFade = { startSeconds: cue(page, 'fadeoutstart'), durationSeconds: cue(page, 'fadeoutduration') };
  const lines = all(page, 'line').map((line) => lineOf(line, count));
  const direction = page.attributes.get('isrighttoleft') ?? '0';
  const { startSeconds, endSeconds } = shownTimes(fadeIn, fadeOut, lines);
  // Each cue is at most 24 hours, but a start plus a duration can be more. The fade-in is checked
  // by itself, as the page's end needn't cover it.
  const isTooLate = Math.max(endSeconds, fadeIn.startSeconds + fadeIn.durationSeconds) > LONGEST_SECONDS;
  if (isTooLate || (direction !== '0' && direction !== '1')) throw new KitError('invalid-timing');
  return {
    startSeconds,
    endSeconds,
    fadeIn,
    fadeOut,
    trackId: wholeNumber(page, 'kfntrackid', HIGHEST_ID),
    sungColor: color(page, 'activecolor'),
    unsungColor: color(page, 'inactivecolor'),
    rightToLeft: direction === '1',
    lines,
  };
}

/**
 * The fades count if the fade-out is over after the fade-in starts. Otherwise, as when all four
 * cues are missing and 0 > 0 fails, the page shows from half a second before its first syllable
 * until one second after its last. A page without either gets 0 and 0.
 */
function shownTimes(fadeIn: LyricFade, fadeOut: LyricFade, lines: readonly LyricLine[]) {
  const faded = fadeOut.startSeconds + fadeOut.durationSeconds;
  if (faded > fadeIn.startSeconds) return { startSeconds: fadeIn.startSeconds, endSeconds: faded };
  const end = latestEnd(lines);
  if (end === null) return { startSeconds: 0, endSeconds: 0 };
  const starts = lines.flatMap(({ syllables }) => syllables.map(({ startSeconds }) => startSeconds));
  // Needs no initial value: an end that isn't null proves there is at least one syllable.
  const first = starts.reduce((earliest, start) => Math.min(earliest, start));
  return { startSeconds: Math.max(0, first - 0.5), endSeconds: end + 1 };
}

/** Null: nothing is sung. */
function latestEnd(lines: readonly LyricLine[]): number | null {
  let latest: number | null = null;
  for (const { syllables } of lines) {
    for (const { endSeconds } of syllables) latest = Math.max(latest ?? 0, endSeconds);
  }
  return latest;
}

function lineOf(line: XmlElement, count: () => void): LyricLine {
  const bar = only(line, 'progressivebar');
  return {
    box: box(line),
    leadIn: bar && { x: number(bar, 'x', -FARTHEST, FARTHEST), startSeconds: cue(bar, 'start') },
    syllables: all(line, 'word').flatMap((word, place) =>
      all(word, 'syllabe').map((syllable, index): Syllable => {
        // Counted before its text is read, so the first syllable over the limit stops the work.
        count();
        const element = only(syllable, 'text');
        const text = element ? textOf(element, LONGEST_TEXT) : '';
        // The space between words goes to the first syllable of each word but the line's first, so
        // joining the texts gives the line: "Hel", "lo", " world".
        return { ...span(syllable), text: place > 0 && index === 0 ? ` ${text}` : text };
      }),
    ),
  };
}

function countInOf(silence: XmlElement, colorOfFirst: string | null): CountIn {
  const sungColor = color(silence, 'activecolor');
  // Start and end are child elements, but the step is an attribute in the same notation. Without a
  // count there are 0 steps.
  return {
    ...span(silence),
    stepSeconds: parseCue(silence.attributes.get('step') ?? ''),
    steps: wholeNumber(silence, 'count', 1000) ?? 0,
    box: box(silence),
    isFirstSingers: sungColor === null || sungColor === colorOfFirst,
    sungColor,
    unsungColor: color(silence, 'inactivecolor'),
  };
}

/**
 * Starts from 640 by 360 and only grows, to the right and downwards. A box with a negative
 * position doesn't move the origin.
 */
function boundsOf(pages: readonly LyricPage[], countIns: readonly CountIn[]): LyricBox {
  let width = 640;
  let height = 360;
  for (const { box } of [...pages.flatMap(({ lines }) => lines), ...countIns]) {
    if (!box) continue;
    width = Math.max(width, box.x + box.width);
    height = Math.max(height, box.y + box.height);
  }
  return { x: 0, y: 0, width, height };
}

/**
 * Direct children only, in document order, whatever their prefix.
 */
function all(element: XmlElement, name: string): readonly XmlElement[] {
  return childrenOf(element).filter((child) => localName(child.name) === name);
}

/**
 * Null if there is none; a second one is refused rather than ignored.
 */
function only(element: XmlElement, name: string): XmlElement | null {
  const [first = null, ...more] = all(element, name);
  if (more.length > 0) throw new KitError('invalid-timing');
  return first;
}

/**
 * Includes the text of nested elements. The depth of the recursion is bounded by the levels that
 * the XML reader allows.
 */
function textOf(element: XmlElement, longest: number): string {
  let text = '';
  for (const piece of element.content) {
    text += typeof piece === 'string' ? piece : textOf(piece, longest);
    if (text.length > longest) throw new KitError('timing-limit');
  }
  return text;
}

function span(element: XmlElement) {
  const startSeconds = cue(element, 'start');
  const endSeconds = cue(element, 'end');
  // Equal times pass, so an element with neither cue spans 0 to 0.
  if (endSeconds < startSeconds) throw new KitError('invalid-timing');
  return { startSeconds, endSeconds };
}

function cue(element: XmlElement, name: string): number {
  const child = only(element, name);
  return child ? parseCue(textOf(child, LONGEST_CUE)) : 0;
}

/** Seconds from "01:02:03,450"; nothing is 0. */
export function parseCue(text: string): number {
  if (text.trim() === '') return 0;
  // Without a match every part is undefined and the total becomes NaN. The negated comparison
  // below refuses NaN as well as what is too late.
  const [, hours, minutes, seconds, milliseconds] = (CUE.exec(text.trim()) ?? []).map(Number);
  const total = Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + Number(milliseconds) / 1000;
  if (!(total <= LONGEST_SECONDS)) throw new KitError('invalid-timing');
  return total;
}

/** Null: the element doesn't have it. */
function wholeNumber(element: XmlElement, name: string, highest: number): number | null {
  // Only a missing attribute gives null; one that is present but blank reads as 0.
  if (!element.attributes.has(name)) return null;
  const value = number(element, name, 0, highest);
  if (!Number.isInteger(value)) throw new KitError('invalid-timing');
  return value;
}

function number(element: XmlElement, name: string, lowest: number, highest: number): number {
  const text = element.attributes.get(name)?.trim() ?? '';
  // Returned before the range is checked, so 0 has to be a sensible value for the caller.
  if (text === '') return 0;
  const value = NUMBER.test(text) ? Number(text) : Number.NaN;
  if (!(value >= lowest && value <= highest)) throw new KitError('invalid-timing');
  return value;
}

function color(element: XmlElement, name: string): string | null {
  const text = element.attributes.get(name)?.trim() ?? '';
  if (text === '') return null;
  const [, digits] = COLOR.exec(text) ?? [];
  if (digits === undefined) throw new KitError('invalid-timing');
  // One spelling for each colour, since colours are compared as strings to tell the singers apart.
  return `#${digits.toUpperCase()}`;
}

function box(element: XmlElement): LyricBox | null {
  const position = only(element, 'position');
  if (!position) return null;
  const x = number(position, 'x', -FARTHEST, FARTHEST);
  const y = number(position, 'y', -FARTHEST, FARTHEST);
  const width = number(position, 'width', 0, FARTHEST);
  const height = number(position, 'height', 0, FARTHEST);
  // A box without an area counts as no box and so has no part in the bounds.
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}
