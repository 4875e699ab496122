/*
 * Runs the bridge between pages and the main process from both ends. The handlers are registered
 * before two windows open with the same bridge; pages then call "app" inside page.evaluate, and
 * the main process replies, collects what it is told, or pushes values and records with send and
 * sendRecord. What is heard in a page comes back as the result of a promise, and tests that push
 * first wait for a sign that the page is listening.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Refusal } from '../shared/refusal.ts';
import type { BridgeDescription } from './bridge.ts';
import { startTestDesktop, type TestDesktop } from './desktop.fixture.ts';
import type { AppWindow } from './platform.ts';

/**
 * Two functions share the "echo" channel, and append puts its values after those of the page:
 * echoMore('first') arrives as 'first', true. The record that getRecord names is the one whose
 * pushes onRecord hears.
 */
const bridge: BridgeDescription = {
  app: {
    echo: { kind: 'request', channel: 'echo' },
    echoMore: { kind: 'request', channel: 'echo', append: [true] },
    who: { kind: 'request', channel: 'who' },
    fail: { kind: 'request', channel: 'fail' },
    news: { tell: { kind: 'one-way', channel: 'tell' }, on: { kind: 'listener', channel: 'news' } },
    getRecord: { kind: 'request', channel: 'get-record', record: 'record' },
    onRecord: { kind: 'listener', channel: 'record' },
  },
};

/** The bridge as the pages see it. */
declare const app: {
  echo(...values: unknown[]): Promise<unknown>;
  echoMore(...values: unknown[]): Promise<unknown>;
  who(): Promise<unknown>;
  fail(kind: string): Promise<unknown>;
  readonly news: {
    tell(value: unknown): void;
    on(callback: (...values: unknown[]) => void): () => void;
  };
  getRecord(): Promise<{ readonly rows: readonly unknown[] }>;
  onRecord(callback: (record: { readonly rows: readonly unknown[] }) => void): () => void;
};

let runtime: TestDesktop;
let host: AppWindow;
let other: AppWindow;
let page: Page;
/**
 * Never emptied. The test of 10,000 messages expects exactly that many entries, so a test that
 * tells something can't stand before it.
 */
const told: unknown[] = [];

beforeAll(async () => {
  runtime = await startTestDesktop('1920x1080', {
    'host.html': '<title>Host</title><iframe src="inner.html"></iframe>',
    // A policy that forbids everything doesn't touch the bridge.
    'other.html': `<meta http-equiv="Content-Security-Policy" content="default-src 'none'"><title>Other</title>`,
    'inner.html': '<title>Inner</title>',
  });
  const { messages } = runtime.desktop;
  // A single value comes back bare, so that undefined and null can be checked as themselves;
  // several come back as a list.
  messages.handle('echo', (_sender, ...values) => (values.length === 1 ? values[0] : values));
  messages.handle('who', (sender) => [sender.window.id, sender.page]);
  messages.handle('fail', async (_sender, kind) => {
    throw kind === 'refusal' ? new Refusal('The song is gone.') : new Error('A fault');
  });
  messages.receive('tell', (_sender, value) => told.push(value));
  host = await runtime.open({ page: 'host.html', bridge });
  other = await runtime.open({ page: 'other.html', bridge });
  page = await runtime.pageAt('/host.html');
});
afterAll(() => runtime?.close());

test('values arrive as they were sent, and what JSON would change is refused', async () => {
  const results = await page.evaluate(async () => {
    // Turns a rejection into text, as Promise.all would otherwise end at the first of the four and
    // hide the rest.
    const outcome = (promise: Promise<unknown>) => promise.catch((error: Error) => `refused: ${error.message}`);
    // 6 UTF-16 units but 10 bytes in UTF-8, so the whole is 180,000 units or 300,000 bytes; a
    // mix-up of the two lengths would damage it.
    const long = '+ 🎤 ’'.repeat(30_000);
    const record = await app.echo({ absent: undefined, empty: null, most: Number.MAX_SAFE_INTEGER, text: '\u2028 🎤' });
    // Whether a property is absent is decided in the page, because toEqual takes a missing
    // property and an undefined one for the same.
    return {
      record,
      absent: 'absent' in (record as object),
      undefined: (await app.echo(undefined)) === undefined,
      null: (await app.echo(null)) === null,
      several: await app.echo(null, 'second'),
      appended: await app.echoMore('first'),
      long: (await app.echo(long)) === long,
      refused: await Promise.all(
        [Number.NaN, [undefined], new Date(0), () => {}].map((value) => outcome(app.echo(value))),
      ),
    };
  });
  expect(results).toEqual({
    record: { empty: null, most: 2 ** 53 - 1, text: '\u2028 🎤' },
    absent: false,
    undefined: true,
    null: true,
    several: [null, 'second'],
    appended: ['first', true],
    long: true,
    refused: Array(4).fill(expect.stringMatching(/^refused: /)),
  });
});

test('a refusal reaches the page as the bare sentence, a fault without a word; only faults are reported', async () => {
  // Counts the reports and keeps the expected fault out of the test's output.
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {});
  const sentence = (kind: string) =>
    page.evaluate((kind) => app.fail(kind).catch((error: Error) => error.message), kind);
  expect(await sentence('refusal')).toBe('The song is gone.');
  expect(reported).not.toHaveBeenCalled();
  // The words "A fault" stay in the main process; the page gets an error with an empty message.
  expect(await sentence('fault')).toBe('');
  expect(reported).toHaveBeenCalledOnce();
  reported.mockRestore();
});

test('10,000 messages keep their order both ways', async () => {
  const numbers = Array.from({ length: 10_000 }, (_, index) => index);
  const arrived = page.evaluate(
    (count) =>
      new Promise((resolve) => {
        const heard: unknown[] = [];
        // The page listens before it tells anything, so once its messages have arrived, the
        // numbers sent back can't come too early.
        const stop = app.news.on((number) => {
          heard.push(number);
          if (heard.length < count) return;
          stop();
          resolve(heard);
        });
        for (let number = 0; number < count; number++) app.news.tell(number);
      }),
    numbers.length,
  );
  // Waits for the full count, for at most 50 seconds, before the order is compared.
  await vi.waitFor(() => expect(told).toHaveLength(numbers.length), 50_000);
  expect(told).toEqual(numbers);
  for (const number of numbers) host.send('news', number);
  expect(await arrived).toEqual(numbers);
});

test('each listener hears every push until it ends its own subscription', async () => {
  const heard = page.evaluate(
    () =>
      new Promise((resolve) => {
        const heard: unknown[] = [];
        const listener = (...values: unknown[]) => heard.push(values);
        const stopFirst = app.news.on(listener);
        // The same function is subscribed twice. The first push is heard by both, then the third
        // listener ends the first subscription, so "end" is heard once: three entries in all.
        // Ending by function instead of by subscription would lose that last one.
        app.news.on(listener);
        app.news.on((value) => {
          if (value === 'end') resolve(heard);
          else stopFirst();
        });
        app.news.tell('listening');
      }),
  );
  await expect.poll(() => told).toContain('listening');
  host.send('news', 'text', 'tone');
  host.send('news', 'end');
  expect(await heard).toEqual([['text', 'tone'], ['text', 'tone'], ['end']]);
});

test('the main process knows which window speaks, and which page of it', async () => {
  const otherPage = await runtime.pageAt('/other.html');
  const who = (from: Page) => from.evaluate(() => app.who());
  const [window, load] = (await who(page)) as [number, number];
  expect([window, (await who(otherPage)) as unknown]).toEqual([host.id, [other.id, expect.any(Number)]]);
  // A new load keeps the window's id but gives the page another number, by which a late message
  // from the old page can be told apart.
  await host.load();
  expect(await who(page)).toEqual([window, expect.any(Number)]);
  expect(await who(page)).not.toEqual([window, load]);
});

test('a page can neither change its bridge nor reach what lies under it; an inner frame has none', async () => {
  const found = await page.evaluate(async () => {
    const seen: unknown[] = [];
    const { send } = WebSocket.prototype;
    // The page puts its own functions in the place of the browser's and then makes a request. An
    // entry in "seen" would mean that the bridge had gone through them and given its socket or
    // data away.
    WebSocket.prototype.send = function (data) {
      seen.push(this, data);
      return send.call(this, data);
    };
    const data = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data') as PropertyDescriptor;
    Object.defineProperty(MessageEvent.prototype, 'data', {
      get() {
        seen.push(this);
        return data.get?.call(this);
      },
    });
    await app.who();
    // Reflect gives false where a plain assignment might throw, so all three attempts run and can
    // be compared.
    const changed = [
      Reflect.set(window, 'app', null),
      Reflect.deleteProperty(window, 'app'),
      Reflect.set(app.news, 'tell', null),
    ];
    const socket = new WebSocket(`ws://${location.host}/connection`);
    const refused = new Promise((resolve) => socket.addEventListener('close', () => resolve(true)));
    // Uses the browser's own send, kept from before, so that this message doesn't count in "seen".
    socket.addEventListener('open', () => send.call(socket, 'a guess'));
    return { seen: seen.length, changed, refused: await refused, inner: 'app' in (frames[0] ?? {}) };
  });
  expect(found).toEqual({ seen: 0, changed: [false, false, false], refused: true, inner: false });
});

test('of a large record only the changes travel, and the page keeps what stayed the same', async () => {
  const rows = Array.from({ length: 2_000 }, (_, id) => ({ id, tags: [`tag ${id}`] }));
  let known = true;
  // Pushes the record and returns the result as the reply, so getRecord and onRecord must end up
  // with the very same rows.
  runtime.desktop.messages.handle('get-record', ({ window }) => (known ? window.sendRecord('record', { rows }) : null));
  const results = page.evaluate(
    () =>
      new Promise((resolve) => {
        let last: readonly unknown[] = [];
        const same: number[] = [];
        app.onRecord(({ rows }) => {
          // Counts rows that are the same objects as before, not merely equal ones. The first push
          // finds none; then one of 2,000 rows is replaced, and then the first is dropped and a
          // new one added at the end, which leaves 1,999 each time.
          same.push(rows.filter((row) => last.includes(row)).length);
          last = rows;
          if (same.length === 3) resolve({ same, rows });
        });
        void app.getRecord().then((record) => app.news.tell(record.rows === last ? 'waiting' : 'another record'));
      }),
  );
  // The later states are sent only when the page has the first, or there would be nothing to
  // compare them with.
  await expect.poll(() => told).toContain('waiting');
  const changed = rows.with(1_000, { id: 1_000, tags: ['new'] });
  const moved = [...changed.slice(1), { id: -1, tags: [] }];
  for (const state of [changed, moved]) host.sendRecord('record', { rows: state });
  expect(await results).toEqual({ same: [0, 1_999, 1_999], rows: moved });
  known = false;
  expect(await page.evaluate(() => app.getRecord())).toBeNull();

  const whole = page.waitForFunction(() => Reflect.get(window, 'received'));
  expect(host.holdsRecord('record')).toBe(true);
  await host.load();
  // The new page holds nothing of the record, so the next push can't be a mere change to the old
  // rows.
  expect(host.holdsRecord('record')).toBe(false);
  await page.evaluate(() => void app.onRecord((record) => Reflect.set(window, 'received', record)));
  host.sendRecord('record', { rows: [] });
  expect(await (await whole).jsonValue()).toEqual({ rows: [] });
});

test('the empty page with which a window begins takes nothing of the page that follows', async () => {
  const hasBridge = () => page.evaluate(() => 'app' in window);
  // Leaves the host page for one that has no bridge; the load that follows must still bring the
  // bridge along.
  await page.goto('http://app.melvane.localhost/start');
  expect(await hasBridge()).toBe(false);
  await host.load();
  expect(await hasBridge()).toBe(true);
});
