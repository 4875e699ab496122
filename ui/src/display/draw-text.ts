/** Draws a text where it stands, each of its lines with what the browser put there. */
export function drawText(context: CanvasRenderingContext2D, text: Text, style: CSSStyleDeclaration): void {
  const size = Number.parseFloat(style.fontSize);
  if (size === 0 || text.data.trim() === '') return;
  context.font = `${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
  context.fillStyle = style.color;
  context.direction = style.direction === 'rtl' ? 'rtl' : 'ltr';
  context.textAlign = 'left';
  // The ascent belongs to the font, not to the letter measured, so it serves all lines. fillText
  // wants the baseline: a line with its top at 100 and an ascent of 30 is drawn at 130.
  const { fontBoundingBoxAscent: ascent } = context.measureText('x');
  for (const { words, left, top } of linesOf(text)) {
    context.fillText(words, left, top + ascent);
  }
}

interface Line {
  words: string;
  left: number;
  readonly top: number;
}

function linesOf(text: Text): readonly Line[] {
  const range = document.createRange();
  range.selectNodeContents(text);
  const [first, ...others] = range.getClientRects();
  if (!first) return [];
  // One line is drawn as a whole, which keeps its kerning and joined letters. Text on several
  // lines is sorted letter by letter below.
  if (others.every(({ top }) => top === first.top)) {
    // A space at the edge of a line may take no room.
    range.setEnd(text, 1);
    const words = range.getBoundingClientRect().width > 0 ? text.data : text.data.trimStart();
    return [{ words, left: Math.min(first.left, ...others.map(({ left }) => left)), top: first.top }];
  }
  const lines: Line[] = [];
  let end = 0;
  // Goes by code points, so an emoji of two units moves the range by 2 and isn't split.
  for (const letter of text.data) {
    range.setStart(text, end);
    end += letter.length;
    range.setEnd(text, end);
    const [place] = range.getClientRects();
    if (!place || (place.width === 0 && letter.trim() === '')) continue;
    const line = lines.at(-1);
    if (line?.top === place.top) {
      line.words += letter;
      // In right-to-left text later letters stand further left, so the line's edge moves with
      // them.
      line.left = Math.min(line.left, place.left);
    } else {
      lines.push({ words: letter, left: place.left, top: place.top });
    }
  }
  return lines;
}
