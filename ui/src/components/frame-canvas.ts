/**
 * Puts pictures on a canvas, which takes their size. `drawImage` would need new memory for each, and the system takes
 * longer to hand that out than all else.
 */
export function createFrameCanvas(canvas: OffscreenCanvas): (frame: VideoFrame) => Promise<void> {
  const context = canvas.getContext('2d', { alpha: false });
  let dots = new ImageData(1, 1);
  return async (frame) => {
    const { displayWidth: width, displayHeight: height } = frame;
    if (dots.width !== width || dots.height !== height) {
      dots = new ImageData(width, height);
      Object.assign(canvas, { width, height });
    }
    await frame.copyTo(dots.data, { format: 'RGBA' });
    context?.putImageData(dots, 0, 0);
  };
}
