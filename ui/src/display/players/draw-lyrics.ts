/*
 * Draws the words of a song on a canvas for a given time, and tells which lines differ between two
 * times. Both rest on the same small functions of time, such as `sungPartOf` and `opacityOf`, so
 * what counts as a change is what would look different. `changedLines` gives the boxes, and
 * `drawLyrics` clips to them, clears and draws all shown pages again, of which just those strips
 * reach the canvas. Nothing is remembered between calls: the caller has to know the time of what
 * is on the sheet.
 */
import type {
  CountIn,
  LyricBox,
  LyricFade,
  LyricLine,
  LyricPage,
  Lyrics,
  Syllable,
} from '../../../../src/domain/songs/lyrics.ts';

const FIRST_SINGER = '#d5167a';
const OTHER_SINGER = '#0eb7ff';
const UNSUNG = '#fffff3';
const OUTLINE = '#101020';
const USUAL_DOTS = 4;
const MOST_DOTS = 32;

export interface LyricSheet {
  /** In dots of the canvas. */
  readonly width: number;
  readonly height: number;
  readonly fontFamily: string;
}

/** The places of the lines that look different at these two times. Null: more than single lines does. */
export function changedLines(
  { bounds, pages, countIns }: Lyrics,
  since: number,
  time: number,
): readonly LyricBox[] | null {
  // Makes a test out of a look: it compares the number that the look gives for a part at both
  // times. A new kind of movement needs such a number here too, or its frames are left out.
  const differs = <Part>(look: (part: Part, moment: number) => number) => {
    return (part: Part) => look(part, since) !== look(part, time);
  };
  if (pages.some(differs(opacityOf)) || countIns.some(differs(litDotsOf))) return null;
  const hasGrown = (line: LyricLine) => line.syllables.some(differs(sungPartOf)) || differs(leadInPartOf)(line);
  return pages
    .filter((page) => isShown(page, time))
    .flatMap(({ lines }) =>
      lines.flatMap((line, index) => (hasGrown(line) ? [line.box ?? placeOfLine(bounds, index)] : [])),
    );
}

/**
 * Draws the words as they are at this time of the song, as large as the sheet allows. `changed`: the lines that differ
 * from what is on the sheet; null: everything may.
 */
export function drawLyrics(
  context: CanvasRenderingContext2D,
  { bounds, pages, countIns }: Lyrics,
  time: number,
  { width, height, fontFamily }: LyricSheet,
  changed: readonly LyricBox[] | null,
): void {
  // The smaller ratio, so that all of the bounds fit, with the rest split evenly. Bounds of 640 by
  // 360 on a sheet of 1600 by 1000 give 2.5, left 0 and top 50.
  const scale = Math.min(width / bounds.width, height / bounds.height);
  const left = (width - bounds.width * scale) / 2 - bounds.x * scale;
  const top = (height - bounds.height * scale) / 2 - bounds.y * scale;
  context.save();
  if (changed) {
    context.beginPath();
    // The strips span the whole width, which also takes in the lead-in beside a line. With scale
    // 2.5 and top 50, a line at y 208.8 and 39.6 high gives the dots from 557 to 686.
    for (const line of changed) {
      // Its colour reaches a little beyond it. Only whole dots can be cleared.
      const from = Math.floor((line.y - 0.15 * line.height) * scale + top);
      const to = Math.ceil((line.y + 1.15 * line.height) * scale + top);
      context.rect(0, from, width, to - from);
    }
    context.clip();
  }
  // Cleared while coordinates are still dots of the canvas. After the next line the same numbers
  // would be scaled and moved, and miss the margins.
  context.clearRect(0, 0, width, height);
  context.setTransform(scale, 0, 0, scale, left, top);
  // Else the browser takes letters for smaller than they are, and leaves out edges that reach into the changed lines.
  context.textRendering = 'geometricPrecision';
  for (const page of pages.filter((each) => isShown(each, time))) {
    context.globalAlpha = opacityOf(page, time);
    for (const [index, line] of page.lines.entries()) {
      const box = line.box ?? placeOfLine(bounds, index);
      drawLine(context, page, line, box, time, fontFamily);
    }
  }
  context.globalAlpha = 1;
  for (const countIn of countIns.filter((each) => isShown(each, time))) drawCountIn(context, countIn, bounds, time);
  context.restore();
}

const isShown = ({ startSeconds, endSeconds }: LyricPage | CountIn, time: number) =>
  startSeconds <= time && time < endSeconds;

function opacityOf(page: LyricPage, time: number): number {
  const { fadeIn, fadeOut } = page;
  if (!isShown(page, time)) return 0;
  // `passedOf` takes a fade without duration as finished, which would make a page that has no
  // fade-out invisible throughout.
  const gone = fadeOut.durationSeconds > 0 ? passedOf(fadeOut, time) : 0;
  return Math.min(passedOf(fadeIn, time), 1 - gone);
}

/**
 * Zero steps give the usual four dots, and a long count-in is held to 32.
 */
const dotsOf = ({ steps }: CountIn) => Math.min(MOST_DOTS, steps || USUAL_DOTS);

/** -1: none is there. */
function litDotsOf(countIn: CountIn, time: number): number {
  const { startSeconds, endSeconds, stepSeconds, steps } = countIn;
  if (!isShown(countIn, time)) return -1;
  // Without steps the count lasts as long as it is shown. Four steps of 0.5 seconds from 10 on: at
  // 11.2 it is 0.6 of the way, 2.4 dots, so 2 are lit.
  const durationSeconds = stepSeconds * steps || endSeconds - startSeconds;
  return Math.floor(passedOf({ startSeconds, durationSeconds }, time) * dotsOf(countIn));
}

function sungPartOf({ startSeconds, endSeconds }: Syllable, time: number): number {
  // The start is checked first because a syllable without length would otherwise count as sung at
  // any time.
  return time < startSeconds ? 0 : passedOf({ startSeconds, durationSeconds: endSeconds - startSeconds }, time);
}

function leadInPartOf({ leadIn, syllables }: LyricLine, time: number): number {
  const firstSyllable = syllables[0]?.startSeconds ?? 0;
  // Back to 0 when the first syllable begins: the lead-in has done its work and disappears.
  if (!leadIn || time < leadIn.startSeconds || time >= firstSyllable) return 0;
  const { startSeconds } = leadIn;
  return passedOf({ startSeconds, durationSeconds: firstSyllable - startSeconds }, time);
}

/** From 0 to 1. */
function passedOf({ startSeconds, durationSeconds }: LyricFade, time: number): number {
  // No duration means finished, at any time, which also avoids a division by zero. Callers for
  // whom that is wrong check beforehand.
  return durationSeconds > 0 ? Math.min(1, Math.max(0, (time - startSeconds) / durationSeconds)) : 1;
}

function placeOfLine({ width, height }: LyricBox, index: number): LyricBox {
  // For lines without a box: the first begins at 58 % of the height, and each next one 12 % lower.
  // As a line is 11 % high, neighbours stay apart.
  return { x: 0.05 * width, y: (0.58 + 0.12 * index) * height, width: 0.9 * width, height: 0.11 * height };
}

function drawLine(
  context: CanvasRenderingContext2D,
  { isFirstSingers, sungColor, unsungColor, rightToLeft }: LyricPage,
  line: LyricLine,
  box: LyricBox,
  time: number,
  fontFamily: string,
): void {
  const { syllables, leadIn } = line;
  const text = syllables.map((syllable) => syllable.text).join('');
  if (text.trim() === '') return;
  const sung = isFirstSingers ? FIRST_SINGER : (sungColor ?? OTHER_SINGER);
  const setSize = (size: number) => {
    context.font = `700 ${size}px ${fontFamily}`;
  };
  let size = 0.8 * box.height;
  setSize(size);
  const natural = context.measureText(text).width;
  // Too long a line is made smaller, never broken: 720 wide in a box of 576 gives 0.8 of the size.
  // The width is measured anew afterwards, since letters needn't shrink exactly in proportion.
  if (natural > box.width) {
    size *= box.width / natural;
    setSize(size);
  }
  const width = context.measureText(text).width;
  const middle = box.x + box.width / 2;
  // Where the line begins to be read.
  const start = rightToLeft ? middle + width / 2 : middle - width / 2;
  const y = box.y + box.height / 2;
  context.textBaseline = 'middle';
  context.textAlign = rightToLeft ? 'right' : 'left';
  context.direction = rightToLeft ? 'rtl' : 'ltr';
  context.lineJoin = 'round';
  context.lineWidth = Math.max(1, 0.085 * size);
  context.strokeStyle = OUTLINE;
  // The outline goes first, so that the fill covers its inner half and the letters keep their
  // weight.
  context.strokeText(text, start, y);
  context.fillStyle = unsungColor ?? UNSUNG;
  context.fillText(text, start, y);

  context.fillStyle = sung;
  let before = '';
  for (const syllable of syllables) {
    // Measured from the beginning of the line, not syllable by syllable, so that kerning and
    // joined letters between syllables are counted.
    const from = context.measureText(before).width;
    before += syllable.text;
    const part = sungPartOf(syllable, time);
    if (part === 0) continue;
    const length = (context.measureText(before).width - from) * part;
    context.save();
    context.beginPath();
    // From right to left the sung part grows leftwards. A syllable from 100 to 160, half sung,
    // covers 100 to 130 after the start, or the same stretch before it.
    const x = rightToLeft ? start - from - length : start + from;
    context.rect(x, box.y - 0.15 * size, length, box.height + 0.3 * size);
    context.clip();
    // The whole line again, seen through the clip: its letters fall exactly on the unsung ones,
    // even where a syllable ends inside a joined shape.
    context.fillText(text, start, y);
    context.restore();
  }

  if (!leadIn) return;
  // Still in the sung colour. From 20 to a box at 100, halfway through, the bar is 40 wide.
  const length = Math.abs(box.x - leadIn.x) * leadInPartOf(line, time);
  context.fillRect(Math.min(leadIn.x, box.x), box.y + 0.85 * box.height, length, Math.max(2, 0.06 * size));
}

function drawCountIn(context: CanvasRenderingContext2D, countIn: CountIn, bounds: LyricBox, time: number): void {
  const { isFirstSingers, sungColor, unsungColor } = countIn;
  const { width, height } = bounds;
  const box = countIn.box ?? { x: 0.3 * width, y: 0.8 * height, width: 0.4 * width, height: 0.06 * height };
  const dots = dotsOf(countIn);
  const litDots = litDotsOf(countIn, time);
  // The last limit keeps the row inside its box: with centres 3.5 radii apart, it takes less than
  // 0.7 of the width however many dots there are.
  const radius = Math.min(0.014 * height, 0.24 * box.height, (0.2 * box.width) / dots);
  const apart = 3.5 * radius;
  const y = box.y + box.height / 2;
  for (let dot = 0; dot < dots; dot += 1) {
    const isLit = dot < litDots;
    context.beginPath();
    // The row is centred: four dots stand at -1.5, -0.5, 0.5 and 1.5 times the distance from the
    // middle.
    context.arc(box.x + box.width / 2 + (dot - (dots - 1) / 2) * apart, y, radius, 0, 2 * Math.PI);
    if (isLit) {
      context.fillStyle = isFirstSingers ? FIRST_SINGER : (sungColor ?? OTHER_SINGER);
      context.fill();
    }
    context.strokeStyle = OUTLINE;
    context.lineWidth = 0.44 * radius;
    context.stroke();
    // An unlit dot stays hollow: a thinner light ring is drawn on the dark one, which shows on
    // both sides of it.
    if (isLit) continue;
    context.strokeStyle = unsungColor ?? UNSUNG;
    context.lineWidth = 0.2 * radius;
    context.stroke();
  }
}
