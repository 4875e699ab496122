/*
 * Puts together the answer that tells a guest's phone how the show and its own singer stand. The
 * session is authenticated first, and the singer id it gives picks out the guest's requests,
 * account and availability. State, settings and time are read once and handed to the helpers, so
 * stage and requests are built from the same show. Texts that don't fit the limits for guests are
 * adjusted or left out, so that one odd title doesn't spoil the answer.
 */
import type { Settings } from '../../../domain/settings/settings.ts';
import { isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import { byId, bySingerId } from '../../../domain/show/keyed-lists.ts';
import { isActive } from '../../../domain/show/request-status.ts';
import { returnAtMs } from '../../../domain/show/singer-availability.ts';
import type { QueueRequest, ShowState } from '../../../domain/show/state.ts';
import { isWireId } from '../../../remote/credentials.ts';
import type { GuestRequestRow, GuestSnapshot } from '../../../remote/guest-records.ts';
import { guestText, isGuestName, isGuestText, MAX_GUEST_NAME, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import { remembered } from '../../../shared/remembered.ts';
import type { AuthenticatedGuest, GuestAccess } from './guest-access.ts';
import type { GuestCatalog } from './guest-catalog.ts';
import { type GuestStageTelemetry, guestStage } from './guest-stage.ts';
import type { FulfilledSuggestion } from './guest-suggestions.ts';

const FIRST_PAGE = { offset: 0, limit: 50, query: '' };
const MOST_REQUESTS = 50;
/** Of a singer who has no account yet. */
const FIRST_CREDITS = 3;

export interface GuestSnapshotParts {
  readonly access: GuestAccess;
  readonly catalog: GuestCatalog;
  /**
   * A function, so that each snapshot takes the telemetry of its own moment.
   */
  readonly telemetry: () => GuestStageTelemetry;
  readonly fulfilled: (guest: AuthenticatedGuest) => readonly FulfilledSuggestion[];
}

/** All that a phone shows, in one answer. Each phone asks for it every few seconds. */
export class GuestSnapshots {
  readonly #parts: GuestSnapshotParts;

  constructor(parts: GuestSnapshotParts) {
    this.#parts = parts;
  }

  snapshot(session: unknown, scope: string): GuestSnapshot {
    const { access, catalog, telemetry, fulfilled } = this.#parts;
    const guest = access.authenticate(session, scope);
    const { singerId } = guest;
    const state = access.state();
    const settings = access.settings();
    const nowMs = access.now();
    const page = catalog.savedPage(guest.id, FIRST_PAGE);
    const own = ownRequests(state, settings, singerId);
    // Stays empty when the show has no points or the singer no account; the defaults below then
    // apply.
    const account = state.points && bySingerId.find(state.points.accounts, singerId);
    const stage = guestStage({ state, settings, nowMs, telemetry: telemetry() }, singerId, fulfilled(guest));
    return {
      showId: state.showId,
      hostEpoch: state.hostEpoch,
      revision: state.revision,
      singerId,
      singerName: guestText(byId.find(state.singers, singerId)?.name ?? '', MAX_GUEST_NAME),
      ...(stage && { stage }),
      unavailableUntilMs: returnAtMs(state, singerId),
      serverNowMs: nowMs,
      catalog: page.items,
      catalogNextOffset: page.nextOffset,
      sources: catalog.sources(),
      ...own,
      photoEnabled: true,
      applauseEnabled: settings.applauseEnabled,
      applauseCredits: account?.credits ?? FIRST_CREDITS,
      ...(settings.pointsEnabled && { points: account?.points ?? 0 }),
    };
  }
}

/**
 * Grouped by the main singer alone: a duet isn't among its partner's requests, and those without a
 * singer lie under null, which no guest's id matches.
 */
const bySinger = remembered((requests: readonly QueueRequest[]) => Map.groupBy(requests, ({ singerId }) => singerId));

/** Those that are still to be sung come before the others when there are too many. */
function ownRequests(
  state: ShowState,
  settings: Settings,
  singerId: string,
): Pick<GuestSnapshot, 'requests' | 'requestsTruncated'> {
  // Filtered before anything is counted, so a hidden request neither takes a place nor marks the
  // list as truncated.
  const own = (bySinger(state.requests).get(singerId) ?? []).filter(
    ({ id, versionId }) =>
      isGuestName(id, MAX_GUEST_TEXT) && isWireId(versionId) && isVersionAllowed(state, versionId, settings),
  );
  const active = own.filter(({ status }) => isActive(status)).slice(-MOST_REQUESTS);
  const others = own.filter(({ status }) => !isActive(status));
  // With 2 active and 60 others, 60 + 2 - 50 = 12 skips the 12 oldest places. Without `Math.max`,
  // 10 active and 30 others would give `slice(-10)` and lose 20 that fit.
  const chosen = new Set([...active, ...others.slice(Math.max(0, others.length + active.length - MOST_REQUESTS))]);
  // Goes through `own` again, so that the chosen ones keep their order in the show instead of
  // active ones first.
  return {
    requests: own.filter((request) => chosen.has(request)).map((request) => requestRow(state, request)),
    requestsTruncated: own.length > chosen.size,
  };
}

function requestRow(state: ShowState, { id, versionId, status }: QueueRequest): GuestRequestRow {
  const { title, artist } = byId.find(state.versions, versionId) ?? {};
  // Title and artist are given together or not at all; the row stays, so the phone still learns
  // the status.
  const isFit = isGuestName(title, MAX_GUEST_TEXT) && isGuestText(artist, MAX_GUEST_TEXT);
  return { id, versionId, status, ...(isFit && { title, artist }) };
}
