/*
 * Presses, clicks, drags, scrolls and types at random in the host window for as many minutes as
 * RANDOM_MINUTES says, and is skipped without it. One loop performs an action, looks whether the
 * window still shows anything, and now and then refills the show. When an action ends the
 * application, the loop expects a clean exit and starts it again on the same profile. Page errors
 * gather in a list that must be empty at the end, each with the actions that led to it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { KeyInput, Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { chanceFrom } from '../fixtures/chance.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

const minutes = Number(process.env.RANDOM_MINUTES ?? 0);
/**
 * One seeded source feeds every choice, so the same seed draws the same numbers, though the
 * application may answer them at other moments.
 */
const { below, oneOf } = chanceFrom(Number(process.env.RANDOM_SEED ?? 1));

const KEYS: readonly KeyInput[] = [
  ...(['Escape', 'Enter', 'Space', 'Tab', 'Delete', 'Backspace', 'F10', 'ContextMenu', 'Home', 'End'] as const),
  ...(['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'PageDown', 'a', 's', 'o', 'n', 'g', '1', '%'] as const),
];
const CHORDS: readonly KeyInput[] = [
  'f',
  'a',
  'z',
  'c',
  'v',
  's',
  'o',
  'i',
  ',',
  'k',
  'ArrowRight',
  'ArrowLeft',
  'Enter',
];

async function act(host: Page, { width, height }: { width: number; height: number }): Promise<string> {
  // Drawn before the choice, also for actions that don't use them.
  const [x, y] = [below(width), below(height)];
  switch (below(10)) {
    case 0:
    case 1:
    case 2: {
      // Whatever stands there to be pressed, the menus and boxes of the platform too.
      const pressable = await host.$$('>>> :is(button, [role=menuitem], [role=option], input, select, summary)');
      const chosen = pressable.length > 0 ? oneOf(pressable) : null;
      const box = await chosen?.boundingBox();
      const name = await chosen?.evaluate((element) => element.getAttribute('aria-label') ?? element.textContent);
      // An element without a box isn't displayed and can't be pressed. Names that would end the
      // application are passed over here; key chords may still end it.
      if (!box || /^(Quit|Exit|Close Window)/.test(name?.trim() ?? '')) return 'nothing';
      await host.mouse.click(box.x + box.width / 2, box.y + box.height / 2, { count: 1 + below(2) });
      return `press "${name?.trim().slice(0, 40)}"`;
    }
    case 3:
      await host.mouse.click(x, y, { button: 'right' });
      return `right click at ${x}, ${y}`;
    case 4:
      await host.mouse.click(x, y, { count: 1 + below(3) });
      return `click at ${x}, ${y}`;
    case 5:
      await host.mouse.move(x, y);
      await host.mouse.down();
      await host.mouse.move(below(width), below(height), { steps: 5 });
      await host.mouse.up();
      return `drag from ${x}, ${y}`;
    case 6:
      await host.mouse.move(x, y);
      // From -1000 to 999, so the wheel turns both ways.
      await host.mouse.wheel({ deltaY: below(2000) - 1000 });
      return `wheel at ${x}, ${y}`;
    case 7: {
      const key = oneOf(CHORDS);
      const modifier = oneOf(['Control', 'Alt', 'Shift'] as const);
      await host.keyboard.down(modifier);
      await host.keyboard.press(key);
      // Without this the modifier would stay down and change all later actions.
      await host.keyboard.up(modifier);
      return `${modifier} and ${key}`;
    }
    // Takes 8 and 9, so single keys come up twice as often as a drag, but less often than presses,
    // which have three numbers.
    default: {
      const key = oneOf(KEYS);
      for (let times = 1 + below(3); times > 0; times -= 1) await host.keyboard.press(key);
      return `key ${key}`;
    }
  }
}

/**
 * Fails when the work takes over thirty seconds. The work itself isn't stopped, and the timer runs
 * on after a win; its late error does no harm, because the race already listens to it.
 */
const inTime = <Value>(work: Promise<Value>, what: string): Promise<Value> =>
  Promise.race([
    work,
    wait(30_000).then((): never => {
      throw new Error(`It takes too long: ${what}.`);
    }),
  ]);

test.runIf(minutes > 0)(
  'whatever random hands do in a night, the host window is never empty and shows no error',
  { timeout: (minutes + 5) * 60_000 },
  async () => {
    const profile = mkdtempSync(join(tmpdir(), 'melvane-random-'));
    const screens = [
      { width: 1280, height: 800 },
      { width: 1280, height: 720 },
    ];
    // Lengths run from 4 to 34 seconds in steps of five: song 6 lasts 4 + 6 * 5 = 34, and song 7
    // starts over at 4.
    const songs = Array.from({ length: 30 }, (_, index) => ({ id: `s${index}`, seconds: 4 + (index % 7) * 5 }));
    const requests = songs.map(({ id }, index) => [`Singer ${index % 9}`, id] as const);
    prepareNight(profile, { songs, requests, settings: { autoAdvance: true } });
    const faults: string[] = [];
    const last: string[] = [];
    const start = async (): Promise<StartedApp> => {
      const app = await startApp({ profile, screens });
      // Belongs to one window, so each restart has to listen anew.
      app.host.on('pageerror', (error) => faults.push(`${String(error)} after ${last.join('; ')}`));
      return app;
    };
    let app = await start();
    const deadline = Date.now() + minutes * 60_000;
    let emptyFor = 0;
    let actions = 0;
    try {
      while (Date.now() < deadline) {
        const { host } = app;
        try {
          last.push(await inTime(act(host, { width: 1280, height: 800 }), last.join('; ')));
        } catch (error) {
          // The hands have quit the application, which may happen.
          if (!host.isClosed() && !String(error).includes('closed')) throw error;
          expect(await app.ended(), last.join('; ')).toBe(0);
          app = await start();
          continue;
        }
        if (last.length > 12) last.shift();
        actions += 1;
        // Empty means neither a playback button nor a dialog. A question that fails counts as not
        // empty, since the window may just have closed; the next action finds that out.
        const isEmpty = await inTime(
          host.evaluate(() => !document.querySelector('[aria-label="Playback controls"] button, dialog')),
          last.join('; '),
        ).catch(() => false);
        // Only an unbroken run counts, as the window may be bare for a moment. The 21st empty look
        // in a row fails the test.
        emptyFor = isEmpty ? emptyFor + 1 : 0;
        if (emptyFor > 20) throw new Error(`The window is empty after ${last.join('; ')}`);
        if (actions % 100 === 0) {
          // Closes what may be open before the show is topped up.
          await host.keyboard.press('Escape');
          await host.evaluate(async () => {
            const { playback, requests, versions, singers } = await qmr.getState();
            // With fewer than five requests left, the first ten versions are requested again;
            // otherwise the slice is empty. Without this the hands could clear the queue and have
            // little left to disturb.
            for (const { id } of versions.slice(0, requests.length < 5 ? 10 : 0)) {
              const singerId = singers[0]?.id ?? null;
              await qmr.command({ type: 'request', requestId: crypto.randomUUID(), singerId, versionId: id });
            }
            if (!playback) await qmr.playPause();
          });
          console.log(`${actions} actions, ${faults.length} errors`);
        }
      }
      expect(faults).toEqual([]);
      expect(await app.quit()).toBe(0);
    } finally {
      console.log(`${actions} actions; errors: ${faults.join('\n')}; last: ${last.join('; ')}`);
      await app.kill();
      rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
    }
  },
);
