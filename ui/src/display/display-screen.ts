/*
 * Puts each display state on the page around the song's video. The page's elements are looked up
 * once, when the screen is created, and handed to the parts that fill them; a missing one stops
 * the creation. Each state then passes through all these parts in one go, while applause, photos
 * and page turns come by their own calls. Fitting the names is kept apart, because it has to
 * measure the finished page.
 */
import type { PhotoRequest, PhotoResult } from '../../../src/bridges/display-photo.ts';
import type { DisplayState } from '../../../src/bridges/display-state.ts';
import { createBoardBranding } from '../components/board-branding.ts';
import { showRoomFont } from '../components/room-font.ts';
import { createRoomQrBox } from '../components/room-qr.ts';
import { createSingerQueueBoard } from '../components/singer-queue-board.ts';
import { type ApplauseBadge, createApplauseBadge } from './applause-badge.ts';
import { createPhotoOverlay } from './photo-overlay.ts';
import { createSingerNames } from './singer-names.ts';

export interface DisplayScreen {
  /** Where the song's video belongs. */
  readonly videoArea: HTMLElement;
  /** Shows everything that stands around the song. */
  apply(state: DisplayState): void;
  readonly applause: ApplauseBadge;
  readonly showPhoto: (request: PhotoRequest) => void;
  /** Of the full queue between two songs. False: it isn't shown, or has one page. */
  turnPage(direction: -1 | 1): boolean;
}

export function createDisplayScreen(answerPhoto: (result: PhotoResult) => void): DisplayScreen {
  const root = document.body;
  const footer = element('footer', HTMLElement);
  const names = createSingerNames(
    element('footer .plate', HTMLElement),
    element('.caption', HTMLElement),
    element('.next', HTMLElement),
  );
  const branding = createBoardBranding({
    root,
    names: [...document.querySelectorAll<HTMLElement>('.venue')],
    logos: [...document.querySelectorAll<HTMLImageElement>('.logo')],
    banner: element('.banner', HTMLElement),
    bannerText: element('.banner bdi', HTMLElement),
  });

  // A logo's plate is as wide as the logo, also where its height is limited.
  const corner = element('.corner', HTMLImageElement);
  // Comes again with each new picture, so the shape follows a changed logo: 400 by 200 pixels give
  // 2.
  corner.addEventListener('load', () => {
    root.style.setProperty('--logo-shape', String(corner.naturalWidth / corner.naturalHeight));
  });

  const board = createSingerQueueBoard(element('.queue', HTMLElement), true);
  const updateRoomQr = createRoomQrBox(element('.room', HTMLElement), element('.room img', HTMLImageElement));

  let fitted = '';
  addEventListener('resize', names.fit);
  document.fonts.addEventListener('loadingdone', names.fit);

  return {
    videoArea: element('.video', HTMLElement),
    applause: createApplauseBadge(element('.applause', HTMLElement)),
    showPhoto: createPhotoOverlay(element('.photo', HTMLElement), answerPhoto),
    apply(state) {
      const { playback, queue, next, logo, branding: chosen } = state;
      showRoomFont(state.fontFamily ?? 'default');
      // A song goes before the queue: when a state has both, the mode is song and the board gets
      // null.
      root.dataset.mode = playback ? 'song' : queue ? 'queue' : 'idle';
      board.update(playback ? null : queue, state);
      updateRoomQr(state.roomQrUrl ?? null, state.roomQrTheme ?? 'night');
      names.write({ playback, next });
      footer.hidden = !playback && next.length === 0;
      // Most states change nothing of it. The song that begins with this one comes before the measuring.
      const { singer, title } = playback ?? {};
      // Holds what can change the names' words or the room they have. Without a song, singer and
      // title become null in the JSON, so the end of a song counts as a change too.
      const measured = JSON.stringify([singer, title, next, state.roomQrUrl, state.fontFamily]);
      // Waits for the next frame, so that the branding updated below is already in place when the
      // names are measured.
      if (measured !== fitted) requestAnimationFrame(names.fit);
      fitted = measured;
      branding.update(chosen ?? {}, logo);
    },
    turnPage: board.turnPage,
  };
}

/**
 * Takes the first match and checks its class as well, so a wrong tag in the page fails here with
 * its selector and not later at some property.
 */
function element<T extends Element>(selector: string, kind: new () => T): T {
  const found = document.querySelector(selector);
  if (found instanceof kind) return found;
  throw new Error(`The page has no ${selector}.`);
}
