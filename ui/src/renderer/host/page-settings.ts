import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import type { Settings, SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import type { LiveRecord } from '../../components/live-record.ts';
import type { HostState } from './host-state.ts';

export interface PageSettings {
  /** They came from the main process and count from now on. */
  take(settings: Settings): void;
  /** Fails with the sentence of what is wrong. */
  write(patch: SettingsPatch): Promise<void>;
}

export function createPageSettings(bridge: HostBridge, state: LiveRecord<HostState>): PageSettings {
  const take = (settings: Settings) => state.change({ settings: sharingUnchanged(state.current.settings, settings) });
  return {
    take,
    async write(patch) {
      take(await bridge.saveSettings(patch));
    },
  };
}

/**
 * Settings come as a new copy each time. Lists that say the same stay the same, so that a step of the volume doesn't
 * make the window go through the whole library again for the blacklists.
 */
function sharingUnchanged(before: Settings, after: Settings): Settings {
  const held: Readonly<Record<string, unknown>> = { ...before };
  const shared = Object.entries(after).filter(
    ([name, value]) => typeof value === 'object' && JSON.stringify(value) === JSON.stringify(held[name]),
  );
  return { ...after, ...Object.fromEntries(shared.map(([name]) => [name, held[name]])) };
}
