import { isDeepStrictEqual } from 'node:util';
import type { Settings } from '../../domain/settings/settings.ts';
import { sentenceOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import { checkLyricBackdrop } from '../library/lyric-pairs/lyric-backdrop.ts';
import { pauseForOutputLoss } from '../playback/output-loss.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { createSearchSettings } from './search-settings.ts';

/** Saves a whole record of preferences and makes the running application follow. Asked by `changeSettings`, in its turn. */
export type ApplyPreferences = (proposed: Settings, cancelled: AbortSignal | null) => Promise<Settings>;

export function createPreferencesApplication(
  running: Running,
  services: Uses<
    | 'bumperMusic'
    | 'desktopUpdates'
    | 'internetRoom'
    | 'karaokeProviders'
    | 'localControl'
    | 'showAutomation'
    | 'singerScreens'
    | 'underWay'
    | 'mediaFolders'
    | 'videoDownloads'
  >,
): ApplyPreferences {
  const persist = createSearchSettings(running, services);
  const { reportFault } = running;

  /** Silences the old sound output before the new one takes over. Gives what makes the show go on afterwards. */
  const releaseOutput = async (cancelled: AbortSignal | null) => {
    const { bumperMusic, underWay } = services;
    const endTransition = underWay.begin('playbackTransition');
    running.publishDisplay();
    bumperMusic.publish();
    const wasAvailable = bumperMusic.outputAvailable;
    /** After a failure, which is what the host must hear of. */
    const restore = async () => {
      if (wasAvailable && !running.shuttingDown) await bumperMusic.setOutputAvailable(true).catch(reportFault);
    };
    const finish = () => {
      endTransition();
      bumperMusic.publish();
      running.publishDisplay();
    };
    try {
      await bumperMusic.setOutputAvailable(false);
      cancelled?.throwIfAborted();
      pauseForOutputLoss(running);
    } catch (error) {
      await restore();
      finish();
      throw error;
    }
    return { restore, finish };
  };

  /** When it can't start, only a save fails that switches it on, or changes nothing and so tries again. */
  const followLocalControl = async ({ changed, changesNothing, switchedOff }: Difference) => {
    const isSetup = switchedOff('hostSetupPending');
    try {
      await services.localControl.reconcile();
    } catch (error) {
      if (!isSetup && (changed('localControlEnabled') || changesNothing)) throw error;
      // The new host has not asked for it by himself, and goes on without it.
      if (isSetup) setImmediate(() => running.showNotice(sentenceOf(error), 'error'));
    }
  };

  /** The new record is stored and current: the running services take it up. */
  const follow = async (difference: Difference, hasNewOutput: boolean) => {
    const { changed, switchedOff, concernsShow } = difference;
    const { bumperMusic, singerScreens } = services;
    // First, so that nothing that fails below hides what was saved.
    running.publishSettings();
    if (changed('desktopUpdateMode')) followUpdateMode(running, services);
    const { playing } = bumperMusic;
    if (playing && (switchedOff('autoBumper') || (switchedOff('includeBuiltInBumpers') && playing.builtIn))) {
      await bumperMusic.stop();
    }
    if (switchedOff('includeBuiltInBumpers')) bumperMusic.publish();
    if (switchedOff('hostSetupPending')) {
      bumperMusic.startAtLaunch().catch((error: unknown) => {
        running.diagnostics.record('media-error');
        reportFault(error);
      });
    }
    if (hasNewOutput && running.displayReady) await bumperMusic.setOutputAvailable(true);
    if (concernsShow) running.broadcast();
    // What has been stopped by now must not be started again.
    if (running.shuttingDown) return;
    if (changed('singerScreenEnabled')) singerScreens.request(running.settings.singerScreenEnabled);
    if (changed('singerScreenEnabled', 'singerScreenPort')) await singerScreens.reconcile();
    services.internetRoom.updateBeacon();
    await followLocalControl(difference);
  };

  return async (proposed, cancelled) => {
    const difference = compare(running.settings, proposed);
    const { changed, switchedOff } = difference;
    const { mediaFolders, showAutomation, underWay } = services;
    const cacheToReview = endsCaching(running.settings, proposed) ? mediaFolders.videos() : null;

    if (proposed.lyricBackdrop === 'custom' && changed('lyricBackdrop', 'lyricBackdropFile')) {
      await checkLyricBackdrop(proposed.lyricBackdropFile);
    }
    cancelled?.throwIfAborted();
    const outputChanges = changed('audioOutputId');
    if (outputChanges && underWay.has('playbackTransition')) {
      throw new Refusal('Wait for the current playback transition.');
    }
    if (outputChanges || switchedOff('includeBuiltInBumpers') || changed('autoBumper', 'autoBumperTrackId')) {
      showAutomation.cancelBumper();
    }
    if (!proposed.autoAdvance) showAutomation.cancelAdvance();
    if (outputChanges) showAutomation.interruptAdvance('The sound output changed.');

    const output = outputChanges ? await releaseOutput(cancelled) : null;
    try {
      try {
        if (changed('masterVolume')) running.setVolume(proposed.masterVolume);
        persist(proposed);
      } catch (error) {
        running.publishSettings();
        await output?.restore();
        throw error;
      }
      await follow(difference, outputChanges);
    } finally {
      output?.finish();
    }
    if (cacheToReview) setImmediate(() => reviewCache(running, services, cacheToReview));
    return running.settings;
  };
}

/** They change how the host window looks to the host, and nothing else. */
const OF_HOST_WINDOW: ReadonlySet<string> = new Set<keyof Settings>(['accentColor', 'hostVisiblePanels', 'hostZoom']);

interface Difference {
  /** Rules or displays may depend on it. */
  readonly concernsShow: boolean;
  readonly changesNothing: boolean;
  /** At least one of these. */
  changed(...keys: readonly (keyof Settings)[]): boolean;
  switchedOff(key: 'autoBumper' | 'includeBuiltInBumpers' | 'hostSetupPending'): boolean;
}

function compare(before: Settings, proposed: Settings): Difference {
  const differs = (key: keyof Settings) => !isDeepStrictEqual(before[key], proposed[key]);
  const different = (Object.keys(proposed) as (keyof Settings)[]).filter(differs);
  return {
    concernsShow: different.some((key) => !OF_HOST_WINDOW.has(key)),
    changesNothing: different.length === 0,
    changed: (...keys) => keys.some(differs),
    switchedOff: (key) => before[key] && !proposed[key],
  };
}

/** The host no longer wants songs to be downloaded ahead, and may not want to keep those that were. */
function endsCaching(before: Settings, proposed: Settings): boolean {
  const caches = ({ karaokeNerdsAutoCache, retainRemoteMedia }: Settings) => karaokeNerdsAutoCache && retainRemoteMedia;
  return caches(before) && !caches(proposed);
}

function followUpdateMode({ settings, reportFault }: Running, { desktopUpdates }: Uses<'desktopUpdates'>): void {
  const { desktopUpdateMode } = settings;
  desktopUpdates.setMode(desktopUpdateMode);
  if (desktopUpdateMode === 'download' || desktopUpdateMode === 'install')
    desktopUpdates.check(false).catch(reportFault);
}

function reviewCache(running: Running, { videoDownloads }: Uses<'videoDownloads'>, folder: string): void {
  videoDownloads
    .reviewCache(folder)
    .catch(async (error: unknown) => {
      running.reportFault(error);
      if (running.shuttingDown) return;
      await running.application.showErrorBox(
        'Cache review unavailable',
        'Open the cache folder in Preferences to review saved downloads.',
      );
    })
    .catch(running.reportFault);
}
