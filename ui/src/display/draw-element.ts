import { drawText } from './draw-text.ts';

/**
 * Draws an element of this page, and all in it, where it stands. It knows what `display.css` uses around a video: plates,
 * frames, pictures, drawings and text, each of which may move, fade and be cut off. `pictureOf`: what is drawn in place of
 * a video.
 */
export function drawElement(
  context: CanvasRenderingContext2D,
  element: Element,
  pictureOf: (video: HTMLVideoElement) => CanvasImageSource,
): void {
  const style = getComputedStyle(element);
  const opacity = Number(style.opacity);
  // The next song's video stands there already, as good as unseen.
  if (style.display === 'none' || opacity < 0.01) return;
  const box = element.getBoundingClientRect();
  context.save();
  context.globalAlpha *= opacity;
  if (style.visibility === 'visible') {
    drawGround(context, box, style);
    if (element instanceof HTMLVideoElement) {
      drawFitted(context, pictureOf(element), element.videoWidth, element.videoHeight, box, style);
    } else if (element instanceof HTMLImageElement) {
      drawFitted(context, element, element.naturalWidth, element.naturalHeight, box, style);
    } else if (element instanceof HTMLCanvasElement) {
      drawFitted(context, element, element.width, element.height, box, style);
    } else if (element instanceof SVGGeometryElement) {
      drawLines(context, element, style);
    }
  }
  if (style.overflowX !== 'visible') {
    context.beginPath();
    context.rect(box.x, box.y, box.width, box.height);
    context.clip();
  }
  for (const child of element.childNodes) {
    if (child instanceof Element) drawElement(context, child, pictureOf);
    else if (child instanceof Text && style.visibility === 'visible') drawText(context, child, style);
  }
  context.restore();
}

function drawGround(context: CanvasRenderingContext2D, box: DOMRect, style: CSSStyleDeclaration): void {
  const fill = (colour: string) => {
    context.fillStyle = colour;
    context.beginPath();
    context.roundRect(box.x, box.y, box.width, box.height, Number.parseFloat(style.borderTopLeftRadius) || 0);
    context.fill();
  };
  fill(style.backgroundColor);
  // What has a frame here is filled by its picture.
  if (Number.parseFloat(style.borderTopWidth) > 0) fill(style.borderTopColor);
}

/** As its `object-fit` says: whole, or filling its place. */
function drawFitted(
  context: CanvasRenderingContext2D,
  picture: CanvasImageSource,
  width: number,
  height: number,
  box: DOMRect,
  style: CSSStyleDeclaration,
): void {
  const padding = Number.parseFloat(style.paddingLeft) || 0;
  const room = { width: box.width - 2 * padding, height: box.height - 2 * padding };
  if (width === 0 || height === 0 || room.width <= 0 || room.height <= 0) return;
  const choose = style.objectFit === 'cover' ? Math.max : Math.min;
  const scale = choose(room.width / width, room.height / height);
  const [left = 50, top = 50] = style.objectPosition.split(' ').map(Number.parseFloat);
  const x = box.x + padding + ((room.width - width * scale) * left) / 100;
  const y = box.y + padding + ((room.height - height * scale) * top) / 100;
  context.drawImage(picture, x, y, width * scale, height * scale);
}

function drawLines(context: CanvasRenderingContext2D, shape: SVGGeometryElement, style: CSSStyleDeclaration): void {
  const place = shape.getScreenCTM();
  const path = shape.getAttribute('d');
  if (!place || !path) return;
  context.save();
  context.transform(place.a, place.b, place.c, place.d, place.e, place.f);
  context.strokeStyle = style.stroke;
  context.lineWidth = Number.parseFloat(style.strokeWidth);
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.stroke(new Path2D(path));
  context.restore();
}
