/*
 * Opens a single window with YouTube's player and closes it once the host turns away from it.
 * Opening passes a row of checks, then makes the page, loads it and brings it to the front; after
 * that a loop keeps asking for its focus. Two fields together tell whether a player is there: one
 * covers the time of opening, the other lasts until the window's closed signal.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { isYouTubeId } from '../../../domain/songs/streaming-source.ts';
import type { OutsidePage } from '../../../platform/outside-page.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { isYouTubeLink, PLAYER_ADDRESS, playerPage } from './player-page.ts';

/** The browser doesn't tell when the host goes to another window. */
const LOOK_MS = 250;

/** Lets the host watch a video before he adds it. It sounds beside the show, so nothing else may sound meanwhile. */
export class YouTubePlayer {
  readonly #running: Running;
  readonly #services: Uses<'bumperMusic' | 'underWay'>;
  #isOpening = false;
  #shown: { readonly page: OutsidePage; readonly videoId: string } | null = null;

  constructor(running: Running, services: Uses<'bumperMusic' | 'underWay'>) {
    this.#running = running;
    this.#services = services;
  }

  /** Also while it is being opened. */
  get isOpen(): boolean {
    return this.#isOpening || this.#shown !== null;
  }

  /** Refuses with its sentence. */
  async open(videoId: unknown): Promise<void> {
    if (!isYouTubeId(videoId)) throw new Refusal('Invalid YouTube video.');
    const { bumperMusic, underWay } = this.#services;
    // Asked before the window itself is looked at, so an open player isn't brought forward either
    // while the show sounds.
    if (
      this.#running.state.playback ||
      underWay.has('playbackTransition') ||
      bumperMusic.starting ||
      bumperMusic.playing
    ) {
      throw new Refusal('Stop karaoke and bumper music before opening the YouTube player.');
    }
    // Must come before the look at #shown, which is set before the page has loaded: the same video
    // would else be focused in the middle of its start.
    if (this.#isOpening) throw new Refusal('The YouTube player is already opening.');
    if (this.#shown?.videoId === videoId) return this.#shown.page.focus();
    if (this.#shown) throw new Refusal('Close the current YouTube player before opening another song.');
    // No wait lies between the checks and this line, so two calls can't both get through.
    this.#isOpening = true;
    try {
      await this.#show(videoId);
    } catch (cause) {
      throw new Refusal('Could not open the YouTube player. Check your connection and try again.', { cause });
    } finally {
      this.#isOpening = false;
    }
  }

  async #show(videoId: string): Promise<void> {
    const { desktop, reportFault } = this.#running;
    const page = await desktop.openOutsidePage({
      title: 'YouTube Player',
      width: 1000,
      height: 700,
      muted: false,
      userAgent: '',
      // A text is the page to show, true lets an address pass and false bars it. Frames inside the
      // page pass, as YouTube's player is one.
      judge: ({ isWholePage, address }) => !isWholePage || (address === PLAYER_ADDRESS && playerPage(videoId)),
    });
    this.#shown = { page, videoId };
    page.closed.subscribe(() => {
      this.#shown = null;
    });
    page.linkFollowed.subscribe((address) => {
      if (isYouTubeLink(address)) desktop.programs.openAddress(address).catch(reportFault);
    });
    try {
      await page.load(PLAYER_ADDRESS);
      await page.focus();
    } catch (error) {
      // The closed signal clears #shown. If the window stayed after a failed start, no other video
      // could be opened.
      await page.close();
      throw error;
    }
    // Not awaited, as it lasts as long as the window: open would count as opening all that time.
    closeWhenLeft(page).catch(reportFault);
  }
}

async function closeWhenLeft(page: OutsidePage): Promise<void> {
  let isThere = true;
  page.closed.subscribe(() => {
    isThere = false;
  });
  // A window that hasn't had the focus yet isn't closed for lacking it. Looks of false, true,
  // true, false close it at the fourth. The timer alone doesn't keep the process alive.
  for (let hadFocus = false; isThere; await wait(LOOK_MS, null, { ref: false })) {
    // Of a window that has just gone nobody can tell.
    const hasFocus = await page.hasFocus().catch(() => false);
    if (hadFocus && !hasFocus) return page.close();
    hadFocus = hasFocus;
  }
}
