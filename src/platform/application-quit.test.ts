/*
 * Runs the order of quitting with steps that only write their names into one list, so that a test
 * compares the whole course at once. Faults go into the same list and would spoil the comparison.
 * `trial` subscribes its own listeners first, so a name is written down before a test's listener
 * can refuse.
 */
import { expect, test } from 'vitest';
import { createQuitOrder } from './application-quit.ts';
import type { Refusable } from './platform.ts';
import { createSignal } from './signal.ts';

function trial(windowsClose: () => Promise<boolean>) {
  const course: string[] = [];
  const reportFault = (error: unknown) => course.push(String(error));
  const steps = {
    quitRequested: createSignal<Refusable>(reportFault),
    closeWindows: () => {
      course.push('windows');
      return windowsClose();
    },
    finalNotice: createSignal<Refusable>(reportFault),
    end: async () => {
      course.push('end');
    },
  };
  steps.quitRequested.subscribe(() => course.push('request'));
  steps.finalNotice.subscribe(() => course.push('notice'));
  return { course, steps, quit: createQuitOrder(steps) };
}

/**
 * An immediate runs after all waiting microtasks, and both the steps and a repeated quit go on in
 * those.
 */
const settled = () => new Promise((done) => setImmediate(done));

test('a listener may refuse and ask anew in the same breath', async () => {
  const { course, steps, quit } = trial(async () => true);
  let ready = false;
  const stopFirst = (request: Refusable) => {
    if (ready) return;
    ready = true;
    request.refuse();
    // Comes while the first request is still being raised, so it is only noted, and follows once
    // that one is off.
    quit();
  };
  steps.quitRequested.subscribe(stopFirst);
  quit();
  await settled();
  expect(course).toEqual(['request', 'request', 'windows', 'notice', 'end']);
});

test('asking while the windows close changes nothing', async () => {
  const windows = Promise.withResolvers<boolean>();
  const { course, steps, quit } = trial(() => windows.promise);
  let handedOver = false;
  steps.finalNotice.subscribe((notice) => {
    if (!handedOver) notice.refuse();
    handedOver = true;
  });
  quit();
  // Dropped, as the windows are closing already: the course shows one request, not two.
  quit();
  windows.resolve(true);
  await settled();
  expect(course).toEqual(['request', 'windows', 'notice']);
  quit();
  await settled();
  expect(course.slice(3)).toEqual(['request', 'windows', 'notice', 'end']);
});

test('a window that stays open calls the quit off until the next one', async () => {
  const answers = [false, true];
  // The first quit gets false and stops after the windows, without a notice.
  const { course, quit } = trial(async () => answers.shift() ?? false);
  quit();
  await settled();
  quit();
  await settled();
  expect(course).toEqual(['request', 'windows', 'request', 'windows', 'notice', 'end']);
});
