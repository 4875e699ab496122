/*
 * Runs `submitAddToQueue` against a fixture host whose answers each test sets, and records what is
 * sent to it. What counts is which commands go out, in which order and for which singer, and that
 * a refusal reaches the caller as an error. The cases are a refused request with its retry,
 * overlapping submissions by newcomers, a missing file, and a song from a KaraFun search.
 */
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { HostCommand } from '../../../../src/bridges/host-command.ts';
import { karaokeProviders } from '../../../../src/bridges/karaoke-providers.ts';
import { type HostActionResult, show } from '../../../../src/bridges/show.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { createInitialState } from '../../../../src/domain/show/initial-state.ts';
import { startHost } from '../host/host.fixture.ts';
import { type SingerChoice, submitAddToQueue } from './submit-request.ts';

const song: SearchResultRow = {
  id: 'song',
  title: 'Kettle Song',
  artist: 'Oona Brakespeare',
  rating: 'clean',
  persisted: true,
  resultProvider: 'local',
};

/** As the dialog does it: the second try takes the singer whom the first one added. */
function startSubmitting(refusal: string | null) {
  const host = startHost();
  const sent: HostCommand[] = [];
  // Cleared once it has been given, so that only the first request is refused; null refuses none.
  let refuse = refusal;
  host.answer(show.command, (command): HostActionResult => {
    sent.push(command);
    // `addSinger` succeeds even while a refusal is pending, so the singer is already in the show
    // when the request fails.
    if (command.type !== 'request' || refuse === null) return { ok: true };
    const error = refuse;
    refuse = null;
    return { ok: false, error };
  });
  // `submit` reads this anew at each call. `singerCreated` replaces the new name with an id before
  // the request goes out, so a second try finds an id and adds nobody.
  let choice: SingerChoice = { newSingerName: 'Wilhelmina', seen: [] };
  const singerCreated = (singerId: string) => {
    choice = { singerId };
  };
  const submit = () => submitAddToQueue(host, { song, choice, partnerId: null, singerCreated });
  return { host, sent, submit };
}

test('a new singer survives a refused request, and the next try takes the same one', async () => {
  const { host, sent, submit } = startSubmitting('Version is not available');
  await expect(submit()).rejects.toThrow('Version is not available');
  await submit();
  expect(sent.map(({ type }) => type)).toEqual(['addSinger', 'request', 'request']);
  const [added, ...requests] = sent;
  // The id is made during the submission, so the test takes it from the recorded command and
  // compares both requests with it.
  const singerId = added?.type === 'addSinger' ? added.singer.id : '';
  expect(requests).toMatchObject([{ singerId }, { singerId }]);
  expect(host.state.current.notice?.message).toBe('Song added to the queue.');
});

test('a newcomer with two songs in quick succession is one singer, and so is who came by phone meanwhile', async () => {
  const host = startHost();
  // The dialog has seen only Xenia, while the show below also holds Zoe. So a typed "Xenia" is
  // somebody new who shares the name, but a typed "Zoe" is the singer who came in the meantime.
  const seen = [{ id: 'xenia', name: 'Xenia' }];
  const empty = createInitialState('show', 'epoch');
  host.state.change({ show: { ...empty, singers: [...seen, { id: 'zoe', name: 'Zoe' }] } });
  const sent: HostCommand[] = [];
  host.answer(show.command, async (command): Promise<HostActionResult> => {
    // The delay keeps the first command unanswered while the other submissions begin, so that the
    // three really overlap.
    await setTimeout(5);
    sent.push(command);
    const { show: current } = host.state.current;
    if (command.type === 'addSinger' && current) {
      // The newcomer is in the show's state before the reply arrives, so whatever runs after the
      // reply can find them there.
      host.state.change({ show: { ...current, singers: [...current.singers, command.singer] } });
    }
    return { ok: true };
  });
  const submit = (newSingerName: string) =>
    submitAddToQueue(host, { song, choice: { newSingerName, seen }, partnerId: null, singerCreated() {} });
  await Promise.all(['Xenia', 'xenia', 'Zoe'].map(submit));
  const added = sent.flatMap((command) => (command.type === 'addSinger' ? command.singer.id : []));
  // "Xenia" and "xenia" differ only in case and must end up as one singer.
  expect(added).toHaveLength(1);
  const singing = sent.flatMap((command) => (command.type === 'request' ? command.singerId : []));
  // Zoe's request still comes last, though it needed no `addSinger` before it.
  expect(singing).toEqual([...added, ...added, 'zoe']);
});

test('a song whose file is gone adds neither singer nor request', async () => {
  const { host, sent, submit } = startSubmitting(null);
  // Keyed by the version's id. The check comes before the singer is settled, which is why not even
  // `addSinger` is sent.
  host.state.change({ missingMedia: new Set(['song']) });
  await expect(submit()).rejects.toThrow('Relink it in Song Library before queueing.');
  expect(sent).toEqual([]);
});

test('a song that KaraFun has found is asked for by the receipt of its search, and nothing else', async () => {
  const host = startHost();
  const asked: object[] = [];
  host.answer(karaokeProviders.karaFun.request, (input): HostActionResult => {
    asked.push(input);
    return { ok: true };
  });
  const receipt = { searchId: 'search', catalog: 'catalog', songId: '8' };
  const found: SearchResultRow = { ...song, persisted: false, receipt: { kind: 'karafun', ...receipt } };
  const choice = { singerId: 'mo' };
  await submitAddToQueue(host, { song: found, choice, partnerId: 'lo', singerCreated() {} });
  // The singer is already known, so no `addSinger` is needed, and the partner travels as
  // `coSingerId`. The request id is random, so only its type can be compared.
  expect(asked).toEqual([{ ...receipt, singerId: 'mo', coSingerId: 'lo', requestId: expect.any(String) }]);
});
