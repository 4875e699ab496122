import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { type ShowState, SINGER_ON_HOLD } from '../../../../src/domain/show/state.ts';
import { smallShow } from '../../../../test/host-page/small-show.ts';
import { turnStatus } from './turn-status.ts';

const NOW = 1_000_000;
const SHOW = smallShow();
const REQUEST = {
  id: 'duet',
  singerId: 'singer-0',
  coSingerId: 'singer-1',
  versionId: 'version-0',
  round: 3,
  order: 5,
};
const BLOCKED = { policy: { ...SHOW.policy, excludeVersionIds: ['version-0'] } };

/** The partner is away until then. */
const partnerAway = (unavailableUntilMs: number) => ({
  singers: SHOW.singers.map((singer) => (singer.id === 'singer-1' ? { ...singer, unavailableUntilMs } : singer)),
});

test.each<[string, Partial<ShowState>, 'accepted' | 'staged', 'singer' | 'fifo', string]>([
  ['staged, the partner on hold', partnerAway(SINGER_ON_HOLD), 'staged', 'singer', 'Singer on hold'],
  ['staged', {}, 'staged', 'singer', 'Next in queue'],
  ['staged and no longer allowed', BLOCKED, 'staged', 'singer', 'Next · unavailable under current policy'],
  ['the partner away', partnerAway(NOW + 60_001), 'accepted', 'singer', 'Unavailable · back in 2 min'],
  ['the partner just back', partnerAway(NOW), 'accepted', 'singer', 'Round 3'],
  [
    'not allowed, though promoted',
    { ...BLOCKED, promotedRequestId: 'duet' },
    'accepted',
    'singer',
    'Unavailable under current policy',
  ],
  ['promoted', { promotedRequestId: 'duet' }, 'accepted', 'fifo', 'Promoted · next'],
  ['first come, first served', {}, 'accepted', 'fifo', 'In request order'],
])('%s', (_, change, status, rotationMode, expected) => {
  const { text, isNext } = turnStatus({ ...SHOW, ...change }, { ...DEFAULT_SETTINGS, rotationMode }, NOW, {
    ...REQUEST,
    status,
  });
  expect(text).toBe(expected);
  expect(isNext).toBe(expected === 'Next in queue' || expected === 'Promoted · next');
});
