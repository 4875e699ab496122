import type { ShowState } from '../../../../src/domain/show/state.ts';
import type { Host } from '../host.ts';
import { failureText } from './action-runner.ts';

/** Brings what the main process knows into the window, and keeps it current for as long as the page lives. */
export function connectHost({ bridge, state, notices }: Host): void {
  const takeShow = (show: ShowState) => {
    const held = state.current.show;
    if (!held || show.revision >= held.revision) state.change({ show });
  };
  bridge.subscribe(takeShow);
  bridge.getState().then(takeShow, (error) => notices.show(`Could not load the show: ${failureText(error)}`, 'error'));

  bridge.onSettings((settings) => state.change({ settings }));
  bridge.getSettings().then(({ settings, path }) => {
    state.change({ settings, settingsPath: path });
    return bridge.appReady();
  });
}
