/*
 * Sets up the reading side of a guest room for tests, with a database in memory and without real
 * sessions or services. `readingTrial` wires catalog, snapshots and suggestions to one `trial`
 * object and reads its state, settings, clock and telemetry through functions. A test therefore
 * changes a field of the trial, and the next call sees it. The helpers below build library songs
 * and service tracks whose ids follow from short names, so that both sides can mean the same
 * video.
 */
import { DatabaseSync } from 'node:sqlite';
import { DEFAULT_SETTINGS } from '../../../domain/settings/default-settings.ts';
import type { Settings } from '../../../domain/settings/settings.ts';
import { createInitialState } from '../../../domain/show/initial-state.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { migrateShowSchema } from '../../store/migration.ts';
import { type AuthenticatedGuest, type GuestAccess, guestDenied } from './guest-access.ts';
import { GuestCatalog } from './guest-catalog.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from './guest-providers.ts';
import { GuestSnapshots } from './guest-snapshots.ts';
import type { GuestStageTelemetry } from './guest-stage.ts';
import { GuestSuggestions } from './guest-suggestions.ts';
import { RemoteCatalog } from './remote-catalog.ts';

export const GUEST: AuthenticatedGuest = { id: 'guest-ana', singerId: 'singer-ana', showId: 'show-of-the-night' };
/**
 * In the same show as `GUEST`, for tests of what one guest sees of another.
 */
export const OTHER: AuthenticatedGuest = { id: 'guest-bo', singerId: 'singer-bo', showId: GUEST.showId };

/**
 * Nothing plays, nobody claps and no song is missing: the telemetry a trial starts with.
 */
export const SILENCE: GuestStageTelemetry = {
  timeline: { generation: null, position: 0, duration: 0, seekable: false, seeking: false },
  applause: null,
  comingSongs: {},
  missingSongs: new Set(),
};

/** A show with two guests, whose sessions are their ids, and services that find what a test says. */
export interface ReadingTrial {
  /**
   * The fields that aren't readonly are meant to be replaced during a test.
   */
  state: ShowState;
  settings: Settings;
  now: number;
  telemetry: GuestStageTelemetry;
  /**
   * Guest ids; an id put in here is refused from the next call on, and taking it out lets the
   * guest in again.
   */
  readonly revoked: Set<string>;
  readonly db: DatabaseSync;
  readonly remote: RemoteCatalog;
  readonly catalog: GuestCatalog;
  readonly snapshots: GuestSnapshots;
}

export function readingTrial(
  versions: readonly LibraryVersion[],
  providers: Partial<GuestProviderCatalog>,
): ReadingTrial {
  const db = new DatabaseSync(':memory:');
  migrateShowSchema(db);
  const access: GuestAccess = {
    authenticate(session) {
      // `trial` is declared only further down. That works because this runs when called, but
      // anything that called it, or the functions below, while the objects are being built would
      // throw.
      const guest = [GUEST, OTHER].find(({ id }) => id === session && !trial.revoked.has(id));
      if (!guest) throw guestDenied();
      return guest;
    },
    state: () => trial.state,
    settings: () => trial.settings,
    now: () => trial.now,
  };
  const port: GuestProviderCatalog = {
    // These are the defaults; what a test passes in `providers` is spread over them and replaces
    // them one by one.
    sources: () => ['local', 'karaokenerds', 'karafun', 'partytyme', 'youtube'],
    generation: () => 'first',
    search: async () => [],
    pageKaraokeNerds: null,
    ...providers,
  };
  // Reads the same clock as `access`, so that setting `trial.now` moves time for both.
  const remote = new RemoteCatalog(port, () => trial.now);
  const catalog = new GuestCatalog(access, remote);
  const suggestions = new GuestSuggestions(db);
  const telemetry = () => trial.telemetry;
  const trial: ReadingTrial = {
    state: { ...createInitialState(GUEST.showId, 'epoch-of-the-run'), revision: 7, versions },
    settings: DEFAULT_SETTINGS,
    now: 1_000_000,
    telemetry: SILENCE,
    revoked: new Set(),
    db,
    remote,
    catalog,
    snapshots: new GuestSnapshots({ access, catalog, telemetry, fulfilled: (guest) => suggestions.fulfilled(guest) }),
  };
  return trial;
}

/**
 * `more` comes last and so can replace any field, even the id. `song('moon', …)` has the id
 * `version-moon`.
 */
export function song(name: string, artist: string, title: string, more: Partial<LibraryVersion> = {}): LibraryVersion {
  return { id: `version-${name}`, artist, title, rating: 'clean', ...more };
}

export function video(name: string, artist: string, title: string): LibraryVersion {
  return song(name, artist, title, { source: { provider: 'youtube', videoId: videoId(name) } });
}

/**
 * Shares `videoId` with `video`, so the same name gives a track and a library song with the same
 * YouTube source.
 */
export function youTubeTrack(name: string, artist: string, title: string, more: Partial<GuestProviderTrack> = {}) {
  const source = { provider: 'youtube', videoId: videoId(name) } as const;
  return { title, artist, rating: 'unrated', source, ...more } satisfies GuestProviderTrack;
}

export function karaokeNerdsTrack(name: string, artist: string, title: string): GuestProviderTrack {
  return youTubeTrack(name, artist, title, { discoveryOrigin: 'karaokenerds' });
}

export function karaFunTrack(number: number, artist: string, title: string, more: Partial<GuestProviderTrack> = {}) {
  const source = { provider: 'karafun', catalog: 'catalog', songId: String(number) } as const;
  return { title, artist, rating: 'clean', source, ...more } satisfies GuestProviderTrack;
}

/**
 * Fills up to 11 characters: `moon` becomes `moon_______`. A longer name isn't cut, so names
 * should have at most 11.
 */
function videoId(name: string): string {
  return name.padEnd(11, '_');
}
