/*
 * Sends commands to a driven show and compares the resulting state with what the library and
 * singer rules promise. The first tests follow songs through adding, editing and the checks on
 * what may be played. The others follow singers through timed absence, hold and removal, with the
 * clock set by hand so that the exact millisecond of a return can be tested.
 */
import { expect, test } from 'vitest';
import { addSinger, addSong, drivenShow, request, singerActor } from '../../../test/fixtures/driven-show.ts';
import { isVersionAllowed, visibleVersions } from './allowed-versions.ts';
import { nextSingerReturnAt, singerAvailable, timedSingerReturnAt } from './singer-availability.ts';
import { SINGER_ON_HOLD } from './state.ts';

test('an added song is the show’s own copy, with the host’s notes in their normal form', () => {
  const show = drivenShow();
  const metadataFields = [{ name: 'Key', value: 'Am' }];
  show.play(
    addSong('v', { metadataFields, hostAnnotations: { tags: [' Slow  Song ', 'slow song'], notes: 'a\r\nb' } }),
  );
  const [version] = show.state.versions;
  // Both tags become the same once spaces and capitals are evened out, so only the first spelling
  // stays.
  expect(version?.hostAnnotations).toEqual({ tags: ['Slow Song'], notes: 'a\nb' });
  expect(version?.metadataFields).toEqual(metadataFields);
  // A separate array: changing the caller's list later can't change the show.
  expect(version?.metadataFields).not.toBe(metadataFields);
});

test('an edit trims, settles what was ambiguous and adds no empty notes', () => {
  const show = drivenShow();
  const hostAnnotations = { tags: [], notes: '' };
  show.play(addSong('v', { metadataAmbiguous: true }), {
    type: 'editVersion',
    id: 'v',
    title: ' New ',
    artist: ' ',
    hostAnnotations,
  });
  // The artist of one space is accepted and ends up empty, and no hostAnnotations key appears
  // although empty ones were sent.
  expect(show.state.versions).toEqual([
    { id: 'v', title: 'New', artist: '', rating: 'clean', metadataAmbiguous: false },
  ]);
});

test('only what the policy and the blacklists leave may be played', () => {
  const show = drivenShow();
  show.play(
    addSong('clean'),
    addSong('rude', { rating: 'explicit' }),
    addSong('excluded'),
    addSong('other', { artist: 'Someone' }),
    addSong('not included'),
    addSong('removed'),
    { type: 'removeLocalVersions', ids: ['removed'] },
    {
      type: 'setPolicy',
      policy: {
        ageRestricted: true,
        includeVersionIds: ['clean', 'rude', 'excluded', 'other', 'removed'],
        excludeVersionIds: ['excluded'],
      },
    },
  );
  // Each other song fails for one reason: 'rude' is explicit, 'excluded' is on both lists and
  // exclusion wins, 'not included' is missing from the list, and 'removed' has left the library
  // though it is listed.
  expect(visibleVersions(show.state).map((version) => version.id)).toEqual(['clean', 'other']);
  // A blacklist can forbid a song that the policy allows.
  expect(isVersionAllowed(show.state, 'clean', { artistBlacklist: ['the  BAND'] })).toBe(false);
  expect(isVersionAllowed(show.state, 'unknown')).toBe(false);
});

test('a singer goes away and comes back', () => {
  const show = drivenShow();
  show.nowMs = 1000;
  show.play(addSinger('ann'), addSinger('bob'), addSong('v'), request('r', 'ann', 'v'), { type: 'stage' });
  const isAvailable = (nowMs: number) => singerAvailable(show.state, 'ann', nowMs);

  // The singer's own absence also takes the staged song off the stage and puts it back into the
  // queue.
  expect(show.send({ type: 'setSingerAvailability', singerId: 'ann', minutes: 60 }, singerActor('ann')).ok).toBe(true);
  expect(show.state.requests[0]?.status).toBe('accepted');
  expect(show.state.stagedRequestId).toBeNull();
  // 60 minutes are 3,600,000 ms, counted from 1000. The singer is back at exactly 3,601,000, not a
  // millisecond later.
  expect([isAvailable(3_600_999), isAvailable(3_601_000)]).toEqual([false, true]);
  expect(nextSingerReturnAt(show.state.singers, 1000)).toBe(3_601_000);

  // Cat returns at a set time, so a timed return remains to be found after ann is put on hold.
  show.play({ type: 'addSinger', singer: { id: 'cat', name: 'Cat', unavailableUntilMs: 3_601_000 } });
  show.play({ type: 'holdSinger', singerId: 'ann' });
  // No time ends a hold, not even the marker's own value.
  expect(isAvailable(SINGER_ON_HOLD)).toBe(false);
  expect(timedSingerReturnAt(SINGER_ON_HOLD)).toBe(0);
  expect(nextSingerReturnAt(show.state.singers, 1000)).toBe(3_601_000);
  // A return at the very moment asked about is no longer ahead.
  expect(nextSingerReturnAt(show.state.singers, 3_601_000)).toBeNull();

  // Zero minutes end a hold as well as a timed absence.
  show.play({ type: 'setSingerAvailability', singerId: 'ann', minutes: 0 });
  expect(isAvailable(0)).toBe(true);
});

test('a performer on hold keeps singing', () => {
  const show = drivenShow();
  show.play(addSinger('ann'), addSong('v'), request('r', 'ann', 'v'), { type: 'stage' });
  // Ann is put on hold after the start, and the playback must stay as it is.
  show.play({ type: 'start', generationId: 'g' }, { type: 'holdSinger', singerId: 'ann' });
  expect(show.state.playback?.status).toBe('playing');
});

test('a removed singer keeps name and history but no absence', () => {
  const show = drivenShow();
  show.play(addSinger('ann'), { type: 'holdSinger', singerId: 'ann' }, { type: 'removeSinger', singerId: 'ann' });
  // The entry stays in the list, marked as archived, and the hold leaves no field behind.
  expect(show.state.singers).toEqual([{ id: 'ann', name: 'Singer ann', archived: true }]);
});
