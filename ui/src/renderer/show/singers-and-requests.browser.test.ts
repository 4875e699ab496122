/*
 * Drives the real host page in a browser to test adding singers, their absences, the review of
 * requests and the dialog that gives a song to a singer. One page is opened before the tests and
 * shared by them; each test first calls load with START or a variant of it, so that it doesn't
 * build on the show of the one before. Input goes through the page's keyboard and mouse, while qmr
 * is used to change or read the show directly. Because the page answers in its own time, the
 * helpers and tests wait for a visible result before they go on.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { KeyInput } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { clickAgain } from '../../../../test/host-page/click-again.ts';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// If opening the page failed, host was never set, and the optional call keeps that first error
// from being joined by another.
afterAll(() => host?.close());

const click = (text: string) => host.page.locator(`::-p-text(${text})`).click();
/**
 * Waits until some matching element contains the text, and fails by timeout. The selector and text
 * are passed as arguments because the callback runs in the page, where the test's variables don't
 * exist.
 */
const says = (selector: string, text: string) =>
  host.page.waitForFunction(
    (where, wanted) => [...document.querySelectorAll(where)].some((element) => element.textContent?.includes(wanted)),
    {},
    selector,
    text,
  );
/**
 * Prefers the label to the text, so a button that shows just "⋯" is still told apart by its
 * singer.
 */
const focused = () =>
  host.page.evaluate(() => {
    const { activeElement: element } = document;
    return element?.getAttribute('aria-label') ?? element?.textContent;
  });

test('singers are added one after the other, without leaving the field', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'empty' });
  await click('Singers');
  await page.click('input[placeholder="Enter a name"]');
  for (const name of ['Wilhelmina', 'さくら', 'Big Dave']) {
    await page.keyboard.type(name);
    await page.keyboard.press('Enter');
    await says('[role=status]', `${name} added.`);
    // Focused and showing its placeholder means that the field is empty again and ready for the
    // next name.
    await page.waitForFunction(() => document.querySelector('main input')?.matches(':focus:placeholder-shown'));
  }
  const names = () => page.$$eval('main li strong', (names) => names.map((name) => name.textContent));
  await expect.poll(names).toEqual(['Wilhelmina', 'さくら', 'Big Dave']);

  // Nor does the host wait while a name is being saved.
  await page.evaluate(() => {
    // The original command is taken first, since the wrapper below must call it and not itself.
    // Until save() is called, commands sent through the wrapper stay pending.
    const { command } = qmr;
    const saved = Promise.withResolvers<void>();
    Object.assign(qmr, { command: (one: Parameters<typeof command>[0]) => saved.promise.then(() => command(one)) });
    Object.assign(globalThis, { save: saved.resolve });
  });
  // Both names are entered while the first is still unsaved. If the field were cleared only after
  // saving, "Bo" would be appended to "Ana".
  for (const name of ['Ana', 'Bo']) {
    await page.keyboard.type(name);
    await page.keyboard.press('Enter');
  }
  await page.evaluate('save()');
  await expect.poll(names).toEqual(['Wilhelmina', 'さくら', 'Big Dave', 'Ana', 'Bo']);
});

test('by keyboard: a singer is away for 12 minutes, then on hold, then back', async () => {
  const { page, load } = host;
  // Who is away stands last, and only the rows in sight are drawn.
  await load({ ...START, height: 1300 });
  await click('Singers');
  // Opens Mo's menu from the keyboard, presses the given keys and expects the menu to close with
  // the focus back on the same button. That lets the calls follow each other without a mouse.
  const choose = async (...keys: readonly string[]) => {
    await page.focus('[aria-label="Actions for Mo"]');
    await page.keyboard.press('Enter');
    await page.waitForSelector('[role=menu]');
    for (const key of keys) await page.keyboard.press(key as 'Tab');
    await page.waitForFunction(() => !document.querySelector('[role=menu]'));
    expect(await focused()).toBe('Actions for Mo');
  };
  // The absence field starts with "5". Backspace removes it, so 1 and 2 leave 12 as the number of
  // minutes.
  await choose('ArrowDown', 'Backspace', '1', '2', 'Tab', 'Enter');
  await says('aside [role=option]', 'Unavailable · back in 12 min');
  await choose('ArrowUp', 'ArrowUp', 'Enter');
  await says('aside [role=option]', 'Singer on hold');
  await choose('ArrowDown', 'Enter');
  await says('[role=status]', 'Singer returned to the rotation.');
  // The first match is the top row of the queue, so this also checks that Mo regains the first
  // place on returning.
  expect(await page.$eval('aside [role=option] strong', (name) => name.textContent)).toBe('Mo');
});

test('the queue leads to one singer out of 500', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  await page.focus('aside [data-row="0"]');
  await page.keyboard.press('End');
  // The last row may be a duet, whose names are joined by " & ". The comparison below takes the
  // first of the two.
  const singer = await page.$eval('aside :focus strong', (name) => name.textContent);
  await page.keyboard.press('ContextMenu');
  await click('Singer availability…');
  await page.waitForSelector('main li:focus-within');
  expect(await page.$eval('main li:focus-within strong', (name) => name.textContent)).toBe(singer?.split(' & ')[0]);
});

test('requests are accepted with one key after the other', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { autoApprove: false }, height: 1300 });
  await page.evaluate(async () => {
    // These two join the one request that the show already has in review, which makes three rows.
    // Accepting them one by one leaves 2, 1 and 0.
    for (const versionId of ['version-1', 'version-4']) {
      await qmr.command({ type: 'request', requestId: `late-${versionId}`, singerId: null, versionId });
    }
  });
  await click('Requests');
  await says('main li', 'Kettle Song');
  await page.focus('main li button');
  for (const left of [2, 1, 0]) {
    // Nothing sets the focus inside the loop. After each acceptance it must have moved to the next
    // request's button by itself.
    expect(await focused()).toBe('Accept');
    await page.keyboard.press('Enter');
    await page.waitForFunction((count) => document.querySelectorAll('main li').length === count, {}, left);
  }
  await says('main', 'No requests waiting for review.');
  expect(await page.$$eval('aside [role=option]', (rows) => rows.length)).toBe(13);
});

test('a new singer stays chosen when the request is refused, and the next try takes the same one', async () => {
  const { page, load } = host;
  await load(START);
  // Sets the whole policy anew each time, so an empty list lifts an earlier exclusion.
  const allow = (excludeVersionIds: readonly string[]) =>
    page.evaluate(
      (excluded) =>
        qmr.command({
          type: 'setPolicy',
          policy: { ageRestricted: false, includeVersionIds: null, excludeVersionIds: excluded },
        }),
      excludeVersionIds,
    );
  await page.type('input[type=search]', 'porch light');
  await page.locator('main [data-row="0"] ::-p-text(Porch Light)').click();
  await page.keyboard.press('Enter');
  await page.waitForSelector('dialog input:focus');
  await page.keyboard.type('Wilhelmina');

  // The song is excluded after the dialog has opened. It could still be picked, and the refusal
  // comes when the request is sent.
  await allow(['version-4']);
  await page.keyboard.press('Enter');
  await says('dialog [role=alert]', 'Could not add request: Version is not available');
  await page.waitForSelector('dialog input:focus');
  // The note is empty and not "New singer": the first try has already added Wilhelmina, although
  // her request was refused.
  expect(await singerField()).toEqual({ text: 'Wilhelmina', note: '' });

  await allow([]);
  await page.keyboard.press('Enter');
  await says('aside [role=option]', 'Wilhelmina');
  await click('Singers');
  const names = await page.$$eval('main li strong', (all) => all.map((name) => name.textContent));
  // Had the second try added her again, the name would stand here twice.
  expect(names.filter((name) => name === 'Wilhelmina')).toHaveLength(1);
});

/** Opens "Add to Queue" for the song that the search finds. */
const queue = async (words: string) => {
  await host.page.type('input[type=search]', words);
  await host.page.locator('main [data-row="0"] [dir=auto]').click();
  await host.page.keyboard.press('Enter');
  await host.page.waitForSelector('dialog input:focus');
};
/**
 * One sign stands for one key, so a plain string can spell a whole sequence: "Mo<<" types two
 * letters and deletes both. Other characters have no entry and are typed as they are.
 */
const KEYS: Readonly<Record<string, KeyInput | undefined>> = {
  '<': 'Backspace',
  '↓': 'ArrowDown',
  '↑': 'ArrowUp',
  '⏎': 'Enter',
  '⇥': 'Tab',
  '⎋': 'Escape',
};
const typeKeys = async (keys: string) => {
  const { keyboard } = host.page;
  for (const letter of keys) {
    const key = KEYS[letter];
    if (key) await keyboard.press(key);
    else await keyboard.type(letter);
  }
};
/**
 * Gives the field's text together with the note beside it. Only a text node that comes first in
 * the status element counts as a note; with none there, the note is an empty string.
 */
const singerField = (name = 'Singer') =>
  host.page.$eval(`::-p-aria([name="${name}"][role="combobox"])`, (field) => {
    const note = field.closest('div')?.querySelector('[role=status]')?.firstChild;
    return { text: field instanceof HTMLInputElement && field.value, note: note instanceof Text ? note.data : '' };
  });
const inList = () => host.page.$$eval('dialog [role=option]', (entries) => entries.map((entry) => entry.textContent));
/**
 * Adds a singer by command, past the dialog, as if somebody had joined meanwhile. The caller picks
 * the id, which lets a test tell two singers of the same name apart.
 */
const addSinger = (id: string, name: string) =>
  host.page.evaluate((singer) => qmr.command({ type: 'addSinger', singer }), { id, name });
test('what the field shows is who gets the song', async () => {
  const { page, load } = host;
  await load(START);
  // Two singers share the name Anna, and José and Jose differ by an accent alone, so a name by
  // itself doesn't settle who is meant.
  const others = { anna: 'Anna', 'other anna': 'Anna', chloë: 'Chloë', josé: 'José', jose: 'Jose', monty: 'Monty' };
  for (const [id, name] of Object.entries(others)) await addSinger(id, name);
  // New singers are looked for from this index on. It has to be read after the six above were
  // added and before the first song is queued.
  const known = await page.evaluate(() => qmr.getState().then(({ singers }) => singers.length));
  await queue('fog');
  /** The id of a singer who was there, or the name of one who is new. */
  const sung = [
    ['Ann', 'Ann'],
    ['chloe', 'chloë'],
    ['Pri↓', 'singer-9'],
    ['Mo', 'singer-2'],
    ['Mo↓', 'monty'],
    ['Mo Ann', 'Mo Ann'],
    ['Big Davee<', 'singer-6'],
    ['jose', 'jose'],
    ['José', 'josé'],
    ['jose↓', 'josé'],
    ['Anna', 'anna'],
    ['Anna (2)', 'other anna'],
    ['Pri↓Ines', 'Ines'],
    ['Pri⎋', 'Pri'],
    ['Mo<<', null],
    [' ↓', 'singer-0'],
    // "Add a new singer…" takes any name.
    ['↑⏎Mo', 'Mo'],
  ] as const;
  // The dialog is opened anew for each row, but the show goes on: singers that one row creates are
  // still there for the rows after it.
  for (const [keys, singer] of sung) {
    const count = await page.evaluate(() => qmr.getState().then(({ requests }) => requests.length));
    await typeKeys(keys);
    await page.keyboard.press('Enter');
    await page.waitForFunction(() => !document.querySelector('dialog'));
    const { singers, requests } = await page.evaluate(() => qmr.getState());
    // Example: "Ann" creates a singer at an index of known or higher, so the name is compared.
    // "chloe" finds one below known, so the id is. For "Mo<<" the request has no singer, findIndex
    // gives -1, singers[-1] is undefined and the result becomes null.
    const place = singers.findIndex(({ id }) => id === requests.at(-1)?.singerId);
    expect([keys, requests.length, (place < known ? singers[place]?.id : singers[place]?.name) ?? null]).toEqual([
      keys,
      count + 1,
      singer,
    ]);
    // The focus is on the song again. Without another key in between Enter would count as pressed twice.
    await page.keyboard.press('Home');
    await page.keyboard.press('Enter');
    await page.waitForSelector('dialog input:focus');
  }
});

test('a new name that gave way to another singer doesn’t come back unseen', async () => {
  const { page, load } = host;
  await load(START);
  await queue('fog');
  await typeKeys('↑⏎Zed');
  await page.focus('dialog input');
  // Typing "Mo" in the first field discards Zed. When the entry for a new singer is then chosen
  // again, its name field must start empty, or Zed could be added unnoticed.
  await typeKeys('Mo<<↑⏎');
  await page.waitForSelector('dialog [required]:focus');
  expect(await page.$eval('dialog [required]', (field) => field instanceof HTMLInputElement && field.value)).toBe('');
});

test('who joins while the host types the name gets the song', async () => {
  const { page, load } = host;
  await load(START);
  await queue('fog');
  await typeKeys('Zoe');
  expect(await singerField()).toEqual({ text: 'Zoe', note: 'New singer' });
  // A singer of that name now exists, so the note has to vanish while the dialog is open. The
  // request must then carry this id and not create a second Zoe.
  await addSinger('zoe', 'Zoe');
  await expect.poll(() => singerField()).toEqual({ text: 'Zoe', note: '' });
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  expect(await page.evaluate(() => qmr.getState().then(({ requests }) => requests.at(-1)?.singerId))).toBe('zoe');
});

test('a queued song goes to nobody whom the show doesn’t know, alone or in a duet', async () => {
  const { page, load } = host;
  await load(START);
  await page.click('aside [data-row="5"]', { button: 'right' });
  await click('Edit track or singer…');
  await page.waitForSelector('dialog input:focus');
  const partner = () => singerField('Duet partner (optional)');
  const unknown = (text: string) => ({ text, note: 'Nobody has this name' });
  // Adding a request would create an unknown singer; editing one must refuse the name and leave
  // the dialog open.
  await typeKeys('Andy⏎');
  expect(await singerField()).toEqual(unknown('Andy'));
  // Four Backspaces clear "Andy", and Tab leads on to the partner. Monty belongs to another test's
  // show and is unknown in this one.
  await typeKeys('<<<<Mo⇥Monty⏎');
  expect(await partner()).toEqual(unknown('Monty'));
  // What was refused is selected.
  await typeKeys('Mo⏎');
  // Nobody sings a duet with himself.
  expect(await partner()).toEqual(unknown('Mo'));
  await typeKeys('<<Jo↓');
  expect(await partner()).toEqual({ text: 'Jonathan', note: '' });
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  const { requests } = await page.evaluate(() => qmr.getState());
  // Both names must have ended up in the same request, Mo as the singer and Jonathan as the
  // partner.
  expect(requests).toContainEqual(expect.objectContaining({ singerId: 'singer-2', coSingerId: 'singer-8' }));
});

test('after a refusal another name takes the place of the first', async () => {
  const { page, load } = host;
  await load(START);
  await queue('fog');
  // From here on each command is refused, whatever it asks for, so the dialog can't close on
  // success.
  await page.evaluate(() => Object.assign(qmr, { command: () => Promise.resolve({ ok: false, error: 'Not now' }) }));
  await typeKeys('Mo⏎');
  await says('dialog [role=alert]', 'Not now');
  await page.waitForSelector('dialog input:focus');
  await typeKeys('Big');
  // The field reads "Big" and not "MoBig", so the refused name was selected and typing replaced
  // it.
  expect(await singerField()).toEqual({ text: 'Big', note: 'New singer' });
});

test('a click takes who is under the pointer, but for a mouse that rested there before the list came', async () => {
  const { page, load } = host;
  await load(START);
  await queue('fog');
  const field = await page.$('dialog input');
  const { x = 0, y = 0, height = 0 } = (await field?.boundingBox()) ?? {};
  // Puts the pointer just below the field, where the first entry will appear, before there is a
  // list.
  await page.mouse.move(x + 20, y + height + 25);
  await typeKeys('M');
  expect(await inList()).toEqual(['Mo', 'Maximiliana Featheringstone-Okonkwo']);
  // Pressed without having moved since the list came. The list closes, but the entry under the
  // pointer isn't taken and the text stays "M".
  await page.mouse.down();
  await page.mouse.up();
  expect([await inList(), await singerField()]).toEqual([[], { text: 'M', note: 'New singer' }]);
  await typeKeys('a');
  // Moving 20 pixels to the side stays on the same entry, yet it shows that the host now points at
  // it, so this click counts.
  await page.mouse.move(x + 40, y + height + 25);
  await page.mouse.down();
  await page.mouse.up();
  expect(await singerField()).toEqual({ text: 'Maximiliana Featheringstone-Okonkwo', note: '' });
  await page.mouse.click(x + 20, y + 20);
  // A click into the field offers all 12 entries again, although a full name stands there. Typing
  // afterwards replaces that name.
  expect(await inList()).toHaveLength(12);
  await typeKeys('Andy');
  expect(await singerField()).toEqual({ text: 'Andy', note: 'New singer' });
});

test('while several keys make a letter, nothing happens but that it is written', async () => {
  const { page, load } = host;
  await load(START);
  await queue('fog');
  // Ordinary key presses can't leave a letter half composed, so the composition is set through the
  // browser's debugging protocol.
  const keys = await page.createCDPSession();
  await keys.send('Input.imeSetComposition', { text: 'さ', selectionStart: 1, selectionEnd: 1 });
  // While composing, these keys belong to the input method: the arrow must not open the list, and
  // Escape must not close the dialog.
  await typeKeys('↓⎋');
  expect([await inList(), await singerField()]).toEqual([[], { text: 'さ', note: '' }]);
  // Ends the composition by writing the letter. From now on the search and the note respond to it.
  await keys.send('Input.insertText', { text: 'さ' });
  expect([await inList(), await singerField()]).toEqual([['さくら'], { text: 'さ', note: 'New singer' }]);
});

test('a double-click accepts one request, not the next one too', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { autoApprove: false } });
  await page.evaluate(async () => {
    const { versions = [] } = (await qmr.getState()) ?? {};
    // Three new requests and the one already in review give the 4 rows expected below.
    for (const { id } of versions.slice(0, 3)) {
      await qmr.command({ type: 'request', requestId: `new ${id}`, singerId: null, versionId: id });
    }
  });
  await click('Requests');
  const waiting = () => page.$$eval('[aria-label="Requests waiting for review"] > li', (rows) => rows.length);
  await expect.poll(waiting).toBe(4);
  const FIRST = '[aria-label="Requests waiting for review"] button';
  const button = await page.waitForSelector(FIRST);
  const { x = 0, y = 0 } = (await button?.boundingBox()) ?? {};
  await page.mouse.click(x + 5, y + 5);
  await expect.poll(waiting).toBe(3);
  // The second click lands where the next request's button may move to, and must not accept that
  // one.
  await clickAgain(page, x + 5, y + 5);
  // The next one comes there when the hand has rested, and is read before he is accepted.
  await expect.poll(async () => (await (await page.$(FIRST))?.boundingBox())?.y).toBe(y);
  // A wrong acceptance could show up late, so the count is read after a pause instead of at once.
  await wait(500);
  expect(await waiting()).toBe(3);
  await page.mouse.click(x + 5, y + 5);
  await expect.poll(waiting).toBe(2);
});
