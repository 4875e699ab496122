/*
 * Opens the queue display in a browser and measures what the style sheet and the board make of it
 * together: distances, the size of a name, and text that overflows its place. One display serves
 * every test here and is closed after the last; each test shows its own state before it measures.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../src/domain/settings/default-settings.ts';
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
    // Enough turns for places with one, two and three digits.
    const upcoming = Array.from({ length: 120 }, (_, index) => turnOf([`Singer ${index}`], 'Kettle Song', 'queued'));
    await display.show(queueDisplayState({ upcoming, largeText }, {}));
    const turns = () =>
      display.page.$$eval('ol li', (rows) =>
        rows.map((row) => {
          const [number, name] = [...row.children];
          const digits = document.createRange();
          // Measures the digits themselves: the box around them may be wider and would hide a gap
          // that is too small.
          digits.selectNodeContents(number ?? row);
          const left = name?.getBoundingClientRect().left ?? 0;
          return {
            number: Number(number?.textContent),
            gap: left - digits.getBoundingClientRect().right,
            indent: left - row.getBoundingClientRect().left,
          };
        }),
      );
    // Turns pages until one ends at place 100 or later. A page without rows also ends the loop,
    // but fails below, as it has no indent to count.
    for (let last = 0; last < 100; ) {
      const page = await turns();
      last = page.at(-1)?.number ?? 100;
      // `last` stands on both sides so that a failure tells which page it was.
      expect([last, Math.min(...page.map(({ gap }) => gap)) > 12]).toEqual([last, true]);
      expect(new Set(page.map(({ indent }) => Math.round(indent))).size).toBe(1);
      await display.page.keyboard.press('PageDown');
    }
  },
);

/**
 * The first has 35 letters and counts as long, both for its style (over 26) and for the rows of a
 * page (over 30). The second has 26 and is just within both.
 */
const LONG_NAMES = ['Maximiliana Featheringstone-Okonkwo', 'Konstantina Bellweather-Ox'];
const LONG_TITLE = 'I Left the Porch Light On for the Neighbour’s Cat';
const FULL_BOARD = {
  roomQrUrl: 'https://rooms.example/marsh',
  branding: { ...DEFAULT_SETTINGS, bannerEnabled: true, bannerText: 'Soup is ready.', bannerPosition: 'top' },
} as const;

test('who sings is read from afar, also with a long title on a board that shows everything', async () => {
  const now = {
    ...turnOf([], LONG_TITLE, 'playing'),
    singers: [{ name: 'Ottoline Marsh', points: 1240, songsSung: 12 }],
  };
  await display.show(
    queueDisplayState({ now, next: { ...now, status: 'ready' }, showPoints: true, showSongsSung: true }, FULL_BOARD),
  );
  // The first match is the singer's name in the first card, as names come before title and artist.
  const size = () =>
    display.page.$eval('section h2 ~ p', (name) => [
      name.textContent,
      Number.parseFloat(getComputedStyle(name).fontSize),
    ]);
  await expect.poll(size).toEqual(['Ottoline Marsh', 36]);
});

test.each([
  { content: 'rotation', largeText: false, singers: 1 },
  { content: 'rotation', largeText: true, singers: 1 },
  { content: 'rotation', largeText: false, singers: 2 },
  { content: 'rotation', largeText: true, singers: 2 },
  { content: 'all-singers', largeText: false, singers: 1 },
] as const)('no line is cut through its letters below long names: %o', async ({ content, largeText, singers }) => {
  const roster = LONG_NAMES.map((name) => ({ name, points: 1240, songsSung: 12 }));
  // With one singer the two names take turns by index; with two, both sing each turn.
  const turn = <Status extends string>(status: Status, index: number) => ({
    ...turnOf([], LONG_TITLE, status),
    singers: singers === 2 ? roster : roster.slice(index % 2, (index % 2) + 1),
  });
  // Fills the page in each case: with totals shown, a rotation page holds 6 or 4 of the eight
  // turns, and the roster page exactly these twelve singers.
  const queue = {
    ...{ content, largeText, showPoints: true, showSongsSung: true, resetKey: 2 },
    now: turn('playing', 0),
    next: turn('ready', 0),
    upcoming: Array.from({ length: 8 }, (_, index) => turn(index === 1 ? 'preparing' : 'queued', index)),
    roster: Array.from({ length: 6 }, () => roster).flat(),
  };
  await display.show(queueDisplayState(queue, FULL_BOARD));
  // A line that the board has hidden has no height and isn't counted as written. The pixel of
  // tolerance is the same as the board's own.
  const places = () =>
    display.page.$$eval('li, section:has(> h2)', (all) =>
      all.map((place) => ({
        isCut: place.scrollHeight > place.clientHeight + 1,
        lines: [...place.querySelectorAll('p')].flatMap((line) => (line.clientHeight > 0 ? line.textContent : [])),
      })),
    );
  // Polled, as the board fits its text again when fonts have loaded.
  await expect.poll(async () => (await places()).filter(({ isCut }) => isCut)).toEqual([]);
  const written = (await places()).map(({ lines }) => lines);
  // Without places the loop below would pass unseen. The smallest case has two cards and four
  // turns.
  expect(written.length).toBeGreaterThan(5);
  for (const lines of written) {
    // Names have to stay whatever else is left out; the lines stand on both sides to be seen in a
    // failure.
    expect([lines, lines.filter((line) => LONG_NAMES.includes(line)).length]).toEqual([lines, singers]);
    // The points of partners go before what they sing.
    if (content === 'rotation') expect(lines).toContainEqual(expect.stringContaining(LONG_TITLE));
    // Of one singer there is room for everything.
    if (singers === 1) expect(lines.length).toBeGreaterThanOrEqual(content === 'rotation' ? 3 : 2);
  }
});
