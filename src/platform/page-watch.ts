import { type Devtools, Gone } from './devtools.ts';
import type { PageWatch, PictureSize } from './platform.ts';

const LONGEST_WAIT_MS = 5_000;

/**
 * The browser's own screenshots of a given size would lay the page out anew for a moment, on the singers' screen too; a
 * frame of a screencast disturbs nothing. To begin one is dear, so it goes on while somebody watches: of a page that
 * stands still it sends nothing more.
 */
export function watchPage(devtools: Devtools, targetId: string, size: PictureSize): PageWatch {
  let screencast: Screencast | null = null;
  let hasEnded = false;
  return {
    async picture() {
      const known = screencast?.look();
      if (known) return known;
      screencast?.end();
      screencast = null;
      const begun = await beginScreencast(devtools, targetId, size);
      if (hasEnded) {
        begun.end();
        throw new Gone('Nobody watches the page any more.');
      }
      screencast = begun;
      return begun.first;
    },
    end() {
      hasEnded = true;
      screencast?.end();
    },
  };
}

interface Screencast {
  readonly first: Uint8Array;
  /**
   * The latest picture, or null when a later one may be missing: while the page moves, the browser drops every frame for
   * which it has no leave, and when the page stands again it doesn't make up for the last.
   */
  look(): Uint8Array | null;
  end(): void;
}

async function beginScreencast(
  devtools: Devtools,
  targetId: string,
  { width, height, quality }: PictureSize,
): Promise<Screencast> {
  const session = await devtools.attach(targetId);
  const end = () => void devtools.send('Target.detachFromTarget', { sessionId: session.id }).catch(() => {});
  const begun = Promise.withResolvers<void>();
  const late = setTimeout(() => begun.reject(new Error('The page gave no picture.')), LONGEST_WAIT_MS);
  let latest = '';
  /** Since the last look. */
  let arrived = 0;
  let hasMoved = false;
  const unacknowledged: number[] = [];
  const acknowledge = () => {
    const sessionId = unacknowledged.shift();
    if (sessionId !== undefined) session.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
  };
  session.on('Page.screencastFrame', ({ data, sessionId }) => {
    unacknowledged.push(sessionId);
    if (latest === '') {
      acknowledge();
      begun.resolve();
    } else {
      arrived += 1;
      // A lone frame that shows the same is no change.
      hasMoved ||= arrived > 1 || data !== latest;
    }
    latest = data;
  });
  try {
    await session.send('Page.startScreencast', { format: 'jpeg', quality, maxWidth: width, maxHeight: height });
    await begun.promise;
  } catch (error) {
    end();
    throw error;
  } finally {
    clearTimeout(late);
  }
  return {
    first: Buffer.from(latest, 'base64'),
    look() {
      if (arrived === 0 && hasMoved) return null;
      arrived = 0;
      // One a look: with more leave the browser would make pictures that nobody sees.
      acknowledge();
      return Buffer.from(latest, 'base64');
    },
    end,
  };
}
