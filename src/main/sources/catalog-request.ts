import { randomUUID } from 'node:crypto';
import { catalogRecording, isCatalogRequestTrack } from '../../domain/library/catalog-recording.ts';
import type { CatalogRequestTrack } from '../../domain/library/online-songs.ts';
import { isName } from '../../domain/settings/admissible.ts';
import { allowedVersion, blacklistOf, isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { withRequest } from '../../domain/show/staged-request.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { hasOnlyKeys, isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { applyCommands, type CommandPorts, HOST } from '../show/apply-commands.ts';

export interface CatalogRequest {
  /** The show that it was asked in, when it had been answered before. */
  readonly state: ShowState;
  readonly versionId: string;
  /** What it took, in their order. */
  readonly commands: readonly ShowCommand[];
  /** The host has the very recording, and it takes the video's place. */
  readonly isLocal: boolean;
}

const isId = isName(500);

/**
 * Queues a recording that a catalog or a search has found, and adds it to the library when it isn't there yet: both or
 * neither. Asked again by the same id it gives the same answer. Refuses with its sentence.
 */
export function planCatalogRequest(
  state: ShowState,
  input: unknown,
  foundIn: 'karaokenerds' | 'youtube',
  { localRecordingFor, ...ports }: CommandPorts,
): CatalogRequest {
  const { track, singerId, requestId } = parseInput(input);
  const { settings } = ports;
  if (blacklistOf(settings).isBlocked(track)) throw new Refusal('This song or artist is blacklisted by the host.');

  const existing = versionOf(state, track);
  if (existing && !isVersionAllowed(state, existing.id, settings)) {
    throw new Refusal('This recording is unavailable under the current host and show policy.');
  }
  const earlier = byId.find(state.requests, requestId);
  if (earlier) {
    const isSameSong = earlier.catalogRequestVideoId
      ? earlier.catalogRequestVideoId === track.youtubeId
      : earlier.versionId === existing?.id;
    if (!isSameSong || earlier.singerId !== singerId) throw new Refusal('That request identifier is already in use.');
    return { state, versionId: earlier.versionId, commands: [], isLocal: false };
  }

  const version = existing ?? catalogRecording(track, randomUUID(), foundIn);
  const isAllowed = allowedVersion(state, version, blacklistOf(settings));
  const local = byId.find(state.versions, (isAllowed && localRecordingFor?.(version, state)) || '');
  const isLocal = local !== undefined && !local.source && isVersionAllowed(state, local.id, settings);
  const versionId = isLocal ? local.id : version.id;
  const commands: readonly ShowCommand[] = [
    ...(existing || isLocal ? [] : [{ type: 'addVersion', version } as const]),
    { type: 'request', requestId, singerId, versionId },
  ];
  // The rules find no substitute of their own: this one is marked with the video that it stands for.
  const given = commands.map((command) => ({ actor: HOST, command }));
  const { state: queued, outcome } = applyCommands(state, given, { ...ports, localRecordingFor: null });
  if (!outcome.ok) throw new Refusal(outcome.message);
  const request = byId.find(queued.requests, requestId);
  const marked =
    isLocal && request ? withRequest(queued, { ...request, catalogRequestVideoId: track.youtubeId }) : queued;
  return { state: marked, versionId, commands, isLocal };
}

function parseInput(input: unknown): {
  readonly track: CatalogRequestTrack;
  readonly singerId: string | null;
  readonly requestId: string;
} {
  const { track, singerId, requestId } = isRecord(input) ? input : {};
  const isWhole = isRecord(input) && hasOnlyKeys(input, ['track', 'singerId', 'requestId']) && isRecord(track);
  if (!isWhole || !isId(requestId) || (singerId !== null && !isId(singerId))) {
    throw new Refusal('Choose a valid song and optional singer.');
  }
  if (!isCatalogRequestTrack(track)) throw new Refusal('The selected catalog recording is invalid.');
  return { track, singerId, requestId };
}

function versionOf({ versions }: ShowState, { youtubeId }: CatalogRequestTrack): LibraryVersion | undefined {
  const [version, another] = versions.filter(
    ({ source }) => source?.provider === 'youtube' && source.videoId === youtubeId,
  );
  if (another) throw new Refusal('This recording has conflicting library entries. Review them before queueing.');
  return version;
}
