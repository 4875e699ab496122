/*
 * Writes a small module to a temporary folder and gives it orders through `ReadyThread`, with real
 * threads. The module answers with its `threadId`: equal numbers mean that a thread was kept,
 * different ones that another was started. The steps build on each other, as each order finds the
 * ready thread that the one before has left.
 */
import { mkdtempDisposableSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { errorCode } from '../shared/failure.ts';
import { Refusal } from '../shared/refusal.ts';
import { ReadyThread } from './ready-thread.ts';

/** Answers with its own thread; "wait" and "leave" never answer. */
const MODULE = `
import { readFileSync } from 'node:fs';
import { threadId } from 'node:worker_threads';
import { answerOrders } from '${new URL('./ready-thread.ts', import.meta.url)}';
import { Refusal } from '${new URL('../shared/refusal.ts', import.meta.url)}';
answerOrders((order, tell) => {
  for (const news of ['soon', 'now']) tell(news);
  if (order === 'refuse') {
    const cause = Object.assign(new Error('Rain.'), { code: 'WET' });
    throw Object.assign(new Refusal('Not today.', { cause }), { code: 'CLOSED' });
  }
  if (order === 'fail') readFileSync('/nowhere');
  if (order === 'leave') process.exit();
  return order === 'wait' ? new Promise(() => {}) : threadId;
});
`;

test('one thread answers order after order, brings news and failures across, and gives way to nobody', async () => {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-thread-'));
  const file = join(folder.path, 'module.ts');
  writeFileSync(file, MODULE);
  const thread = new ReadyThread<string, number, string>(pathToFileURL(file), null);
  thread.prepare();

  const news: string[] = [];
  const first = await thread.ask('who', null, (one) => news.push(one));
  expect(news).toEqual(['soon', 'now']);
  const refused = await thread.ask('refuse', null).catch((error: unknown) => error);
  expect(refused).toBeInstanceOf(Refusal);
  expect(refused).toMatchObject({ message: 'Not today.', code: 'CLOSED', cause: { message: 'Rain.', code: 'WET' } });
  expect(await thread.ask('fail', null).then(() => 'fine', errorCode)).toBe('ENOENT');
  expect(await thread.ask('who', null)).toBe(first);

  const cancelled = new AbortController();
  // This order takes the ready thread with it, so the next one starts another, which is then kept.
  // The abort terminates only the thread that hangs.
  const hanging = thread.ask('wait', cancelled.signal);
  expect(await thread.ask('who', null)).not.toBe(first);
  cancelled.abort(new Refusal('Enough.'));
  await expect(hanging).rejects.toThrow();

  await expect(thread.ask('leave', null)).rejects.toThrow('ended without an answer');

  // Neither the one that is ready nor the one that answers outlives its end.
  const last = await thread.ask('who', null);
  // Not awaited yet: `end` gives up the ready thread before its first pause, so the order that
  // follows at once must start a new one.
  const ended = thread.end();
  const busy = thread.ask('who', null);
  await ended;
  expect(await busy).not.toBe(last);
  // `end` comes while this order is under way and raises `#ends` from 1 to 2. The order still gets
  // its answer, but sees that the count has changed and terminates its thread instead of keeping
  // it.
  const answering = thread.ask('who', null);
  await thread.end();
  expect(await thread.ask('who', null)).not.toBe(await answering);
});
