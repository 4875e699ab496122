/*
 * Checks when a shared question is asked, in which turn, and how long it rests after a failure.
 * `slowSource` holds each answer back until the test gives it and moves time only by hand, so
 * limits can be tried to the millisecond. `begun` records which questions really reached the
 * source, and in what order.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { Refusal } from '../../../shared/refusal.ts';
import { SharedSearches } from './shared-searches.ts';

afterEach(() => vi.restoreAllMocks());

/** A source that answers when it is told to, two questions at once. */
function slowSource() {
  const clock = { now: 1_000_000 };
  const searches = new SharedSearches<string>(2, () => clock.now);
  const begun: string[] = [];
  const underWay = new Map<string, PromiseWithResolvers<string>>();
  const look = (guest: string, question: string) =>
    searches.ask(question, guest, () => {
      begun.push(question);
      const answer = Promise.withResolvers<string>();
      // A question that is asked anew replaces its old promise, so `answer` and `fail` always
      // settle the latest attempt.
      underWay.set(question, answer);
      return answer.promise;
    });
  const answer = async (question: string) => {
    underWay.get(question)?.resolve(`${question}!`);
    await nextTurn();
  };
  const fail = async (...questions: string[]) => {
    for (const question of questions) underWay.get(question)?.reject(new Refusal('Offline'));
    await nextTurn();
  };
  return { clock, begun, look, answer, fail };
}

test('an answer is for all who ask the same, for ten minutes, and counts until there is a new one', async () => {
  const { clock, begun, look, answer } = slowSource();
  const { coming } = look('ana', 'moon');
  expect(look('bo', 'moon')).toEqual({ answer: null, coming });
  await answer('moon');
  await coming;
  // One millisecond before the 600,000 are over nothing is asked; at the limit itself the question
  // begins again while the old answer is still given.
  clock.now += 10 * 60_000 - 1;
  expect(look('bo', 'moon')).toEqual({ answer: 'moon!', coming: null });
  expect(begun).toEqual(['moon']);
  clock.now += 1;
  expect(look('bo', 'moon')).toEqual({ answer: 'moon!', coming: expect.any(Promise) });
  expect(begun).toEqual(['moon', 'moon']);
});

test('the newest question comes first, and one that nobody looks for any more doesn’t come', async () => {
  const { clock, begun, look, answer } = slowSource();
  for (const question of ['1', '2', '3', '4', '5', '6']) look('ana', question);
  // 1 and 2 took both places. All others wait for the same guest, so the latest, 6, goes next.
  await answer('1');
  expect(begun).toEqual(['1', '2', '6']);
  clock.now += 19_999;
  look('ana', '3');
  clock.now += 1;
  // 4 and 5 were last looked for 20,000 ms ago and are dropped; 3 was renewed a millisecond ago
  // and gets the free place.
  for (const question of ['2', '6', '3']) await answer(question);
  expect(begun).toEqual(['1', '2', '6', '3']);
  look('ana', '4');
  expect(begun).toEqual(['1', '2', '6', '3', '4']);
});

test('guests who ask for more and more keep nobody else from his answer', async () => {
  const { begun, look, answer } = slowSource();
  const crowd = Array.from({ length: 30 }, (_, index) => `greedy-${index}`);
  let asked = 0;
  const askMore = () => {
    for (const guest of crowd) {
      asked += 1;
      look(guest, `more-${asked}`);
    }
  };
  askMore();
  look('ana', 'moon');
  // Guests who were never served come first, the newest question among them. Two of the crowd
  // began at once, so 28 may still go before Ana, and the 29th answer brings her turn: within the
  // 30 rounds.
  for (let turn = 0; turn < crowd.length && !begun.includes('moon'); turn += 1) {
    askMore();
    await answer(begun.at(-1) ?? '');
  }
  expect(begun).toContain('moon');
});

test('a source that fails is left alone, longer each time, until it answers', async () => {
  const { clock, begun, look, answer, fail } = slowSource();
  look('ana', 'moon');
  look('bo', 'rain');
  // Both at the same trouble.
  await fail('moon', 'rain');
  // The two failures together count as one, so the first rest is 2 s and not 4. Each further one
  // doubles it, and 64 is cut to 60.
  for (const seconds of [2, 4, 8, 16, 32, 60, 60]) {
    const before = begun.length;
    clock.now += seconds * 1000 - 1;
    expect(look('ana', 'moon')).toEqual({ answer: null, coming: null });
    expect(begun.length).toBe(before);
    clock.now += 1;
    expect(look('ana', 'moon').coming).not.toBe(null);
    expect(begun.length).toBe(before + 1);
    await fail('moon');
  }
  clock.now += 60_000;
  look('ana', 'moon');
  await answer('moon');
  look('ana', 'rain');
  await fail('rain');
  // The source answered 'moon' between the two failures of 'rain', so only 'rain' rests now, from
  // the shortest length again.
  clock.now += 2_000;
  expect(look('ana', 'rain').coming).not.toBe(null);
});

test('a question that the source can’t answer doesn’t keep it from the others', async () => {
  const { clock, begun, look, answer, fail } = slowSource();
  look('ana', 'odd');
  await fail('odd');
  clock.now += 2_000;
  for (const seconds of [2, 4, 8]) {
    look('bo', `moon ${seconds}`);
    await answer(`moon ${seconds}`);
    // An answer since its last failure puts the blame on 'odd' alone: its own rest grows, while
    // the source goes on with 'rain'.
    look('ana', 'odd');
    await fail('odd');
    expect(look('bo', `rain ${seconds}`).coming).not.toBe(null);
    await answer(`rain ${seconds}`);
    clock.now += seconds * 1000 - 1;
    expect(look('ana', 'odd').coming).toBe(null);
    clock.now += 1;
  }
  expect(begun.filter((question) => question === 'odd')).toHaveLength(4);
});

test('a refusal leaves no trace in the error output, a fault does', async () => {
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  const fault = new TypeError('Not a function');
  const searches = new SharedSearches<string>(2, Date.now);
  const refused = searches.ask('moon', 'ana', () => Promise.reject(new Refusal('Offline')));
  const faulty = searches.ask('rain', 'ana', () => Promise.reject(fault));
  // `coming` resolves after a failure too, so neither rejection gets here.
  await Promise.all([refused.coming, faulty.coming]);
  expect(errors.mock.calls).toEqual([[fault]]);
});
