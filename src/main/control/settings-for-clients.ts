/*
 * Gives control clients the preferences and changes one of them at a time. Reading empties private
 * paths unless they are asked for. A change is worked out inside `changeSettings` from the
 * settings of that moment: the action becomes a patch, with whatever belongs to it, and the patch
 * is applied to give the next settings.
 */
import { isDeepStrictEqual } from 'node:util';
import { ControlError } from '../../control/protocol.ts';
import {
  type ControlSettingsAction,
  type ControlSettingsResult,
  type ControlSettingsView,
  type SettingEntry,
  settingEntry,
  settingValue,
} from '../../control/settings.ts';
import { findHostWorkspaceView } from '../../domain/settings/host-layout.ts';
import { applySettingsPatch } from '../../domain/settings/parse-settings.ts';
import type { Settings, SourceVisibility } from '../../domain/settings/settings.ts';
import { applySourceVisibility, effectiveSourceVisibility } from '../../domain/settings/source-visibility.ts';
import { builtInHostView, selectHostWorkspaceView } from '../../domain/settings/workspace-views.ts';
import { PROVIDER_CATALOG_IDS } from '../../shared/provider-catalogs.ts';
import { isRecord } from '../../shared/record.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

const PRIVATE_PATHS = [
  'sharedCatalogConfigFile',
  'ratingProfileConfigFile',
  'pellaroBridgeConfigFile',
  'lyricBackdropFile',
  'karaokeNerdsCacheDirectory',
  'ytDlpExecutable',
] as const satisfies readonly (keyof Settings)[];

/** Private paths are left out, and named, unless they were asked for. */
export function settingsForClients(settings: Settings, query: URLSearchParams): ControlSettingsView {
  // Only an empty query or a single `includePrivatePaths` of "true" or "false" is accepted. A
  // repeated or unknown name is refused, not ignored.
  const [asked, ...others] = query.getAll('includePrivatePaths');
  const isGood = query.size === 0 || (query.size === 1 && (asked === 'true' || asked === 'false'));
  if (!isGood || others.length > 0) throw new ControlError('invalid-request', 'Invalid settings projection options.');
  if (asked === 'true') return { settings, redactedFields: [] };
  const { providerCatalogProfiles: profiles } = settings;
  // Only paths that are set are named: with just `ytDlpExecutable` filled in, `redactedFields`
  // holds that one name. A client can so tell a hidden value from an empty one.
  const paths = PRIVATE_PATHS.filter((key) => settings[key] !== '');
  return {
    settings: {
      ...settings,
      ...Object.fromEntries(paths.map((key) => [key, ''])),
      providerCatalogProfiles: { karafun: '', partytyme: '', sunfly: '', stingray: '' },
    },
    redactedFields: [
      ...paths,
      ...PROVIDER_CATALOG_IDS.filter((id) => profiles[id] !== '').map((id) => `providerCatalogProfiles.${id}`),
    ],
  };
}

/** In its turn among all changes of the preferences. */
export async function changeSetting(
  running: Running,
  { underWay }: Uses<'underWay'>,
  action: ControlSettingsAction,
  signal: AbortSignal,
): Promise<ControlSettingsResult> {
  const { key } = action;
  const entry = settingEntry(key);
  // Stays null if the callback below never gets as far as reading the settings, which is how the
  // code after it knows that nothing was tried.
  let before: Settings | null = null;
  const after = await running.changeSettings((settings) => {
    // Both checks stand inside the callback because things may change during the wait. A client
    // that has gone by then changes nothing.
    signal.throwIfAborted();
    if (underWay.has('restart', 'sessionChoice')) throw busy();
    before = settings;
    const next = changed(settings, entry, action, hostWidth(running));
    // Null stands for "nothing to change", as when a value is set to what it already is.
    return isDeepStrictEqual(next, settings) ? null : next;
  });
  // Its turn came when the application was ending.
  if (before === null) throw busy();
  return { key, value: settingValue(after, entry), changed: !isDeepStrictEqual(before, after) };
}

function busy(): ControlError {
  return new ControlError('busy', 'Wait for the current show restore or shutdown to finish.');
}

/** As its page sees it. */
function hostWidth({ hostWindow, settings }: Running): number {
  // The zoom is a percentage: bounds 1500 wide at a zoom of 125 give 1200. Without a window, 1440
  // is assumed.
  return hostWindow ? (hostWindow.bounds().width * 100) / settings.hostZoom : 1440;
}

/**
 * Whatever fails while the patch is made or applied reaches the client as an invalid request, with
 * the cause kept.
 */
function changed(settings: Settings, entry: SettingEntry, action: ControlSettingsAction, width: number): Settings {
  try {
    return applySettingsPatch(settings, patchFor(settings, entry, action, width));
  } catch (cause) {
    const message = 'The setting value is invalid. Check its definition and supported values.';
    throw new ControlError('invalid-request', message, { cause });
  }
}

/** What the host's own controls would change along with it. */
function patchFor(
  settings: Settings,
  entry: SettingEntry,
  action: ControlSettingsAction,
  width: number,
): Partial<Settings> {
  const { field, member } = entry;
  // YouTube has a switch of its own, which the host sees as one with this.
  const sources = effectiveSourceVisibility(settings);
  const current = { ...settings, sourceVisibility: sources };
  // A toggle negates the value in `current`, not the stored one, so it flips what the host sees
  // for a source.
  const value = action.action === 'set' ? action.value : !settingValue(current, entry);
  const record: unknown = current[field];
  // A member changes alone within a copy of its record; the others keep their values.
  const next = member !== null && isRecord(record) ? { ...record, [member]: value } : value;

  if (field === 'sourceVisibility' && isRecord(next)) return applySourceVisibility(settings, next as SourceVisibility);
  if (field === 'hostWorkspaceViewName' && typeof next === 'string' && next !== '') {
    // A name that fits no saved view falls through to the end and is patched as a plain value.
    const view = findHostWorkspaceView(settings.hostWorkspaceViews, next);
    if (view) return selectHostWorkspaceView(view);
  }
  if (field === 'layout' && (next === 'standard' || next === 'rotation' || next === 'library')) {
    return builtInHostView(next, settings.hostPanelSizes, width);
  }
  return { [field]: next };
}
