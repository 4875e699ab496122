/*
 * Wires together what guests see and do, and hands out the parts that rooms work with. Admissions
 * and commands use the same `GuestShow`; authentication, state, settings and time reach commands,
 * catalog and snapshots through one `access` object. Found songs and suggestions are also made
 * once and passed to each part that needs them. State, settings and playback are passed as
 * functions, so they are read when somebody asks and not when the queue is made.
 */
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { tellOfMissingSongs } from '../../store/collection-channels.ts';
import type { GuestQueueStore } from '../../store/store.ts';
import type { GuestAccess } from './guest-access.ts';
import { GuestAdmissions } from './guest-admissions.ts';
import { GuestCatalog } from './guest-catalog.ts';
import { GuestCommands } from './guest-commands.ts';
import type { GuestProviderCatalog } from './guest-providers.ts';
import { GuestReceipts } from './guest-receipts.ts';
import { GuestRegister } from './guest-register.ts';
import { GuestShow } from './guest-show.ts';
import { GuestSnapshots } from './guest-snapshots.ts';
import { GuestSuggestions } from './guest-suggestions.ts';
import { onceASecond } from './once-a-second.ts';
import { RemoteCatalog } from './remote-catalog.ts';

/**
 * All that guests see and do, for every room. Its rooms are told apart by their scope, '' for the one in the local network.
 * Nobody else needs it: a room works through its `GuestRoom`.
 */
export interface RemoteQueue {
  readonly admissions: GuestAdmissions;
  readonly commands: GuestCommands;
  readonly catalog: GuestCatalog;
  readonly snapshots: GuestSnapshots;
}

export type GuestServices = Uses<'audienceOutput' | 'songSources' | 'playbackTimeline' | 'preparation'>;

export function createRemoteQueue(
  store: GuestQueueStore,
  running: Running,
  services: GuestServices,
  providers: GuestProviderCatalog,
): RemoteQueue {
  const show = new GuestShow(store, running);
  const admissions = new GuestAdmissions(show, new GuestRegister(store.db));
  const access: GuestAccess = {
    authenticate: (session, scope) => admissions.authenticate(session, scope),
    state: () => show.read(),
    settings: () => running.settings,
    now: Date.now,
  };
  // Catalog and commands need this same instance: `resolve` finds only ids that `issue` has kept
  // in its memory. Its clock is monotonic, so a changed system time neither ages nor revives an
  // answer; `access.now` tells the time of day.
  const songs = new RemoteCatalog(providers, () => performance.now());
  const catalog = new GuestCatalog(access, songs);
  const suggestions = new GuestSuggestions(store.db);
  return {
    admissions,
    commands: new GuestCommands(show, new GuestReceipts(store.db), {
      access,
      songs,
      suggestions,
      localRecordingFor: (version, state) => services.songSources.localRecordingFor(version, state),
      ownFilesChecked: (youtubeId) => services.songSources.ownFilesChecked(youtubeId),
      audience: services.audienceOutput,
      // Each time the host's page draws its list anew.
      missingSongAdded: onceASecond(() => {
        // An error while telling of missing songs ends here, in the fault report, and doesn't
        // reach whoever called.
        try {
          tellOfMissingSongs(running);
        } catch (error) {
          running.reportFault(error);
        }
      }),
    }),
    catalog,
    snapshots: new GuestSnapshots({
      access,
      catalog,
      telemetry: () => ({
        timeline: services.playbackTimeline.snapshot(),
        applause: services.audienceOutput.stageApplause,
        comingSongs: services.preparation.coming,
        missingSongs: services.preparation.missingSongs,
      }),
      fulfilled: (guest) => suggestions.fulfilled(guest),
    }),
  };
}
