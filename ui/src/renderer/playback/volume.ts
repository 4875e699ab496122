import type { LiveRecord } from '../../components/live-record.ts';
import { failureText } from '../host/action-runner.ts';
import type { HostState } from '../host/host-state.ts';
import { createNewestSave } from '../host/newest-save.ts';
import type { Notices } from '../host/notices.ts';
import type { PageSettings } from '../host/page-settings.ts';

/** From 0 to 1. What the slider shows: where the host has moved it, and what is in force once that is saved or failed. */
export const shownVolume = ({ wantedVolume, settings }: HostState): number => wantedVolume ?? settings.masterVolume;

/** Sets the volume of everything that is played, from 0 to 1. */
export function createVolume(
  state: LiveRecord<HostState>,
  settings: PageSettings,
  notices: Notices,
): (volume: number) => void {
  const save = createNewestSave<number>({
    save: (masterVolume) => settings.write({ masterVolume }),
    failed: (error) => notices.show(`Could not save volume: ${failureText(error)}`, 'error'),
    ended: () => state.change({ wantedVolume: null }),
  });
  return (wantedVolume) => {
    state.change({ wantedVolume });
    void save(wantedVolume);
  };
}
