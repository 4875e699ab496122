import type { ShowState } from '../../../../src/domain/show/state.ts';
import { failureText } from '../host/action-runner.ts';
import type { Host } from '../host/host.ts';

/**
 * The first show may come as the answer or as a push, whichever is quicker; an older one never replaces a newer. Resolves
 * when the question for it is answered, also when there is none to be had.
 */
export function followShow({ bridge, state, notices }: Pick<Host, 'bridge' | 'state' | 'notices'>): Promise<void> {
  const take = (show: ShowState) => {
    const held = state.current.show;
    if (!held || show.revision >= held.revision) state.change({ show });
  };
  bridge.subscribe(take);
  return bridge
    .getState()
    .then(take, (error) => notices.show(`Could not load the show: ${failureText(error)}`, 'error'));
}
