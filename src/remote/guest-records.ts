import type { SourceId } from '../domain/settings/vocabularies.ts';
import type { CommandOutcome, QueueRequest } from '../domain/show/state.ts';

/*
 * What a room and a guest's phone tell each other. An optional member is absent when there is none, never null: older
 * pages refuse keys and values that they don't know. In the internet room the relay serves the pages: whoever adds a member
 * or a value here gives the relay the new pages first, and then the hosts the release. Else no guest gets in.
 */

/** All that a phone needs to join. */
export interface GuestAdmission {
  readonly showId: string;
  readonly hostEpoch: string;
  readonly revision: number;
}

export interface GuestSessionGrant {
  /** The secret that the phone proves itself with from now on. */
  readonly session: string;
  readonly singerId: string;
}

export interface GuestCatalogItem {
  /** Of a version of the library, or of a result that only this guest can ask for, for a while. */
  readonly id: string;
  readonly title: string;
  readonly artist: string;
  readonly source?: SourceId;
  readonly recordingId?: string;
}

export interface GuestCatalogPage {
  readonly revision: number;
  readonly items: readonly GuestCatalogItem[];
  readonly nextOffset: number | null;
}

export interface GuestRequestRow {
  readonly id: string;
  readonly versionId: string;
  readonly status: QueueRequest['status'];
  readonly title?: string;
  readonly artist?: string;
}

export interface GuestNowPlaying {
  readonly title: string;
  readonly artist: string;
  readonly singer: string;
  readonly versionId: string;
  readonly status: 'playing' | 'paused';
  readonly source?: SourceId;
  readonly recordingId?: string;
  /** In seconds. */
  readonly timing?: { readonly position: number; readonly duration: number };
}

export interface GuestQueueRow {
  readonly title: string;
  readonly artist: string;
  readonly singer: string;
  /** From 1, without gaps. */
  readonly position: number;
  readonly status: 'queued' | 'preparing';
  readonly ownRequestId?: string;
}

/** What goes on in the room. */
export interface GuestStage {
  readonly nowPlaying: GuestNowPlaying | null;
  readonly queue: readonly GuestQueueRow[];
  readonly queueTruncated: boolean;
  readonly applause?: { readonly id: string; readonly atMs: number };
  readonly fulfilledSuggestions?: readonly { readonly id: string; readonly title: string }[];
}

export interface GuestSnapshot {
  readonly showId: string;
  readonly hostEpoch: string;
  readonly revision: number;
  readonly singerId: string;
  readonly singerName: string;
  readonly stage?: GuestStage;
  /** 0: the singer is there; `SINGER_ON_HOLD`: until the host says so. */
  readonly unavailableUntilMs: number;
  readonly serverNowMs: number;
  readonly catalog: readonly GuestCatalogItem[];
  readonly catalogNextOffset: number | null;
  readonly sources?: readonly SourceId[];
  readonly requests: readonly GuestRequestRow[];
  readonly requestsTruncated: boolean;
  readonly photoEnabled?: boolean;
  readonly applauseEnabled?: boolean;
  readonly applauseCredits?: number;
  readonly points?: number;
}

/** What became of a guest's command; services answer with codes of their own. */
export type GuestOutcome =
  | Extract<CommandOutcome, { readonly ok: true }>
  | { readonly ok: false; readonly code: string; readonly message: string; readonly revision: number };
