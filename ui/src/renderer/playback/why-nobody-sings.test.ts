/*
 * Runs whyNobodySings over a table of host states, most of them with nothing playing. Each row
 * gives a change to the show, whether the file of version-1 is gone, the progress of version-3,
 * and the text or null that must come out. The rows with two obstacles at once fix which reason
 * wins.
 */
import { expect, test } from 'vitest';
import type { SongProgress } from '../../../../src/bridges/preparation.ts';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { type ShowState, SINGER_ON_HOLD } from '../../../../src/domain/show/state.ts';
import { smallShow } from '../../../../test/host-page/small-show.ts';
import { INITIAL_HOST_STATE } from '../host/host-state.ts';
import { STAGED_BLOCKED } from './playback-actions.ts';
import { whyNobodySings } from './why-nobody-sings.ts';

const SHOW = smallShow();
/** A song of the host's own and one of KaraFun wait. */
const WAITING: Partial<ShowState> = {
  playback: null,
  requests: SHOW.requests.filter(({ id }) => id === 'request-1' || id === 'request-3'),
};
/**
 * With every singer held, nobody is there to wait for, so the row expects null even though a file
 * is missing.
 */
const ON_HOLD = { singers: SHOW.singers.map((singer) => ({ ...singer, unavailableUntilMs: SINGER_ON_HOLD })) };
const BLOCKED = { policy: { ...SHOW.policy, excludeVersionIds: ['version-1'] } };
const COMING: SongProgress = { phase: 'waiting', received: 0, total: null, failure: null };
/**
 * Stuck but without a failure text, so the answer has to be built from the provider's name.
 */
const SILENT = { ...COMING, isStuck: true };
/**
 * `as const` keeps the phase a literal; widened to string it would no longer fit SongProgress.
 */
const FAILED = { ...SILENT, phase: 'failed', failure: 'Sign in.' } as const;
const FILE = 'The next song file is missing. Relink it from the song menu.';
const ANSWER = 'KaraFun doesn’t answer. Its songs wait until it does.';

test.each<[string, Partial<ShowState>, boolean, SongProgress, string | null]>([
  ['the file is gone, and the service silent', {}, true, SILENT, FILE],
  ['the file is not allowed, and the service silent', BLOCKED, false, SILENT, STAGED_BLOCKED],
  ['only the service is silent', {}, false, SILENT, null],
  ['the other song is on its way', {}, true, COMING, null],
  ['a song plays', { playback: SHOW.playback, requests: SHOW.requests }, true, SILENT, null],
  ['everybody is on hold', ON_HOLD, true, SILENT, null],
  ['nobody answers', { requests: WAITING.requests?.slice(1) ?? [] }, false, SILENT, ANSWER],
  ['the account has ended', { requests: WAITING.requests?.slice(1) ?? [] }, false, FAILED, 'Sign in.'],
  [
    'the service has trouble',
    { requests: WAITING.requests?.slice(1) ?? [] },
    false,
    { ...FAILED, comesAgain: true },
    ANSWER,
  ],
  [
    'a file that is here can’t be read for now',
    { requests: WAITING.requests?.slice(1) ?? [] },
    false,
    { ...FAILED, comesAgain: true, isHere: true, failure: 'It is in use.' },
    'It is in use.',
  ],
])('the host reads why nobody sings: %s', (_, change, isFileGone, progress, expected) => {
  // Later spreads win: WAITING stops playback, and a row can bring it back. The rows with
  // `slice(1)` drop the first waiting request, which leaves one singer.
  const state = {
    ...INITIAL_HOST_STATE,
    settings: DEFAULT_SETTINGS,
    show: { ...SHOW, ...WAITING, ...change },
    missingMedia: new Set(isFileGone ? ['version-1'] : []),
    comingSongs: { 'version-3': progress },
  };
  expect(whyNobodySings(state)).toBe(expected);
});
