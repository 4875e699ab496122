/*
 * Checks which sources the host can choose from and when KaraFun is asked, by changing the state
 * of a fixture host and reading the selectors again.
 */
import { expect, test } from 'vitest';
import { createInitialState } from '../../../../src/domain/show/initial-state.ts';
import { startHost } from '../host/host.fixture.ts';
import { isKaraFunAsked, sourceChoices } from './library-search.ts';

test('a ticked source can be unticked while its account is away', () => {
  const { state } = startHost();
  // Called without arguments it ticks nothing, so the last expectation rests on the connected
  // account alone.
  const tick = (...librarySourceFilters: ('local' | 'karafun')[]) => {
    state.change({ settings: { ...state.current.settings, librarySourceFilters } });
    return sourceChoices(state.current).includes('karafun');
  };
  state.change({ show: createInitialState('show', 'epoch'), searchableSources: ['local', 'karafun'] });
  expect(tick('karafun')).toBe(true);
  // Neither ticked nor connected, karafun has nothing left that keeps it among the choices,
  // although it is searchable.
  expect(tick('local')).toBe(false);

  state.change({ karaFun: { ...state.current.karaFun, state: 'connected' } });
  expect(tick()).toBe(true);
});

test('KaraFun is asked for duets, which it knows, and for nothing that it can’t tell', () => {
  const { state } = startHost();
  state.change({
    show: createInitialState('show', 'epoch'),
    searchableSources: ['local', 'karafun'],
    karaFun: { ...state.current.karaFun, state: 'connected' },
  });
  // Everything else that `isKaraFunAsked` needs is set above, so the filter alone decides.
  const asked = (['all', 'duets', 'review'] as const).filter((libraryFilter) => {
    state.change({ libraryFilter });
    return isKaraFunAsked(state.current);
  });
  expect(asked).toEqual(['all', 'duets']);
});
