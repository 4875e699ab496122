import type { Devtools } from './devtools.ts';

const LONGEST_CAPTURE_MS = 5_000;

/**
 * A JPEG of what the page shows. The browser's own screenshots of a given size would lay the page out anew for a moment,
 * on the singers' screen too; a frame of a screencast disturbs nothing.
 */
export async function capturePage(
  devtools: Devtools,
  targetId: string,
  { width, height, quality }: { readonly width: number; readonly height: number; readonly quality: number },
): Promise<Uint8Array> {
  const session = await devtools.attach(targetId);
  const { promise, resolve, reject } = Promise.withResolvers<Uint8Array>();
  const late = setTimeout(() => reject(new Error('The page gave no picture.')), LONGEST_CAPTURE_MS);
  try {
    session.on('Page.screencastFrame', ({ data }) => resolve(Buffer.from(data, 'base64')));
    await session.send('Page.startScreencast', { format: 'jpeg', quality, maxWidth: width, maxHeight: height });
    return await promise;
  } finally {
    clearTimeout(late);
    await devtools.send('Target.detachFromTarget', { sessionId: session.id }).catch(() => {});
  }
}
