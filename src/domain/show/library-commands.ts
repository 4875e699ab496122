/*
 * Adds songs to a show's library, edits them and takes local ones out of it. Each command checks
 * its input first and throws a CommandRefusal if something is wrong; otherwise it returns a new
 * state and leaves the given one as it was. Versions are found and replaced by id through the
 * keyed lists. A removed version isn't deleted but marked, so its id stays taken and requests can
 * still refer to it.
 */
import { validCapturedMetadata } from '../library/captured-metadata.ts';
import { parseHostSongAnnotations } from '../songs/host-annotations.ts';
import type { HostSongAnnotations, LibraryVersion } from '../songs/library-version.ts';
import type { CommandOf } from './commands.ts';
import { isBoolean, isDistinct, isListOf, isOptional, isText, nonempty } from './field-checks.ts';
import { byId } from './keyed-lists.ts';
import { CommandRefusal } from './refusal.ts';
import { isActive } from './request-status.ts';
import type { ShowState } from './state.ts';
import { validVersion } from './valid-version.ts';

/**
 * Counted before trimming: a title of 499 letters with a space at each end has 501 characters and
 * is refused.
 */
const MAX_TEXT = 500;

export function addVersion(state: ShowState, { version }: CommandOf<'addVersion'>): ShowState {
  // The shape is checked first, because the duplicate check already relies on the id.
  if (!isNewVersion(version)) throw new CommandRefusal('INVALID', 'Invalid version');
  if (byId.has(state.versions, version.id)) throw new CommandRefusal('DUPLICATE', 'Version already exists');
  const { source, metadataFields, hostAnnotations } = version;
  // The source and the metadata fields are copied, so later changes to the command's objects don't
  // reach the show. Of a metadata field only name and value are kept.
  const added: LibraryVersion = {
    ...version,
    ...(source && { source: { ...source } }),
    ...(metadataFields && { metadataFields: metadataFields.map(({ name, value }) => ({ name, value })) }),
    ...(hostAnnotations && { hostAnnotations: parseHostSongAnnotations(hostAnnotations) ?? hostAnnotations }),
  };
  return { ...state, versions: byId.append(state.versions, [added]) };
}

/**
 * A new version must not carry removedFromLibrary at all: even false is refused. That mark is set
 * by removeLocalVersions.
 */
function isNewVersion(version: unknown): boolean {
  return (
    validVersion(version) &&
    version.removedFromLibrary === undefined &&
    isOptional(version.djCode, isText) &&
    isOptional(version.trackNumber, isText) &&
    isOptional(version.metadataTemplate, isText) &&
    isOptional(version.metadataAmbiguous, isBoolean) &&
    (version.metadataFields === undefined || validCapturedMetadata(version.metadataFields))
  );
}

/**
 * Title and artist can be changed for songs with a source too; only host annotations are limited
 * to songs without one.
 */
export function editVersion(state: ShowState, command: CommandOf<'editVersion'>): ShowState {
  const { title, artist, isDuet } = command;
  const version = byId.find(state.versions, command.id);
  if (
    version === undefined ||
    version.removedFromLibrary === true ||
    !nonempty(title) ||
    title.length > MAX_TEXT ||
    !isText(artist) ||
    artist.length > MAX_TEXT ||
    !isOptional(isDuet, isBoolean)
  ) {
    throw new CommandRefusal('INVALID', 'Invalid song metadata');
  }
  // Null means that nothing is to change, so the spread below keeps the annotations that the
  // version has.
  const hostAnnotations = changedAnnotations(version, command.hostAnnotations);
  // An edit settles the metadata, so a true metadataAmbiguous becomes false. A version without
  // that flag doesn't gain one, and isDuet stays as it was unless the command gives it.
  const edited: LibraryVersion = {
    ...version,
    title: title.trim(),
    artist: artist.trim(),
    ...(isDuet !== undefined && { isDuet }),
    ...(version.metadataAmbiguous === true && { metadataAmbiguous: false }),
    ...(hostAnnotations && { hostAnnotations }),
  };
  return { ...state, versions: byId.replace(state.versions, [edited]) };
}

/** Empty annotations are not added to a song that has none. */
function changedAnnotations(version: LibraryVersion, given: unknown): HostSongAnnotations | null {
  if (given === undefined) return null;
  const annotations = version.source === undefined ? parseHostSongAnnotations(given) : null;
  if (annotations === null) {
    throw new CommandRefusal('INVALID', 'Add valid host tags and notes to a Filesystem song.');
  }
  // Empty annotations still count when the song has some already: that is how the host clears
  // them.
  const isEmpty = annotations.tags.length === 0 && annotations.notes === '';
  return isEmpty && version.hostAnnotations === undefined ? null : annotations;
}

/**
 * All or nothing: one id that can't be removed refuses the whole selection. An empty list, a
 * repeated id and an id that is no text get the same refusal.
 */
export function removeLocalVersions(state: ShowState, { ids }: CommandOf<'removeLocalVersions'>): ShowState {
  const removed = isListOf(ids, isText) && isDistinct(ids) ? ids.map((id) => removable(state, id)) : [];
  if (removed.length === 0) throw selectionChanged();
  const removedIds = new Set(ids);
  // Requests refer to versions by id, so a song still needed by an active request has to stay.
  if (state.requests.some((request) => isActive(request.status) && removedIds.has(request.versionId))) {
    throw new CommandRefusal(
      'INVALID_STATE',
      'At least one selected song is queued or playing. Remove or finish those requests before removing their files from the library.',
    );
  }
  return { ...state, versions: byId.replace(state.versions, removed) };
}

function removable(state: ShowState, id: string): LibraryVersion {
  const version = byId.find(state.versions, id);
  if (version === undefined || version.source !== undefined || version.removedFromLibrary === true) {
    throw selectionChanged();
  }
  return { ...version, removedFromLibrary: true };
}

/**
 * Returned, not thrown, so that the `throw` stands at the call and narrows the version's type
 * after it.
 */
function selectionChanged(): CommandRefusal {
  return new CommandRefusal('INVALID', 'The selected local songs changed. Select them again.');
}
