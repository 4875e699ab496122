import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { tmpdir } from 'node:os';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { displayBridge } from '../../src/bridges/display-bridge.ts';
import type { SingerDisplay } from '../../src/main/displays/singer-display.ts';
import { type RunningTrial, runningTrial } from '../../src/main/running.fixture.ts';
import { createPictures } from '../../src/platform/pictures.ts';
import type { AppWindow, Desktop } from '../../src/platform/platform.ts';
import {
  type DisplayPage,
  type DisplayPages,
  displayState,
  openDisplayPages,
} from '../display-page/open-display-pages.ts';

let pages: DisplayPages;
let display: DisplayPage;
let trial: RunningTrial;

/** The rules of the main process, and the page of the singer display in a browser. */
beforeAll(async () => {
  pages = await openDisplayPages(tmpdir());
  display = await pages.open();
  await display.show(displayState({}));
  trial = runningTrial();
  const session = await display.page.createCDPSession();
  // Pictures are handled through a debugging session of the same page that shows them. The casts
  // let this partial desktop stand for a whole one.
  trial.parts.desktop = { pictures: createPictures(async () => session as never) } as Partial<Desktop> as Desktop;
  const send = async (channel: string, request: unknown) => {
    // Other messages to the display are dropped, as the page needs nothing but photos here.
    if (channel !== displayBridge.onPhoto.channel) return;
    await display.page.evaluate((photo) => standIn.listeners.onPhoto?.(photo), request);
    await display.page.waitForFunction(() => standIn.sent.some(([member]) => member === 'photoResult'));
    // The page keeps what it has sent, so earlier results may still be in the list. The last one
    // is taken.
    const results = (await display.told()).filter(([member]) => member === 'photoResult');
    trial.services.audienceOutput.hearPhoto(results.at(-1)?.[1]);
  };
  // The window's send gives back nothing to wait for, so the relay runs on by itself.
  const window: Partial<AppWindow> = { send: (channel, request) => void send(channel, request) };
  const singerDisplay: Partial<SingerDisplay> = {
    window: window as AppWindow,
    ready: true,
    ensureReady: async () => {},
  };
  trial.parts.display = singerDisplay as SingerDisplay;
  // The requests below are made in the name of this singer, who has to be in the show first.
  trial.running.perform({ type: 'addSinger', singer: { id: 'ana', name: 'Ana' } }, 'host');
});
afterAll(async () => {
  trial.close();
  await pages.close();
});

/**
 * The address says JPEG whatever the format is. That is how a PNG under a false name is made.
 */
function picture(size: string, format: 'mjpeg' | 'png'): string {
  const source = ['-f', 'lavfi', '-i', `testsrc=size=${size}`, '-frames:v', '1'];
  const bytes = execFileSync('ffmpeg', ['-v', 'error', ...source, '-c:v', format, '-f', 'image2pipe', 'pipe:1']);
  return `data:image/jpeg;base64,${bytes.toString('base64')}`;
}

/**
 * Show, epoch and revision are read at the moment of the call, so a request is up to date when it
 * leaves. Without a given id it counts as a new command.
 */
const send = (dataUrl: string, commandId: string = randomUUID()) => {
  const { showId, hostEpoch, revision: expectedRevision } = trial.running.state;
  const actor = { role: 'singer', id: 'ana' } as const;
  const request = { actor, commandId, showId, hostEpoch, expectedRevision, stillAuthorized: () => true };
  return trial.services.audienceOutput.requestPhoto(request, dataUrl);
};

// The long side is 1281 pixels, one more than the 1280 that the last test gets accepted. The
// broken picture keeps 1223 characters: 23 of the address's prefix and 1200 of Base64, which are
// 900 bytes, enough for a beginning but not for the image.
test.each([
  ['a PNG that says it is a JPEG', () => picture('320x180', 'png'), 'The photo dimensions are invalid.'],
  ['a side that is too long', () => picture('1281x20', 'mjpeg'), 'The photo dimensions are invalid.'],
  [
    'a picture that breaks off',
    () => `${picture('320x180', 'mjpeg').slice(0, 1223)}`,
    'The photo could not be decoded.',
  ],
  ['another address', () => 'data:image/png;base64,AAAA', 'Choose a supported JPEG or PNG image.'],
])('%s is refused, and nothing is recorded', async (_, photo, message) => {
  const { revision } = trial.running.state;
  // The revision was read before sending, so an equal one in the answer means that the show did
  // not change.
  expect(await send(photo())).toEqual({ ok: false, code: 'PHOTO', message, revision });
});

/** Resolves when the next photo is gone: how long it stood, in milliseconds of the page's own clock. */
const nextPhoto = () =>
  display.page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // The clock starts at the first change that finds the picture and is not set again by
        // later ones. Changes before that are ignored, so an empty page does not count as a photo
        // that has gone.
        let since: number | null = null;
        new MutationObserver(() => {
          if (document.querySelector('.photo img')) since ??= performance.now();
          else if (since !== null) resolve(performance.now() - since);
        }).observe(document.body, { childList: true, subtree: true });
      }),
  );

test('a guest’s photo is drawn anew and seen for ten seconds, by itself', async () => {
  const photo = picture('1280x720', 'mjpeg');
  const { state } = trial.running;
  // The observer has to be in place before the photo is sent, so this promise is awaited at the
  // very end.
  const stood = nextPhoto();
  // The three overlap on purpose. The second repeats the id of the first and shares its answer;
  // the third has an id of its own and meets a display that is taken.
  const sent = [send(photo, 'one'), send(photo, 'one'), send(picture('640x360', 'mjpeg'))] as const;
  const [first, same, other] = await Promise.all(sent);
  expect(first).toEqual({ ok: true, revision: state.revision + 1 });
  expect(same).toEqual(first);
  expect(other).toMatchObject({ ok: false, message: 'A photo is already being shown. Try again shortly.' });

  const shown = await display.page.waitForSelector('.photo img');
  const source = await shown?.evaluate((image) => (image as HTMLImageElement).src);
  expect(source).toMatch(/^data:image\/jpeg;base64,/);
  // Different data shows that the guest's own bytes are not passed on to the display.
  expect(source).not.toBe(photo);
  const { showId, hostEpoch } = state;
  const actor = { role: 'singer', id: 'ana' } as const;
  // The same id once more, now after the command is done: the stored answer comes back instead of
  // a refusal because a photo is standing.
  const again = { actor, commandId: 'one', showId, hostEpoch, expectedRevision: state.revision };
  expect(await trial.services.audienceOutput.requestPhoto({ ...again, stillAuthorized: () => true }, photo)).toEqual(
    first,
  );

  // The bound lies below ten seconds to leave room for the page's timing.
  expect(await stood).toBeGreaterThan(8_000);
});
