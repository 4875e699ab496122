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
afterAll(() => host?.close());

const click = (text: string) => host.page.locator(`::-p-text(${text})`).click();
const says = (selector: string, text: string) =>
  host.page.waitForFunction(
    (where, wanted) => [...document.querySelectorAll(where)].some((element) => element.textContent?.includes(wanted)),
    {},
    selector,
    text,
  );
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
    await page.waitForFunction(() => document.querySelector('main input')?.matches(':focus:placeholder-shown'));
  }
  const names = () => page.$$eval('main li strong', (names) => names.map((name) => name.textContent));
  await expect.poll(names).toEqual(['Wilhelmina', 'さくら', 'Big Dave']);

  // Nor does the host wait while a name is being saved.
  await page.evaluate(() => {
    const { command } = qmr;
    const saved = Promise.withResolvers<void>();
    Object.assign(qmr, { command: (one: Parameters<typeof command>[0]) => saved.promise.then(() => command(one)) });
    Object.assign(globalThis, { save: saved.resolve });
  });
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
  const choose = async (...keys: readonly string[]) => {
    await page.focus('[aria-label="Actions for Mo"]');
    await page.keyboard.press('Enter');
    await page.waitForSelector('[role=menu]');
    for (const key of keys) await page.keyboard.press(key as 'Tab');
    await page.waitForFunction(() => !document.querySelector('[role=menu]'));
    expect(await focused()).toBe('Actions for Mo');
  };
  await choose('ArrowDown', 'Backspace', '1', '2', 'Tab', 'Enter');
  await says('aside [role=option]', 'Unavailable · back in 12 min');
  await choose('ArrowUp', 'ArrowUp', 'Enter');
  await says('aside [role=option]', 'Singer on hold');
  await choose('ArrowDown', 'Enter');
  await says('[role=status]', 'Singer returned to the rotation.');
  expect(await page.$eval('aside [role=option] strong', (name) => name.textContent)).toBe('Mo');
});

test('the queue leads to one singer out of 500', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  await page.focus('aside [data-row="0"]');
  await page.keyboard.press('End');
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
    for (const versionId of ['version-1', 'version-4']) {
      await qmr.command({ type: 'request', requestId: `late-${versionId}`, singerId: null, versionId });
    }
  });
  await click('Requests');
  await says('main li', 'Kettle Song');
  await page.focus('main li button');
  for (const left of [2, 1, 0]) {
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
  await page.waitForSelector('dialog select');
  for (const key of ['Space', 'End', 'Enter'] as const) await page.keyboard.press(key);
  await page.waitForSelector('dialog input:focus');
  await page.keyboard.type('Wilhelmina');

  await allow(['version-4']);
  await page.keyboard.press('Enter');
  await says('dialog [role=alert]', 'Could not add request: Version is not available');
  await page.waitForSelector('dialog select:focus');
  expect(await page.$eval('dialog select', (select) => select.selectedOptions[0]?.textContent)).toBe('Wilhelmina');

  await allow([]);
  await page.keyboard.press('Enter');
  await says('aside [role=option]', 'Wilhelmina');
  await click('Singers');
  const names = await page.$$eval('main li strong', (all) => all.map((name) => name.textContent));
  expect(names.filter((name) => name === 'Wilhelmina')).toHaveLength(1);
});

/** Opens "Add to Queue" for the song that the search finds. */
const queue = async (words: string) => {
  await host.page.type('input[type=search]', words);
  await host.page.locator('main [data-row="0"] [dir=auto]').click();
  await host.page.keyboard.press('Enter');
};
/** "<" takes a letter back, "…" is a pause in which a browser forgets what was typed into a list. */
const typeName = async (name: string) => {
  for (const letter of name) {
    if (letter === '…') await wait(1200);
    else await host.page.keyboard.press(letter === '<' ? 'Backspace' : (letter as KeyInput));
  }
};
const singerInList = (label = 'Singer') =>
  host.page.$eval(`::-p-aria([name="${label}"][role="combobox"])`, (list) =>
    list instanceof HTMLSelectElement ? list.selectedOptions[0]?.label : null,
  );

test('who is typed into the list of singers sings, and is added when no name there begins so', async () => {
  const { page, load } = host;
  await load(START);
  await queue('fog');
  const state = () => page.evaluate(() => qmr.getState());
  const known = (await state()).singers.length;
  const sung = [
    ['Monty', 'Monty'],
    ['Adam', 'Adam'],
    ['Pri', 'Priya Raghunathan'],
    ['Mo Ann', 'Mo Ann'],
    ['Mo…nica', 'Monica'],
    ['Big Davee<', 'Big Dave'],
    ['JI<<Ines', 'Ines Vaara-Lindqvist'],
  ] as const;
  for (const [typed, name] of sung) {
    await typeName(typed);
    await page.keyboard.press('Enter');
    const last = async () => {
      const { singers, requests } = await state();
      return singers.find(({ id }) => id === requests.at(-1)?.singerId)?.name;
    };
    await expect.poll(last).toBe(name);
    await page.waitForFunction(() => !document.querySelector('dialog'));
    // The focus is on the song again. Without another key in between Enter would count as pressed twice.
    await page.keyboard.press('Home');
    await page.keyboard.press('Enter');
  }
  const added = (await state()).singers.slice(known).map(({ name }) => name);
  expect(added).toEqual(['Monty', 'Adam', 'Mo Ann', 'Monica']);
});

test('"Add a new singer…" takes any name, also that of a singer who is there', async () => {
  const { page, load } = host;
  await load(START);
  await queue('fog');
  await page.select('dialog select', 'new singer');
  await page.waitForSelector('dialog input:focus');
  await typeName('Mo');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  const names = await page.evaluate(() => qmr.getState().then(({ singers }) => singers.map(({ name }) => name)));
  expect(names.filter((name) => name === 'Mo')).toHaveLength(2);
});

test('nobody becomes a duet partner whose name only begins like the typed one', async () => {
  const { page, load } = host;
  await load(START);
  await queue('night bus');
  await typeName('Big');
  await page.keyboard.press('Tab');
  await typeName('Mo');
  expect(await singerInList('Duet partner (optional)')).toBe('Mo');
  await typeName('nty');
  expect(await singerInList('Duet partner (optional)')).toBe('Choose later');
  await typeName('…Jo');
  expect(await singerInList('Duet partner (optional)')).toBe('Jonathan');
  expect(await singerInList()).toBe('Big Dave');
});

test('letters that fit nobody take no song from its singer', async () => {
  const { page, load } = host;
  await load(START);
  await page.click('aside [data-row="1"]', { button: 'right' });
  await page.locator('::-p-text(Edit track or singer…)').click();
  await page.waitForSelector('dialog select:focus');
  const singer = await singerInList();
  for (const typed of ['x', '…Monty', '…Mo<<']) {
    await typeName(typed);
    expect([typed, await singerInList()]).toEqual([typed, singer]);
  }
  await typeName('Big');
  expect(await singerInList()).toBe('Big Dave');
});

test('after a refusal another name can be typed at once', async () => {
  const { page, load } = host;
  await load(START);
  await queue('fog');
  await page.evaluate(() => {
    const { command } = qmr;
    const refuse = () => Promise.resolve({ ok: false, error: 'Not now' });
    Object.assign(qmr, { command: refuse });
    Object.assign(globalThis, { allow: () => Object.assign(qmr, { command }) });
  });
  await typeName('Mo');
  await page.keyboard.press('Enter');
  await says('dialog [role=alert]', 'Not now');
  await page.waitForSelector('dialog select:focus');
  await typeName('Big');
  expect(await singerInList()).toBe('Big Dave');
});

test('a double-click accepts one request, not the next one too', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { autoApprove: false } });
  await page.evaluate(async () => {
    const { versions = [] } = (await qmr.getState()) ?? {};
    for (const { id } of versions.slice(0, 3)) {
      await qmr.command({ type: 'request', requestId: `new ${id}`, singerId: null, versionId: id });
    }
  });
  await click('Requests');
  const waiting = () => page.$$eval('[aria-label="Requests waiting for review"] > li', (rows) => rows.length);
  await expect.poll(waiting).toBe(4);
  const button = await page.waitForSelector('[aria-label="Requests waiting for review"] button');
  const { x = 0, y = 0 } = (await button?.boundingBox()) ?? {};
  await page.mouse.click(x + 5, y + 5);
  await expect.poll(waiting).toBe(3);
  await clickAgain(page, x + 5, y + 5);
  await page.mouse.click(x + 5, y + 5);
  await expect.poll(waiting).toBe(2);
});
