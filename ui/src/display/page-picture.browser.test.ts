/*
 * Compares the picture that the page makes of itself with a screenshot by the browser, and checks
 * that a failed picture leaves the next one unharmed. A test opens a page of its own, shows a
 * state, sends a request through `standIn` and waits until a `pictureResult` has been sent. For
 * the comparison everything that moves is stopped first, since the two pictures are taken one
 * after the other. Both are then reduced to blocks of average lightness, so that small differences
 * in smoothing and compression count for little.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { PictureRequest, PictureResult } from '../../../src/bridges/display-picture.ts';
import type { DisplayStems } from '../../../src/bridges/display-state.ts';
import { DEFAULT_SETTINGS } from '../../../src/domain/settings/default-settings.ts';
import { makeSong } from '../../../test/app/karaoke-night.ts';
import {
  type DisplayPages,
  displayState,
  openDisplayPages,
  playing,
} from '../../../test/display-page/open-display-pages.ts';

const LOGO =
  '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="100"><path fill="#e94" d="M0 0h200v100H0z"/></svg>';

const branding = {
  ...DEFAULT_SETTINGS,
  displayLogoPosition: 'top-right' as const,
  bannerEnabled: true,
  bannerText: 'Kitchen closes at half past nine. Soup of the evening is leek and potato.',
  bannerExpiresAt: '',
};
const logo = `data:image/svg+xml,${encodeURIComponent(LOGO)}`;
const roomQrUrl = 'https://rooms.example/join/lantern';
const next = ['Юрій', 'Mo', 'Ines Vaara-Lindqvist'];
const song = playing({
  status: 'paused',
  position: 2,
  singer: 'Maximiliana Featheringstone-Okonkwo of the Upper Meadows & مريم الفنار & さくら and the Night Choir',
});

/**
 * The song with words is the same performance without its file: stems and a backdrop take the
 * place of `src`.
 */
const { src: _, ...performance } = song;
/**
 * Without a box the line goes to the usual place for its index. At position 2 its single syllable,
 * from 0 to 4, is half sung, so both colours are in the picture.
 */
const line = { box: null, leadIn: null, syllables: [{ startSeconds: 0, endSeconds: 4, text: 'Leave a light on' }] };
/**
 * A fade without duration leaves the page fully opaque from its first moment to its last.
 */
const fade = { startSeconds: 0, durationSeconds: 0 };
const words: DisplayStems = {
  ...performance,
  kind: 'stems',
  stems: [{ src: 'qmr-media://stem/nothing', volume: 1 }],
  backdrop: 'qmr-media://play/a',
  lyrics: {
    durationSeconds: 5,
    bounds: { x: 0, y: 0, width: 640, height: 360 },
    countIns: [],
    pages: [
      {
        ...{ startSeconds: 0, endSeconds: 5, fadeIn: fade, fadeOut: fade, lines: [line] },
        ...{ isFirstSingers: true, sungColor: null, unsungColor: null, rightToLeft: false },
      },
    ],
  },
};

/**
 * Higher than 16:9, so the width sets the scale, and the picture has to come out at 1600 by 900.
 */
const large = { width: 1600, height: 1000 };

let folder = '';
let pages: DisplayPages;

// The song file and the opened display are shared by the tests, as making them is slow; `openPage`
// keeps the pages themselves apart.
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-picture-'));
  makeSong(join(folder, 'a.mp4'), { id: 'a', seconds: 5, size: '1280x720' });
  pages = await openDisplayPages(folder);
});
afterAll(async () => {
  // The pages go before the folder that their songs are played from.
  await pages.close();
  rmSync(folder, { recursive: true });
});

async function openPage() {
  const display = await pages.open();
  onTestFinished(() => display.page.close());
  return display;
}

test.each([
  ['of a song', large, displayState({ playback: song, next, logo, branding })],
  ['of a song, for the host’s preview', { width: 640, height: 400 }, displayState({ playback: song })],
  ['of the words of a song', large, displayState({ playback: words, next, logo, branding })],
  ['of a banner between songs', large, displayState({ next, logo, branding, roomQrUrl })],
  [
    'of a banner below a logo in the middle',
    large,
    displayState({ next: ['Ana'], logo, branding: { ...branding, displayLogoPosition: 'classic' } }),
  ],
])('the picture that the page makes %s looks like the page', async (_what, size, state) => {
  const { page, show, told } = await openPage();
  await show(state);
  // From 2 on, a video has a frame that can be drawn. Without it both pictures might show an empty
  // video and still agree.
  if (state.playback) await page.waitForFunction(() => (document.querySelector('video')?.readyState ?? 0) >= 2);
  await page.evaluate(async () => {
    // What moves behind the words would move on between the two pictures.
    document.querySelector('video')?.pause();
    // The words of a song are drawn again when their font is there.
    const nextFrame = () => new Promise(requestAnimationFrame);
    // Two frames: what is asked for in the first is drawn by the end of the second. The same wait
    // follows the fonts, as their arrival makes the words draw themselves anew.
    await nextFrame().then(nextFrame);
    await document.fonts.ready;
    await nextFrame().then(nextFrame);
    // The banner still runs, but gets nowhere.
    for (const animation of document.getAnimations())
      Object.assign(animation, { playbackRate: 1e-6, currentTime: 12_000 });
  });

  // A paused song may have nothing that runs, and `picturePage` would then answer with `jpeg:
  // null`. Between songs `always` stays false: the banner, slowed but still running, has to be
  // enough to get a picture.
  const request: PictureRequest = {
    id: 'one',
    ...size,
    quality: 80,
    always: state.playback !== null,
  };
  await page.evaluate((wanted) => standIn.listeners.onPicture?.(wanted), request);
  await page.waitForFunction(() => standIn.sent.some(([member]) => member === 'pictureResult'));
  const [, result] = (await told()).find(([member]) => member === 'pictureResult') ?? [];
  const { jpeg } = result as Extract<PictureResult, { ok: true }>;
  // Taken after the page's own picture has been answered, so neither gets in the way of the other.
  const screenshot = await page.screenshot({ encoding: 'base64' });

  const compared = await page.evaluate(
    async (...addresses) => {
      // Both pictures are brought to this size, whatever they had, which gives 96 by 54 blocks of
      // 10 by 10 dots.
      const [width, height, block] = [960, 540, 10];
      /** How light the picture is in each of its blocks. */
      const lights = addresses.map(async (address) => {
        const picture = new Image();
        picture.src = address;
        await picture.decode();
        const context = new OffscreenCanvas(width, height).getContext('2d');
        if (!context) throw new Error('No canvas.');
        context.drawImage(picture, 0, 0, width, height);
        const { data } = context.getImageData(0, 0, width, height);
        const blocks = new Float64Array((width / block) * (height / block));
        for (let pixel = 0; pixel < width * height; pixel += 1) {
          const column = Math.floor((pixel % width) / block);
          // Row of blocks times 96, plus the column. Pixel 9615 is at x 15, y 10: column 1, row 1,
          // index 97.
          const index = Math.floor(pixel / width / block) * (width / block) + column;
          // Four bytes a pixel. The view begins at this one and copies nothing; the alpha after
          // the three colours is left out.
          const [red = 0, green = 0, blue = 0] = data.subarray(4 * pixel);
          // Each of the 100 pixels adds a hundredth of its lightness, so a block ends between 0
          // for black and 255 for white.
          blocks[index] = (blocks[index] ?? 0) + (red + green + blue) / 3 / block ** 2;
        }
        return { size: [picture.naturalWidth, picture.naturalHeight], blocks };
      });
      const [made, seen] = await Promise.all(lights);
      const differences = made?.blocks.map((light, index) => Math.abs(light - (seen?.blocks[index] ?? 0))) ?? [];
      // The worst block counts, not the average: one lost word would vanish among more than five
      // thousand blocks.
      return { size: made?.size, difference: Math.max(...differences) };
    },
    `data:image/jpeg;base64,${jpeg}`,
    `data:image/png;base64,${screenshot}`,
  );
  // The size is checked before the blocks, because the comparison scales both pictures and would
  // hide a wrong one.
  expect(compared.size).toEqual([size.width, (size.width / 16) * 9]);
  // A missing word makes 100.
  expect(compared.difference).toBeLessThan(40);
});

test('what can’t be pictured spoils none of the next pictures', async () => {
  const { page, show, told } = await openPage();
  // The page lets nothing foreign in but a song.
  await page.setBypassCSP(true);
  // The bypass takes effect when a document is loaded, so the page that is already open has to
  // load again.
  await page.reload();
  await show(displayState({ next, branding }));
  // Asks for one picture and tells whether it was made. Results of earlier requests stay in
  // `told`, hence the search by id; `undefined` means that this one has no answer yet.
  const take = async (id: string) => {
    const request: PictureRequest = { id, width: 320, height: 200, quality: 80, always: true };
    await page.evaluate((wanted) => standIn.listeners.onPicture?.(wanted), request);
    const answer = async () => {
      const results = (await told()).flatMap(([name, result]) => (name === 'pictureResult' ? [result] : []));
      return (results as PictureResult[]).find((result) => result.id === id)?.ok;
    };
    await expect.poll(answer).toBeDefined();
    return answer();
  };
  // An SVG with a `foreignObject`, loaded from a blob address, taints the canvas it is drawn on,
  // and a tainted canvas refuses `toDataURL`. It is decoded before it is appended, so that it
  // really gets drawn.
  await page.evaluate(async () => {
    const foreign =
      '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><foreignObject width="9" height="9"/></svg>';
    const picture = new Image();
    picture.id = 'foreign';
    picture.src = URL.createObjectURL(new Blob([foreign], { type: 'image/svg+xml' }));
    await picture.decode();
    document.body.append(picture);
  });
  expect(await take('foreign')).toBe(false);
  await page.evaluate(() => document.querySelector('#foreign')?.remove());
  // The canvas is kept from picture to picture and a taint can't be taken off it, so this succeeds
  // only if the failure has replaced it.
  expect(await take('own')).toBe(true);
});
