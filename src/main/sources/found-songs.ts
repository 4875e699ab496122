/*
 * Brings songs that were found outside the library into it, to be queued or kept as favourites.
 * Catalog rows go through a plan that yields the next state and its commands; finds go through
 * resolve, which matches them with the library or prepares a state with the song added. Resolving
 * changes nothing by itself: its callers save or perform the result. Requests turn errors into
 * answers, while resolve and saveKjPick let the Refusal through.
 */
import { randomUUID } from 'node:crypto';
import type { HostActionResult } from '../../bridges/show.ts';
import { catalogRecording, isCatalogRequestTrack } from '../../domain/library/catalog-recording.ts';
import { type CollectionsSnapshot, KJ_PICKS_ID } from '../../domain/library/collections.ts';
import type { DiscoveredResultSelection, SearchReceipt } from '../../domain/library/online-songs.ts';
import { isName, isOneOf } from '../../domain/settings/admissible.ts';
import { blacklistOf, isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { recordingKeyFor } from '../../domain/songs/recording-key.ts';
import { sourceIsVisible } from '../../domain/songs/version-source.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { HOST } from '../show/apply-commands.ts';
import { failureAnswer, refused } from '../show/failure-answer.ts';
import { planCatalogRequest } from './catalog-request.ts';

type ReceiptOf<Kind> = Extract<SearchReceipt, { readonly kind: Kind }>;

/** The latest search of a source knows what it has found. Null: a newer one, or another account, has taken its place. */
export type SearchLookups = {
  /**
   * The id is made by the caller, for the version that the lookup gives back.
   */
  readonly [Kind in SearchReceipt['kind']]: (receipt: ReceiptOf<Kind>, id: string) => LibraryVersion | null;
};

export interface ResolvedSong {
  /**
   * With a song that was known already this is the library's own entry, with its old id and not
   * the one just made.
   */
  readonly version: LibraryVersion;
  /** The show with the song in its library. Null: it was there. Neither saved nor current yet. */
  readonly added: ShowState | null;
}

/** Songs that were found outside the library, on their way into it. */
export interface FoundSongs {
  /** Queues a row of the Karaoke Nerds catalog. */
  requestCatalogTrack(input: unknown): HostActionResult;
  /** Queues a recording that the main process itself has found: `track` is no page's word. */
  request(input: unknown, foundIn: 'karaokenerds' | 'youtube'): HostActionResult;
  /** Queues what the search of an account has found. */
  requestFind(selection: DiscoveredResultSelection, input: unknown): HostActionResult;
  /** The song of the library that a row stands for. Refuses with its sentence. */
  resolve(selection: unknown): ResolvedSong;
  /** Among the host's favourites. Refuses with its sentence. */
  saveKjPick(selection: unknown): CollectionsSnapshot;
}

export function createFoundSongs(
  running: Running,
  services: Uses<'songSources' | 'underWay'>,
  lookups: SearchLookups,
): FoundSongs {
  const request: FoundSongs['request'] = (input, foundIn) => {
    if (running.shuttingDown) return refused('The application is closing.');
    const { state, settings, store } = running;
    try {
      const { localRecordingFor } = services.songSources;
      const ports = { settings, nowMs: Date.now(), history: store, localRecordingFor, isLost: null };
      const plan = planCatalogRequest(state, input, foundIn, ports);
      const answer = { ok: true, versionId: plan.versionId } as const;
      // The plan hands back the very same state when there is nothing to do, as for a repeated
      // request. Comparing the objects is enough, and nothing is saved twice.
      if (plan.state === state) return answer;
      // Saved before it is installed: if saving throws, the running show still has its old state
      // and the host gets a failure answer.
      store.save(plan.state, [], null);
      running.install(plan.state, plan.commands);
      return plan.isLocal ? { ...answer, notice: 'Queued the matching local video.' } : answer;
    } catch (error) {
      return failureAnswer(error, 'The song could not be queued.', running.reportFault);
    }
  };

  // Builds a version for a selection before anyone knows whether the library has it. The fresh id
  // is dropped again if resolve finds the same recording there.
  const newVersion = (selection: unknown): LibraryVersion => {
    if (!isRecord(selection)) throw new Refusal('Select an available search result.');
    const id = randomUUID();
    const { kind, track } = selection;
    // A catalog row carries all that is needed, so no search has to remember it. A row that fails
    // this test ends in the refusal below, because its kind has no receipt.
    if (kind === 'karaokenerds' && isCatalogRequestTrack(track)) return catalogRecording(track, id, 'karaokenerds');
    // The compiler can't tie the kind to the lookup of the same kind, hence the cast. It relies on
    // isReceipt having tested the fields.
    const found = isReceipt(selection) ? lookups[selection.kind](selection as never, id) : null;
    if (!found) throw new Refusal('Search again and choose an available recording.');
    return found;
  };

  const resolve: FoundSongs['resolve'] = (selection) => {
    if (running.shuttingDown || services.underWay.has('restart', 'sessionChoice')) {
      throw new Refusal('Show changes are unavailable right now.');
    }
    const { state, settings } = running;
    const version = newVersion(selection);
    // Tested before the library is searched, so a hidden or blocked song is refused even if it is
    // there already.
    if (!sourceIsVisible(version, settings.sourceVisibility) || blacklistOf(settings).isBlocked(version)) {
      throw new Refusal('This song is unavailable under the current settings.');
    }
    // Recordings are compared by the key of their source, since the id is new at each call.
    // Entries without a source can't match.
    const key = recordingKeyFor(version.source, null);
    // Two matches are enough to know of a conflict, and choosing one of them would be a guess.
    const [known, another] = state.versions.filter(({ source }) => source && recordingKeyFor(source, null) === key);
    if (another) throw new Refusal('This recording has conflicting library entries. Review them before using it.');
    if (known) {
      if (isVersionAllowed(state, known.id, settings)) return { version: known, added: null };
      throw new Refusal(BLOCKED);
    }
    // Worked out on the side: the result is handed back and the running show stays as it was.
    const { state: added, outcome } = running.apply(state, [{ actor: HOST, command: { type: 'addVersion', version } }]);
    if (!outcome.ok) throw new Refusal(outcome.message);
    // The policy is asked by id within a state, so a new song can be judged only once it has been
    // added. If it is refused, the prepared state is simply dropped.
    if (!isVersionAllowed(added, version.id, settings)) throw new Refusal(BLOCKED);
    return { version, added };
  };

  return {
    requestCatalogTrack: (input) =>
      running.settings.sourceVisibility.karaokenerds
        ? request(input, 'karaokenerds')
        : refused('Karaoke Nerds search is disabled in Sources.'),
    request,
    requestFind(selection, input) {
      const { singerId, coSingerId = null, requestId } = isRecord(input) ? input : {};
      const isSinger = (id: unknown) => id === null || isId(id);
      // The singer must be given, if only as null for nobody; a missing one is refused. The second
      // singer may be left out and then counts as null.
      if (!isId(requestId) || !isSinger(singerId) || !isSinger(coSingerId)) {
        return refused('Choose a valid song and optional singer.');
      }
      try {
        const { version, added } = resolve(selection);
        const answer = { ok: true, versionId: version.id } as const;
        // Makes a repeat harmless. If r1 queued a find for s1, the same call now resolves to the
        // library's entry with the same id and gets the same answer; with another singer it is
        // refused.
        const earlier = byId.find(running.state.requests, requestId);
        if (earlier) {
          const isSame =
            earlier.versionId === version.id &&
            earlier.singerId === singerId &&
            (earlier.coSingerId ?? null) === coSingerId;
          return isSame ? answer : refused('That request identifier is already in use.');
        }
        // The song has to be added before the request that names it. The state that resolve
        // prepared isn't used here: the command adds the song again, to the current show.
        const commands: readonly ShowCommand[] = [
          ...(added ? [{ type: 'addVersion', version } as const] : []),
          { type: 'request', requestId, singerId, versionId: version.id, ...(coSingerId !== null && { coSingerId }) },
        ];
        const given = commands.map((command) => ({ actor: HOST, command }));
        const outcome = running.performAll(given, []);
        return outcome.ok ? answer : refused(outcome.message);
      } catch (error) {
        return failureAnswer(error, 'The song could not be queued.', running.reportFault);
      }
    },
    resolve,
    saveKjPick(selection) {
      const { version, added } = resolve(selection);
      const { store, state } = running;
      // A new song is stored together with its place among the favourites, and only then becomes
      // part of the running show. For a known one the show stays untouched and only the collection
      // changes.
      if (added) {
        store.saveDiscoveredKjPick(added, version.id);
        running.install(added, [{ type: 'addVersion', version }]);
      } else {
        store.collections.mutate(
          { type: 'add', playlistId: KJ_PICKS_ID, versionId: version.id },
          state.singers,
          state.versions,
        );
      }
      return store.collections.snapshot();
    },
  };
}

const isId = isName(500);
const BLOCKED = 'This song is unavailable under the current show policy.';

/** Of each receipt, beside its kind. All are texts. */
const FIELDS: { readonly [Kind in SearchReceipt['kind']]: readonly Exclude<keyof ReceiptOf<Kind>, 'kind'>[] } = {
  youtube: ['searchId', 'videoId'],
  karafun: ['searchId', 'catalog', 'songId'],
  partytyme: ['searchId', 'videoId'],
};

const isKind = isOneOf(Object.keys(FIELDS) as readonly SearchReceipt['kind'][]);

/**
 * Tests the shape only: songId "7" passes, the number 7 doesn't. Whether the search still counts
 * is for the lookup to say. The kind must be tested first, or an unknown one would find no list of
 * fields.
 */
function isReceipt(selection: Readonly<Record<string, unknown>>): selection is SearchReceipt {
  const { kind } = selection;
  return isKind(kind) && FIELDS[kind].every((field) => typeof selection[field] === 'string');
}
