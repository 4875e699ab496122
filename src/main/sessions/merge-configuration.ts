import { allowedByPolicy } from '../../domain/show/allowed-versions.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { MediaRecord } from '../store/media-rows.ts';
import type { LocalRecording } from './configuration-file.ts';

/**
 * Brings songs from another computer into the library. Those with the same content are the same song: it gets the details
 * of the file and keeps its own file. `fingerprints`: of the songs that have one, by their ids.
 */
export function mergeConfiguration(
  state: ShowState,
  recordings: readonly LocalRecording[],
  fingerprints: ReadonlyMap<string, string>,
  newId: () => string,
): { readonly state: ShowState; readonly media: readonly MediaRecord[] } {
  // A replaced song keeps its place.
  const versions = new Map(state.versions.map((version) => [version.id, version]));
  const idByContent = new Map<string, string>();
  for (const { id, source, removedFromLibrary } of state.versions) {
    const fingerprint = source || removedFromLibrary ? undefined : fingerprints.get(id);
    if (fingerprint !== undefined) idByContent.set(fingerprint, id);
  }
  const added: MediaRecord[] = [];
  for (const { version, media } of recordings) {
    const known = idByContent.get(media.fingerprint);
    const id = known ?? (versions.has(version.id) ? newId() : version.id);
    const hostAnnotations = version.hostAnnotations ?? versions.get(id)?.hostAnnotations;
    versions.set(id, { ...version, id, ...(hostAnnotations && { hostAnnotations }) });
    if (known === undefined) added.push({ ...media, id });
    idByContent.set(media.fingerprint, id);
  }
  return { state: withAllowedPromotion({ ...state, versions: [...versions.values()] }), media: added };
}

/** The file may rate the promoted song in a way that the show doesn't allow; such a show could not be saved as a session. */
function withAllowedPromotion(state: ShowState): ShowState {
  const promoted = byId.find(state.requests, state.promotedRequestId ?? '');
  const version = promoted && byId.find(state.versions, promoted.versionId);
  return !version || allowedByPolicy(state.policy, version) ? state : { ...state, promotedRequestId: null };
}
