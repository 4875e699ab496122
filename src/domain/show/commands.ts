import type { HostSongAnnotations, LibraryVersion } from '../songs/library-version.ts';
import type { ShowPolicy, ShowState } from './state.ts';

export interface CommandActor {
  readonly role: 'host' | 'engine' | 'staff' | 'singer';
  readonly id: string;
}

/**
 * All that changes a show.
 *
 * To add a command: its type here, its rule in `run-command.ts`, and in `permitted.ts` who else than the host may give it.
 * If the host window gives it, also its name in `src/bridges/host-command.ts` and its fields in
 * `src/main/show/validate-command.ts`.
 */
export type ShowCommand =
  | { readonly type: 'addVersion'; readonly version: LibraryVersion }
  | {
      readonly type: 'editVersion';
      readonly id: string;
      readonly title: string;
      readonly artist: string;
      readonly isDuet?: boolean;
      readonly hostAnnotations?: HostSongAnnotations;
    }
  | { readonly type: 'removeLocalVersions'; readonly ids: readonly string[] }
  | {
      readonly type: 'addSinger';
      readonly singer: { readonly id: string; readonly name: string; readonly unavailableUntilMs?: number };
    }
  | { readonly type: 'renameSinger'; readonly singerId: string; readonly name: string }
  | { readonly type: 'removeSinger' | 'holdSinger'; readonly singerId: string }
  | {
      readonly type: 'setSingerAvailability';
      readonly singerId: string;
      readonly minutes: number;
      readonly releaseStaged?: boolean;
    }
  | {
      readonly type: 'request' | 'editRequest';
      readonly requestId: string;
      readonly singerId: string | null;
      readonly versionId: string;
      /** Absent and null differ when a request is edited: absent keeps the partner. */
      readonly coSingerId?: string | null;
    }
  | {
      readonly type: 'accept' | 'rejectRequest' | 'withdrawRequest' | 'removeRequest' | 'promoteRequest';
      readonly requestId: string;
    }
  | { readonly type: 'moveRequest'; readonly requestId: string; readonly beforeRequestId: string | null }
  | { readonly type: 'stage'; readonly requestId?: string }
  | { readonly type: 'resetQueueOrder' | 'release' | 'pause' | 'resume' | 'stop' | 'applause' }
  | { readonly type: 'start' | 'complete'; readonly generationId: string }
  | {
      readonly type: 'playNow';
      readonly requestId: string;
      readonly versionId: string;
      readonly generationId: string;
    }
  | { readonly type: 'skip'; readonly generationId: string; readonly confirmed: boolean }
  | { readonly type: 'photo'; readonly photoHash: string }
  | { readonly type: 'setPolicy'; readonly policy: ShowPolicy };

export interface CommandEnvelope {
  readonly commandId: string;
  readonly showId: string;
  readonly hostEpoch: string;
  readonly expectedRevision: number;
  readonly actor: CommandActor;
  readonly command: ShowCommand;
}

/** The members of a union that can have this `type`, also those that share their fields with other types. */
export type OfType<Union, Type> = Union extends { readonly type: infer Types }
  ? Type extends Types
    ? Union
    : never
  : never;

export type CommandOf<Type extends ShowCommand['type']> = OfType<ShowCommand, Type>;

/** Tells whether a song was queued or sung in any earlier show. */
export interface SongHistoryLookup {
  readonly songSeenBefore: (version: LibraryVersion) => boolean;
}

/** The id of an exact local recording of a streaming version, or nothing. */
export type LocalRecordingLookup = (version: LibraryVersion, state: ShowState) => string | null | undefined;

/** Whether a song can't be sung before the host brings it back. */
export type LostSongLookup = (versionId: string) => boolean;
