/*
 * Checks the song search and the recording request against scripted replies. A fake asker notes
 * each question and gives out the replies in turn, read by the same `readReply` whose elements the
 * tested code works on, so a test can compare both the result and the exact questions. The
 * recording cases start from one element that fits and alter it, so each refusal points at one
 * rule.
 */
import { expect, test } from 'vitest';
import type { KaraFunQuestion } from './ask-karafun.ts';
import { readReply } from './reply.ts';
import { requestKit, searchSongs } from './songs.ts';

/** Notes what is asked, and gives these answers in turn. */
function answering(...replies: readonly string[]) {
  const asked: KaraFunQuestion[] = [];
  const ask = async (question: KaraFunQuestion) => {
    asked.push(question);
    // The question is noted first, so the first one gets `replies[0]`. Once the replies run out,
    // an element without content comes back.
    return readReply(replies[asked.length - 1] ?? '<r/>');
  };
  return { asked, ask };
}

test('songs are found by their words, each once, as far as they can be shown', async () => {
  // A repeated 7, a 0 that is no song number, then 10 to 39. With 7 in the first of 20 places, 10
  // to 28 fill the other 19.
  const ids = ['7', '7', '0', ...Array.from({ length: 30 }, (_, index) => String(index + 10))];
  const { asked, ask } = answering(
    `<r><list>${ids.map((id) => `<song id="${id}"/>`).join('')}</list></r>`,
    `<r><song id="10" title="Fog" len="0" duo="1" explicit="TRUE" bpm="120" initialkey="Am"/><song id="99" title="Not asked"/>
      <song id="7"><title> Kettle </title><artist>Ana</artist><len>180.5</len><date_added>2026-01-02</date_added></song>
      <song id="7" title="Again"/><song id="11" title=""/></r>`,
  );
  // The order is the reply's, not that of the numbers asked. 99 was never asked for, the second 7
  // comes too late and 11 has no title.
  expect(await searchSongs(ask, ' kettle ')).toEqual([
    {
      ...{ songId: '10', catalog: 'catalog', title: 'Fog', artist: '', durationSeconds: null },
      ...{ bpm: 120, musicalKey: 'Am', isDuet: true, explicit: true },
    },
    {
      ...{ songId: '7', catalog: 'catalog', title: 'Kettle', artist: 'Ana', durationSeconds: 180.5 },
      ...{ dateAdded: '2026-01-02', explicit: null },
    },
  ]);
  const songs = ['7', ...Array.from({ length: 19 }, (_, index) => String(index + 10))].join(',');
  expect(asked).toEqual([
    { path: 'search/top', query: { query: 'kettle', offset: '0' } },
    { path: 'song/info', query: { song: songs } },
  ]);
});

test('a number needs no search, and what can’t be one is never sent', async () => {
  const { asked, ask } = answering('<r><song id="12" title="Fog"/></r>');
  expect(await searchSongs(ask, ' kv-12 ')).toHaveLength(1);
  // Each is refused before anything is asked, so the questions compared below still hold just the
  // one for 12.
  for (const query of ['a', 'a\tb', 'a'.repeat(201)]) {
    await expect(searchSongs(ask, query)).rejects.toMatchObject({ trouble: 'invalid-request' });
  }
  expect(asked).toEqual([{ path: 'song/info', query: { song: '12' } }]);
});

const MD5 = 'AB'.repeat(16);
/**
 * `changes` are spread last and so replace the fitting values.
 */
const recording = (changes: Readonly<Record<string, string>>) => {
  const fields = { id: '7', stream: 'https://cdn.media.example/7.kit?until=9', md5: MD5, filesize: '100', ...changes };
  return `<song ${Object.entries(fields)
    .map(([name, value]) => `${name}="${value}"`)
    .join(' ')}/>`;
};
const request = (reply: string) => requestKit(answering(`<r>${reply}</r>`).ask, '7', ['media.example']);

test('a recording is described by its place, its size and its digest', async () => {
  expect(await request(recording({}))).toEqual({
    address: new URL('https://cdn.media.example/7.kit?until=9'),
    bytes: 100,
    md5: MD5.toLowerCase(),
  });
});

// 134217729 is one byte above 128 MiB, and `notmedia.example` ends in the right letters but has no
// dot before them.
test.each([
  recording({ id: '8' }),
  recording({}) + recording({}),
  recording({ md5: 'ab' }),
  recording({ filesize: '0' }),
  recording({ filesize: '134217729' }),
  recording({ stream: '' }),
  recording({ stream: 'http://media.example/7.kit' }),
  recording({ stream: 'https://media.example:8443/7.kit' }),
  recording({ stream: 'https://ana@media.example/7.kit' }),
  recording({ stream: 'https://notmedia.example/7.kit' }),
])('%s describes no recording', async (reply) => {
  await expect(request(reply)).rejects.toMatchObject({ name: 'UnfitReply' });
});
