/*
 * Plays a whole karaoke night through the application's window, from the first setup to the last
 * song, by mouse or by keyboard. `testWholeNight` holds the journey once and acts through a
 * `NightHands` object, one for each way of input. After a step, `becomes` reads the window and the
 * profile's database into the same `Night` form and waits until both equal what is expected. `app`
 * holds the application that is running, also after the restart in the middle, so that it is
 * killed even when a step fails.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import { orderedFuture } from '../../src/domain/show/ordered-future.ts';
import type { QueueRequest, ShowState } from '../../src/domain/show/state.ts';
import { click, goTo, type Hands, keyboard, mouse } from './hands.ts';
import { makeSong } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

/** In the order of the requests. Nobody asks for the last one. */
const SONGS = [
  ['Ana', 'Fog', 200],
  ['Ana', 'Tram', 1],
  ['Bo', 'Kettle', 1],
  ['Bo', 'Lemons', 1],
  ['Cleo', 'Porch', 1],
  ['Cleo', 'Harbour', 1],
  ['Dev', 'Umbrellas', 200],
  ['Dev', 'Gravel', 1],
  ['Eve', 'Midnight', 1],
  ['Eve', 'Postcards', 1],
  [null, 'Last Bus', 200],
] as const;
const SINGERS = ['Ana', 'Bo', 'Cleo', 'Dev', 'Eve'] as const;
/** At the end eight songs are sung in one go. */
const patiently = { timeout: 60_000 };

let home = '';
let app: StartedApp | null = null;
beforeAll(() => {
  home = mkdtempSync(join(tmpdir(), 'melvane-night-'));
  // The journey later chooses the folder by the bare name "Karaoke", so the application has to see
  // this folder as its home.
  vi.stubEnv('HOME', home);
  mkdirSync(join(home, 'Karaoke'));
  for (const [, title, seconds] of SONGS) {
    makeSong(join(home, 'Karaoke', `The Lanterns - ${title}.mp4`), { id: title, seconds });
  }
});
afterEach(async () => {
  await app?.kill();
  app = null;
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

/** What only these journeys do. */
interface NightHands extends Hands {
  queueSong(host: Page, title: string, singer: string): Promise<void>;
  /** Above the turn that is two places further up. */
  moveUpByTwo(host: Page, turn: string): Promise<void>;
  chooseForSinger(host: Page, singer: string, item: string): Promise<void>;
  chooseForSong(host: Page, title: string, item: string): Promise<void>;
  seekToEnd(host: Page): Promise<void>;
}

const searchFor = async (host: Page, words: string) => {
  await host.keyboard.type(words);
  // The list may still show the songs of the search before. The callers act on the first row, so
  // it has to begin with the title first.
  await host.waitForFunction(
    (title) => document.querySelector('[aria-label="Songs"] [role=option]')?.textContent.startsWith(title),
    {},
    words,
  );
};
const chooseSinger = async (host: Page, singer: string) => {
  // Typed keys go to whatever has the focus, so the field of the dialog must have it before the
  // name is typed.
  await host.waitForSelector('dialog input:focus');
  await host.keyboard.type(singer);
};

const byMouse: NightHands = {
  ...mouse,
  async queueSong(host, title, singer) {
    const field = await host.waitForSelector('[aria-label="Search library"]');
    // Three clicks select the words of an earlier search, and typing replaces them.
    await field?.click({ count: 3 });
    await searchFor(host, title);
    // On the title: the artist is a link.
    await host.locator('[aria-label="Songs"] [role=option]').click({ count: 2, offset: { x: 20, y: 20 } });
    await chooseSinger(host, singer);
    await mouse.press(host, 'Add to Queue');
  },
  async moveUpByTwo(host, turn) {
    const places = await host.$$eval('aside [role=option]', (rows) =>
      rows.map((row) => {
        const { left, top, width, height } = row.getBoundingClientRect();
        return { text: row.textContent, x: left + width / 2, y: top + height / 2 };
      }),
    );
    const from = places.findIndex(({ text }) => text.includes(turn));
    // A turn at index 3 is dragged to the one at index 1. For a turn in the first two places, or
    // one that isn't found, there is no target, and the error below says so.
    const [target, dragged] = [places[from - 2], places[from]];
    if (!target || !dragged) throw new Error(`"${turn}" can't be moved.`);
    await host.mouse.move(dragged.x, dragged.y);
    await host.mouse.down();
    await host.mouse.move(target.x, target.y, { steps: 4 });
    // The last move ends two pixels above the middle of the target, so that the turn lands before
    // it and not after it.
    await host.mouse.move(target.x, target.y - 2, { steps: 2 });
    await host.mouse.up();
  },
  async chooseForSinger(host, singer, item) {
    await mouse.press(host, `Actions for ${singer}`);
    await click(host, item, 'menuitem');
  },
  async chooseForSong(host, title, item) {
    await mouse.press(host, 'Open library search');
    await searchFor(host, title);
    await host.locator('[aria-label="Songs"] [role=option]').click({ button: 'right' });
    await click(host, item, 'menuitem');
  },
  async seekToEnd(host) {
    // Until the slider has lost its `aria-disabled`, a click on it would move nothing.
    const slider = await host.waitForSelector('[aria-label="Playback position"]:not([aria-disabled])');
    const box = await slider?.boundingBox();
    // Four pixels from the right edge are still on the slider. If it is 400 pixels wide, that is
    // about 198 seconds into a song of 200, and the rest plays out.
    if (box) await host.mouse.click(box.x + box.width - 4, box.y + box.height / 2);
  },
};

const chord = async (host: Page, modifier: 'Control' | 'Shift', key: 'KeyF' | 'F10') => {
  await host.keyboard.down(modifier);
  await host.keyboard.press(key);
  // Without this the modifier would stay down for all that is typed next.
  await host.keyboard.up(modifier);
};

const byKeyboard: NightHands = {
  ...keyboard,
  async queueSong(host, title, singer) {
    await chord(host, 'Control', 'KeyF');
    await searchFor(host, title);
    // Goes from the search field to the first song, which `searchFor` has waited for.
    await host.keyboard.press('ArrowDown');
    await host.keyboard.press('Enter');
    await chooseSinger(host, singer);
    await host.keyboard.press('Enter');
  },
  async moveUpByTwo(host, turn) {
    await goTo(host, '01', 'Tab');
    // Walks down the queue until the focused row contains the turn. The turn has to be in the
    // queue, for nothing else ends the loop.
    while (!(await host.evaluate((text) => document.activeElement?.textContent.includes(text), turn))) {
      await host.keyboard.press('ArrowDown');
    }
    for (let times = 0; times < 2; times += 1) {
      await keyboard.press(host, 'Move up');
    }
  },
  async chooseForSinger(host, singer, item) {
    await keyboard.press(host, `Actions for ${singer}`);
    await goTo(host, item, 'ArrowDown');
    await host.keyboard.press('Enter');
  },
  async chooseForSong(host, title, item) {
    await chord(host, 'Control', 'KeyF');
    await searchFor(host, title);
    await host.keyboard.press('ArrowDown');
    // Shift and F10 open the context menu of the focused song, as the right button does for the
    // mouse.
    await chord(host, 'Shift', 'F10');
    await goTo(host, item, 'ArrowDown');
    await host.keyboard.press('Enter');
  },
  async seekToEnd(host) {
    await host.waitForSelector('[aria-label="Playback position"]:not([aria-disabled])');
    await goTo(host, 'Playback position', 'Tab');
    // The End key takes a slider to its highest value, here the end of the song.
    await host.keyboard.press('End');
  },
};

interface Night {
  /** Who is on stage or next, and with what. */
  readonly stage: string;
  readonly queue: readonly string[];
}

/**
 * Reads the night as it is drawn. The names in a row of the queue are joined to "Bo: Kettle", the
 * same form that `describe` gives, so that window and file can be compared as text.
 */
const inWindow = (host: Page): Promise<Night> =>
  host.evaluate(() => {
    const textOf = (selector: string) => document.querySelector(selector)?.textContent ?? '';
    const turns = [...document.querySelectorAll('aside [role=option]')].map((row) =>
      Array.from(row.querySelectorAll('bdi, [dir=auto]'), ({ textContent }) => textContent).join(': '),
    );
    // From the status "Next · Ana" and the song "Fog" comes "Next · Ana: Fog".
    const song = textOf('[aria-label="Playback controls"] strong');
    return { stage: `${textOf('header [role=status]')}: ${song}`, queue: turns };
  });

function storedShow(profile: string): { readonly show: ShowState; readonly position: number } {
  // Read-only, since the running application writes to the same file. Each poll opens it anew and
  // closes it again.
  const db = new DatabaseSync(join(profile, 'show.sqlite'), { readOnly: true });
  const show = JSON.parse(String(db.prepare('SELECT value FROM show_state').get()?.value));
  const position = Number(db.prepare('SELECT position FROM checkpoint').get()?.position ?? 0);
  db.close();
  return { show, position };
}

function describe({ singers, versions }: ShowState, { singerId, versionId }: QueueRequest): string {
  // A request without a known singer reads "Unassigned", as the song does that is played straight
  // from the library.
  const singer = singers.find(({ id }) => id === singerId)?.name ?? 'Unassigned';
  return `${singer}: ${versions.find(({ id }) => id === versionId)?.title}`;
}

/**
 * Tells the stored night in the words of the window. The order comes from the application's own
 * `orderedFuture`, so it is the lists written out in the test that check whether this order is
 * right.
 */
function inFile(profile: string): Night {
  const { show } = storedShow(profile);
  const { playback, stagedRequestId } = show;
  // A song in playback, playing or paused, goes before one that is merely staged. With neither, no
  // request is found and the stage reads as an empty player.
  const current = show.requests.find(({ id }) => id === (playback?.requestId ?? stagedRequestId));
  const place = playback ? { playing: 'On stage', paused: 'Paused' }[playback.status] : 'Next';
  return {
    stage: current ? `${place} · ${describe(show, current)}` : 'Player ready: No song selected',
    queue: orderedFuture(show, 'singer', Date.now()).map((request) => describe(show, request)),
  };
}

/** By mouse and by keyboard in a file each, so that they can run beside each other. */
export function testWholeNight(by: 'mouse' | 'keyboard'): void {
  const hands = by === 'mouse' ? byMouse : byKeyboard;
  test(`a whole night by ${by}, and at each step the window says what is stored`, async () => {
    const profile = join(home, 'profile');
    mkdirSync(profile);
    // Only the turns in sight are drawn: without the preview all of them are.
    const hostVisiblePanels = { ...DEFAULT_SETTINGS.hostVisiblePanels, preview: false };
    // Has to be written before the first start, which then opens with the setup dialog that the
    // journey fills in.
    writeFileSync(
      join(profile, 'settings.json'),
      JSON.stringify({ ...DEFAULT_SETTINGS, hostSetupPending: true, hostVisiblePanels }),
    );
    const start = async () => {
      app = await startApp({ profile, screens: [{ width: 1440, height: 900 }] });
      return app.host;
    };
    // The restart brings another page, and `becomes` reads whichever one stands in this variable.
    let host = await start();
    const becomes = async (stage: string, queue: readonly string[]) => {
      const night = { stage, queue };
      // Each poll reads both sides anew, so one may lag behind the other for a while, but in the
      // end they must agree in the same look.
      const both = async () => ({ inWindow: await inWindow(host), inFile: inFile(profile) });
      await expect.poll(both, patiently).toEqual({ inWindow: night, inFile: night });
    };

    await host.waitForSelector('dialog input:focus');
    await host.keyboard.type('Nettlewick Social Club');
    await host.keyboard.press('Tab');
    await host.keyboard.type('nettlewick');
    await hands.press(host, 'Continue');
    await host.waitForFunction(() => !document.querySelector('dialog'));

    await hands.chooseFromMenu(host, 'File', 'Import Folder…');
    await hands.chooseFile(host, 'Karaoke', 'Import');
    // Eleven is the number of entries in `SONGS` and has to change with it.
    await host.waitForSelector('main ::-p-text(11 processed · 11 imported)');
    expect(
      storedShow(profile)
        .show.versions.map(({ title }) => title)
        .toSorted(),
    ).toEqual(SONGS.map(([, title]) => title).toSorted());

    await hands.press(host, 'Singers');
    // The field is entered once. For each further singer the typing relies on the focus being back
    // in it after "Add singer".
    await hands.goInto(host, 'Singer name');
    for (const singer of SINGERS) {
      await host.keyboard.type(singer);
      await hands.press(host, 'Add singer');
      // The window takes nothing more before its answer is here.
      await host.waitForSelector(`::-p-text(${singer} added.)`);
    }
    expect(storedShow(profile).show.singers.map((singer) => singer.name)).toEqual(SINGERS);

    for (const [singer, title] of SONGS) {
      if (singer === null) continue;
      await hands.queueSong(host, title, singer);
      await host.waitForFunction(() => !document.querySelector('dialog'));
    }
    const first = 'Ana: Fog';
    // Everybody's second song comes after everybody's first, although each singer's two were
    // requested one right after the other.
    const later = ['Ana: Tram', 'Bo: Lemons', 'Cleo: Harbour', 'Dev: Gravel', 'Eve: Postcards'];
    // A song that is next still stands in the queue as well; once it is on stage it no longer
    // does.
    await becomes(`Next · ${first}`, [first, 'Bo: Kettle', 'Cleo: Porch', 'Dev: Umbrellas', 'Eve: Midnight', ...later]);

    // Takes Dev's song from the fourth place to the second, directly behind Ana's.
    await hands.moveUpByTwo(host, 'Umbrellas');
    const second = 'Dev: Umbrellas';
    const others = ['Bo: Kettle', 'Cleo: Porch', 'Eve: Midnight', ...later];
    await becomes(`Next · ${first}`, [first, second, ...others]);

    await hands.press(host, 'Singers');
    await hands.chooseForSinger(host, 'Bo', 'Hold until returned');
    const isBo = (turn: string) => turn.startsWith('Bo');
    const withoutBo = others.filter((turn) => !isBo(turn));
    // On hold, both of Bo's songs go behind all others and keep their own order. His return brings
    // back the queue as it was, with Dev's move kept.
    await becomes(`Next · ${first}`, [first, second, ...withoutBo, ...others.filter(isBo)]);
    await hands.chooseForSinger(host, 'Bo', 'Return now');
    await becomes(`Next · ${first}`, [first, second, ...others]);

    await hands.press(host, 'Play/Pause');
    await becomes(`On stage · ${first}`, [second, ...others]);
    await hands.press(host, 'Play/Pause');
    await becomes(`Paused · ${first}`, [second, ...others]);
    const elapsed = () => host.$eval('[aria-label="Elapsed time"]', ({ textContent }) => textContent);
    // Takes 12 from "0:12". The minutes can be left out because the song is still in its first
    // one.
    const seconds = async () => Number((await elapsed()).split(':')[1]);
    const before = await seconds();
    await hands.press(host, 'Forward 10 seconds');
    await expect.poll(seconds, patiently).toBeGreaterThanOrEqual(before + 10);

    await hands.chooseFromMenu(host, 'File', 'Quit');
    // The exit code shows that the application ended by itself. The next start uses the same
    // profile and must find the song paused, with the same queue behind it.
    expect(await app?.ended()).toBe(0);
    host = await start();
    await becomes(`Paused · ${first}`, [second, ...others]);
    // A stored position of 12.7 seconds must read "0:12". The jump of 10 seconds before has made
    // sure of two digits.
    await expect.poll(elapsed, patiently).toBe(`0:${Math.floor(storedShow(profile).position)}`);

    await hands.press(host, 'Play/Pause');
    await becomes(`On stage · ${first}`, [second, ...others]);
    await hands.press(host, 'Skip');
    await host.waitForSelector('dialog');
    // The first press opens a question, and this one confirms it with the button of the same name
    // in the dialog.
    await hands.press(host, 'Skip');
    await becomes(`On stage · ${second}`, others);

    await hands.chooseForSong(host, 'Last Bus', 'Play Song Now');
    // The song from the library interrupts Dev's, which goes back to the front of the queue and
    // comes on stage again when the library's song is over.
    await becomes('On stage · Unassigned: Last Bus', [second, ...others]);
    await hands.seekToEnd(host);
    await becomes(`On stage · ${second}`, others);
    // After this the eight songs in `others`, of one second each, follow by themselves until the
    // queue is empty.
    await hands.seekToEnd(host);
    await becomes('Player ready: No song selected', []);

    await hands.press(host, 'Requests');
    const { show } = storedShow(profile);
    // With the queue empty, all stored requests belong to the past. The window lists them the
    // other way round, with the last one first.
    const past = show.requests.map((request) => `${describe(show, request)} · The Lanterns · ${request.status}`);
    const told = () =>
      host.$$eval('main details li', (turns) =>
        turns.map((turn) => `${turn.querySelector('strong')?.textContent}: ${turn.querySelector('p')?.textContent}`),
      );
    await expect.poll(told, patiently).toEqual(past.toReversed());
  });
}
