/*
 * Puts questions to the YouTube search as the host's window does, through the channel answers,
 * with a shell script in place of yt-dlp. Each test begins with one singer and a script that
 * prints a single video; it then changes the script or the settings and looks at what the next
 * answer says. Guests' searches go straight to the service, so both ways can be compared. The
 * script is really run, so the tests need a POSIX shell.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { youtubeSearch as bridge } from '../../../bridges/youtube-search.ts';
import type { Settings } from '../../../domain/settings/settings.ts';
import { type RunningTrial, runningTrial } from '../../running.fixture.ts';
import { type AnsweredQuestions, answeredQuestions } from '../../window-channels.fixture.ts';
import { youtubeSearchAnswers } from './youtube-channels.ts';

const { search, request } = bridge.youtubeSearch;
/**
 * One entry as yt-dlp prints it. The id has the eleven characters of a YouTube video, and the
 * channel's has UC with 22 more.
 */
const VIDEO = {
  id: 'umbrellas17',
  title: 'The Lanterns - Umbrellas (Karaoke)',
  channel: 'Parlour Karaoke',
  channel_id: `UC${'a'.repeat(22)}`,
  duration: 210,
};

let trial: RunningTrial;
let questions: AnsweredQuestions;
beforeEach(() => {
  trial = runningTrial();
  trial.parts.deployment = { ytDlp: null } as RunningTrial['parts']['deployment'];
  questions = answeredQuestions();
  questions.channels.answer('host', bridge, youtubeSearchAnswers(trial.running, trial.services));
  trial.running.perform({ type: 'addSinger', singer: { id: 's1', name: 'Ana' } }, 'host');
  // The JSON stands between the shell's single quotes, so an apostrophe in VIDEO would break the
  // script.
  ytDlpDoes(`echo '${JSON.stringify({ entries: [VIDEO] })}'`);
});
afterEach(() => trial.close());

const place = (name: string) => join(trial.running.profileFolder, name);
/**
 * Starts from the settings as they are now, so changes add up within a test.
 */
const prefer = (change: Partial<Settings>) => trial.running.writeSettings({ ...trial.running.settings, ...change });

/** In place of yt-dlp. It notes what it was asked for. */
function ytDlpDoes(work: string): void {
  const program = place('yt-dlp');
  // The arguments are noted one to a line, and before the work, so they are there even when that
  // fails. The mode counts only when the file is created; a later call in the same test replaces
  // the text and keeps it.
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" >'${place('asked')}'\n${work}\n`, { mode: 0o700 });
  prefer({ ytDlpExecutable: program });
}

const forGuests = () => trial.services.youtubeSearch.songsForGuests('umbrellas', new AbortController().signal);

const ask = (searchId: string | null, videoId = VIDEO.id) =>
  questions.ask(request, { searchId, videoId, singerId: 's1', requestId: 'r1' });

test('a video is found and queued, and what is looked for stays one word of a question', async () => {
  const { status, searchId, songs } = await questions.ask(search, '--exec touch x');
  expect({ status, songs }).toMatchObject({ status: 'ok', songs: [{ title: 'Umbrellas' }] });
  // After the -- nothing is read as an option. Had the question been split at its spaces, its
  // words would stand on several lines here. The empty last piece comes from the final line break.
  expect(readFileSync(place('asked'), 'utf8').split('\n').slice(-3)).toEqual([
    '--',
    'ytsearch20:--exec touch x karaoke',
    '',
  ]);
  expect(await ask(searchId)).toMatchObject({ ok: true });
  const { versions, requests } = trial.running.state;
  expect(versions).toMatchObject([{ title: 'Umbrellas', source: { provider: 'youtube', videoId: VIDEO.id } }]);
  expect(requests).toMatchObject([{ versionId: versions[0]?.id, singerId: 's1' }]);
});

test('a song can be asked for as long as its search counts', async () => {
  const gone = {
    ok: false,
    error: 'The YouTube result or channel rules changed. Search again before queueing.',
  };
  const first = await questions.ask(search, 'umbrellas');
  expect(await ask(first.searchId, 'another_one')).toEqual(gone);
  prefer({ youtubeBlockedChannels: [VIDEO.channel_id] });
  expect(await ask(first.searchId)).toEqual(gone);
  prefer({ youtubeBlockedChannels: [] });
  // A question that is turned down also ends the search before it: the first id no longer counts,
  // though its channel is allowed again.
  expect(await questions.ask(search, 'x')).toMatchObject({ status: 'invalid-input', searchId: null });
  expect(await ask(first.searchId)).toEqual(gone);
  // A failed search hands out null as its id, and sending that back must not match anything.
  expect(await ask(null)).toEqual(gone);

  const second = await questions.ask(search, 'umbrellas');
  const policy = { ageRestricted: true, includeVersionIds: null, excludeVersionIds: [] };
  trial.running.perform({ type: 'setPolicy', policy }, 'host');
  // The policy came after the search, so a song that was already offered is withdrawn, not just
  // left out of later results.
  expect(await ask(second.searchId)).toEqual(gone);
  expect(await questions.ask(search, 'umbrellas')).toMatchObject({
    status: 'unavailable',
    message: expect.stringContaining('hidden by the show policy'),
  });
});

// A complaint about an unknown option counts as a missing dependency, a bare exit 1 doesn't. Of
// the two invalid responses, true prints nothing, while yes prints without end, so the search has
// to stop it by itself.
test.each<[status: string, work: string, change: Partial<Settings>]>([
  ['dependency-missing', 'echo "no such option: --no-plugin-dirs" >&2; exit 2', {}],
  ['unavailable', 'exit 1', {}],
  ['invalid-response', 'true', {}],
  ['invalid-response', 'yes', {}],
  ['dependency-missing', 'true', { ytDlpExecutable: '/nowhere/yt-dlp' }],
  ['disabled', 'true', { youtubeSearchEnabled: false }],
  ['configuration-error', 'true', { youtubeSearchMode: 'approved-channels' }],
])('%s: %s', async (status, work, change) => {
  ytDlpDoes(work);
  // Must follow ytDlpDoes, which sets ytDlpExecutable itself and would overwrite the path that
  // leads nowhere.
  prefer(change);
  expect(await questions.ask(search, 'umbrellas')).toMatchObject({ status, searchId: null, songs: [] });
  // For guests, too, trouble isn't the same as a search that the host doesn't want.
  const isUnwanted = status === 'disabled' || status === 'configuration-error';
  const guests = forGuests();
  await (isUnwanted ? expect(guests).resolves.toEqual([]) : expect(guests).rejects.toThrow(/YouTube/));
});

test('what guests have found counts whatever the host puts on a blacklist', async () => {
  const { youtubeSearch } = trial.services;
  const { generation } = youtubeSearch;
  prefer({ artistBlacklist: ['The Lanterns'] });
  expect(await questions.ask(search, 'umbrellas')).toMatchObject({ status: 'ok', songs: [] });
  expect(await forGuests()).toMatchObject([{ videoId: VIDEO.id }]);
  // The generation moves with what guests may find: the blacklist leaves it alone, the blocked
  // channel below changes it.
  expect(youtubeSearch.generation).toBe(generation);
  prefer({ youtubeBlockedChannels: [VIDEO.channel_id] });
  expect(await forGuests()).toEqual([]);
  expect(youtubeSearch.generation).not.toBe(generation);
});

test('a new search ends the one before it, and no search of a guest', async () => {
  const answer = `echo '${JSON.stringify({ entries: [VIDEO] })}'`;
  // The script tells of its start by one file and then waits for another, so the searches stay
  // under way until the test lets them go.
  ytDlpDoes(`touch '${place('started')}'; until test -e '${place('go')}'; do sleep 0.05; done; ${answer}`);
  const first = questions.ask(search, 'umbrellas');
  const guests = forGuests();
  await vi.waitUntil(() => existsSync(place('started')), 20_000);
  const second = questions.ask(search, 'lanterns');
  // The file go doesn't exist yet, so this answer can't come from a program that ran to its end.
  expect((await first).status).toBe('cancelled');
  // Lets the second search and the guests' one finish; the guests' began before the second and
  // must still bring its video.
  writeFileSync(place('go'), '');
  expect(await second).toMatchObject({ status: 'ok', songs: [{ videoId: VIDEO.id }] });
  expect(await guests).toMatchObject([{ videoId: VIDEO.id }]);
});
