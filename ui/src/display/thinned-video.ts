/** A whole picture of the video, kept for the next one: it has megabytes. */
let whole = new Uint8Array(0);

/**
 * The browser gives each dot of a video its colour before it draws them smaller, which takes longer than all else in a
 * small picture. So we leave out the dots that it has no room for. Null: the video itself is drawn as quickly.
 */
export async function thinVideo(video: HTMLVideoElement, width: number, height: number): Promise<VideoFrame | null> {
  const step = Math.floor(Math.max(video.videoWidth / width, video.videoHeight / height));
  const frame = step < 2 ? null : currentFrame(video);
  if (!frame) return null;
  try {
    const { visibleRect, colorSpace } = frame;
    // One that lies on the graphics card, or is turned by it.
    const isPlain =
      frame.format === 'I420' && visibleRect?.width === video.videoWidth && !Reflect.get(frame, 'rotation');
    if (!isPlain) return null;
    const size = frame.allocationSize();
    if (whole.length < size) whole = new Uint8Array(size);
    const planes = await frame.copyTo(whole);
    // Colours have half as many dots as light, in each direction.
    const half = { width: Math.floor(video.videoWidth / step / 2), height: Math.floor(video.videoHeight / step / 2) };
    const full = { width: 2 * half.width, height: 2 * half.height };
    const thinned = new Uint8Array(full.width * full.height * 1.5);
    let place = 0;
    for (const [index, { offset, stride }] of planes.entries()) {
      const plane = index === 0 ? full : half;
      for (let row = 0; row < plane.height; row += 1) {
        const start = offset + row * step * stride;
        for (let column = 0; column < plane.width; column += 1) thinned[place++] = whole[start + column * step] ?? 0;
      }
    }
    return new VideoFrame(thinned, {
      ...{ format: 'I420', codedWidth: full.width, codedHeight: full.height },
      ...{ colorSpace: colorSpace.toJSON(), timestamp: 0 },
    });
  } finally {
    frame.close();
  }
}

/** Null: it has none yet. */
function currentFrame(video: HTMLVideoElement): VideoFrame | null {
  try {
    return new VideoFrame(video);
  } catch {
    return null;
  }
}
