/*
 * Tries the player against a desktop that is made up anew for each test and loads nothing. It
 * keeps the opened pages together with their options, and the addresses that were meant for the
 * host's browser. The tests play the host's part: hasFocus is what the pages answer about their
 * focus, and follow stands for a click on a link in the newest page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { OutsidePage, OutsidePageOptions } from '../../../platform/outside-page.ts';
import { createSignal } from '../../../platform/signal.ts';
import { type RunningTrial, runningTrial } from '../../running.fixture.ts';

let trial: RunningTrial;
let hasFocus: boolean;
/** Windows that were opened, the newest last. */
let pages: (OutsidePage & OutsidePageOptions)[];
let opened: string[];
let follow: (address: string) => void;
beforeEach(() => {
  trial = runningTrial();
  hasFocus = true;
  pages = [];
  opened = [];
  const openOutsidePage = async (options: OutsidePageOptions) => {
    const closed = createSignal<void>(() => {});
    const linkFollowed = createSignal<string>(() => {});
    follow = linkFollowed.emit;
    // The options become part of the page, so a test can call judge as the browser would.
    const page = {
      ...options,
      closed,
      linkFollowed,
      load: vi.fn(async () => {}),
      focus: vi.fn(async () => {}),
      hasFocus: async () => hasFocus,
      // The player learns only from this signal that its window is gone; without it isOpen would
      // stay true.
      close: async () => closed.emit(),
    } as Partial<OutsidePage> as OutsidePage & OutsidePageOptions;
    pages.push(page);
    return page;
  };
  const programs = { openAddress: async (address: string) => void opened.push(address) };
  trial.parts.desktop = { openOutsidePage, programs } as never;
});
afterEach(() => trial.close());

const open = (videoId: string) => trial.services.youtubePlayer.open(videoId);

test('one video is watched at a time, until the host leaves its window', async () => {
  const { youtubePlayer } = trial.services;
  // Not awaited yet: open marks itself as opening before its first wait, so isOpen is true at
  // once, and even the same video is refused meanwhile.
  const opening = open('harbour_001');
  expect(youtubePlayer.isOpen).toBe(true);
  await expect(open('harbour_001')).rejects.toThrow('The YouTube player is already opening.');
  await opening;
  await open('harbour_001');
  expect(pages).toHaveLength(1);
  await expect(open('harbour_002')).rejects.toThrow('Close the current YouTube player before opening another song.');
  // The first look, made as the window opened, saw the focus. A later one misses it and closes the
  // window, which takes up to 250 ms, hence the polling.
  hasFocus = false;
  await expect.poll(() => youtubePlayer.isOpen).toBe(false);
  await open('harbour_002');
  expect(pages).toHaveLength(2);
});

test('the window shows this video and goes nowhere else; links to YouTube open in the host’s browser', async () => {
  await open('harbour_001');
  const [page] = pages;
  const judge = (address: string, isWholePage: boolean) =>
    page?.judge({ address, isWholePage, method: 'GET', kind: 'Document', headers: {} });
  expect(judge('https://com.tarnwick.melvane/', true)).toContain('https://www.youtube.com/embed/harbour_001?');
  expect(judge('https://www.youtube.com/', true)).toBe(false);
  expect(judge('https://www.youtube.com/embed/harbour_001', false)).toBe(true);
  // Only the first may pass: the second merely begins with a YouTube name, the third carries a
  // user name, and the last isn't https.
  const links = ['https://youtu.be/harbour_001', 'https://youtube.com.example/', 'https://me@youtu.be/', 'file:///'];
  for (const link of links) follow(link);
  expect(opened).toEqual(['https://youtu.be/harbour_001']);
});

test('a song keeps it from opening, and a start that fails leaves nothing open', async () => {
  const { underWay, youtubePlayer } = trial.services;
  const end = underWay.begin('playbackTransition');
  await expect(open('harbour_001')).rejects.toThrow('Stop karaoke and bumper music before opening');
  end();
  trial.parts.desktop = { openOutsidePage: () => Promise.reject(new Error('No browser.')) } as never;
  await expect(open('harbour_001')).rejects.toThrow('Could not open the YouTube player.');
  expect(youtubePlayer.isOpen).toBe(false);
});
