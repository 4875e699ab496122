import type {
  CountIn,
  LyricBox,
  LyricFade,
  LyricLine,
  LyricPage,
  Lyrics,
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

/** Draws the words as they are at this time of the song, as large as the sheet allows. */
export function drawLyrics(
  context: CanvasRenderingContext2D,
  { bounds, pages, countIns }: Lyrics,
  time: number,
  { width, height, fontFamily }: LyricSheet,
): void {
  context.resetTransform();
  context.clearRect(0, 0, width, height);
  const scale = Math.min(width / bounds.width, height / bounds.height);
  const left = (width - bounds.width * scale) / 2 - bounds.x * scale;
  const top = (height - bounds.height * scale) / 2 - bounds.y * scale;
  context.setTransform(scale, 0, 0, scale, left, top);
  const isShown = ({ startSeconds, endSeconds }: LyricPage | CountIn) => startSeconds <= time && time < endSeconds;
  for (const page of pages.filter(isShown)) {
    const { fadeIn, fadeOut } = page;
    const gone = fadeOut.durationSeconds > 0 ? passedOf(fadeOut, time) : 0;
    context.globalAlpha = Math.min(passedOf(fadeIn, time), 1 - gone);
    for (const [index, line] of page.lines.entries()) {
      const box = line.box ?? placeOfLine(bounds, index);
      drawLine(context, page, line, box, time, fontFamily);
    }
  }
  context.globalAlpha = 1;
  for (const countIn of countIns.filter(isShown)) drawCountIn(context, countIn, bounds, time);
}

/** From 0 to 1. */
function passedOf({ startSeconds, durationSeconds }: LyricFade, time: number): number {
  return durationSeconds > 0 ? Math.min(1, Math.max(0, (time - startSeconds) / durationSeconds)) : 1;
}

function placeOfLine({ width, height }: LyricBox, index: number): LyricBox {
  return { x: 0.05 * width, y: (0.58 + 0.12 * index) * height, width: 0.9 * width, height: 0.11 * height };
}

function drawLine(
  context: CanvasRenderingContext2D,
  { isFirstSingers, sungColor, unsungColor, rightToLeft }: LyricPage,
  { syllables, leadIn }: LyricLine,
  box: LyricBox,
  time: number,
  fontFamily: string,
): void {
  const text = syllables.map((syllable) => syllable.text).join('');
  if (text.trim() === '') return;
  const sung = isFirstSingers ? FIRST_SINGER : (sungColor ?? OTHER_SINGER);
  const setSize = (size: number) => {
    context.font = `700 ${size}px ${fontFamily}`;
  };
  let size = 0.8 * box.height;
  setSize(size);
  const natural = context.measureText(text).width;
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
  context.strokeText(text, start, y);
  context.fillStyle = unsungColor ?? UNSUNG;
  context.fillText(text, start, y);

  context.fillStyle = sung;
  let before = '';
  for (const { startSeconds, endSeconds, text: syllable } of syllables) {
    const from = context.measureText(before).width;
    before += syllable;
    const passed =
      time < startSeconds ? 0 : passedOf({ startSeconds, durationSeconds: endSeconds - startSeconds }, time);
    if (passed === 0) continue;
    const length = (context.measureText(before).width - from) * passed;
    context.save();
    context.beginPath();
    const x = rightToLeft ? start - from - length : start + from;
    context.rect(x, box.y - 0.15 * size, length, box.height + 0.3 * size);
    context.clip();
    context.fillText(text, start, y);
    context.restore();
  }

  const firstSyllable = syllables[0]?.startSeconds ?? 0;
  if (!leadIn || time < leadIn.startSeconds || time >= firstSyllable) return;
  const { startSeconds, x } = leadIn;
  const passed = passedOf({ startSeconds, durationSeconds: firstSyllable - startSeconds }, time);
  const length = Math.abs(box.x - x) * passed;
  context.fillRect(Math.min(x, box.x), box.y + 0.85 * box.height, length, Math.max(2, 0.06 * size));
}

function drawCountIn(context: CanvasRenderingContext2D, countIn: CountIn, bounds: LyricBox, time: number): void {
  const { startSeconds, endSeconds, stepSeconds, steps, isFirstSingers, sungColor, unsungColor } = countIn;
  const { width, height } = bounds;
  const box = countIn.box ?? { x: 0.3 * width, y: 0.8 * height, width: 0.4 * width, height: 0.06 * height };
  const dots = Math.min(MOST_DOTS, steps || USUAL_DOTS);
  const radius = Math.min(0.014 * height, 0.24 * box.height, (0.2 * box.width) / dots);
  const passed = passedOf({ startSeconds, durationSeconds: stepSeconds * steps || endSeconds - startSeconds }, time);
  const apart = 3.5 * radius;
  const y = box.y + box.height / 2;
  for (let dot = 0; dot < dots; dot += 1) {
    const isLit = passed * dots >= dot + 1;
    context.beginPath();
    context.arc(box.x + box.width / 2 + (dot - (dots - 1) / 2) * apart, y, radius, 0, 2 * Math.PI);
    if (isLit) {
      context.fillStyle = isFirstSingers ? FIRST_SINGER : (sungColor ?? OTHER_SINGER);
      context.fill();
    }
    context.strokeStyle = OUTLINE;
    context.lineWidth = 0.44 * radius;
    context.stroke();
    if (isLit) continue;
    context.strokeStyle = unsungColor ?? UNSUNG;
    context.lineWidth = 0.2 * radius;
    context.stroke();
  }
}
