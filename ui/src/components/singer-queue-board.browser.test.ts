import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  openQueueDisplay,
  type QueueDisplayPage,
  queueDisplayState,
  turnOf,
} from '../../../test/display-page/open-queue-display.ts';

let display: QueueDisplayPage;
beforeAll(async () => {
  display = await openQueueDisplay();
});
afterAll(() => display.close());

test.each([false, true])(
  'numbers of any length keep their distance from the names; large text: %s',
  async (largeText) => {
    const upcoming = Array.from({ length: 120 }, (_, index) => turnOf([`Singer ${index}`], 'Kettle Song', 'queued'));
    await display.show(queueDisplayState({ upcoming, largeText }, {}));
    const turns = () =>
      display.page.$$eval('ol li', (rows) =>
        rows.map((row) => {
          const [number, name] = [...row.children];
          const digits = document.createRange();
          digits.selectNodeContents(number ?? row);
          const left = name?.getBoundingClientRect().left ?? 0;
          return {
            number: Number(number?.textContent),
            gap: left - digits.getBoundingClientRect().right,
            indent: left - row.getBoundingClientRect().left,
          };
        }),
      );
    for (let last = 0; last < 100; ) {
      const page = await turns();
      last = page.at(-1)?.number ?? 100;
      expect([last, Math.min(...page.map(({ gap }) => gap)) > 12]).toEqual([last, true]);
      expect(new Set(page.map(({ indent }) => Math.round(indent))).size).toBe(1);
      await display.page.keyboard.press('PageDown');
    }
  },
);
