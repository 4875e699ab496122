/*
 * Decides whether an unknown value may stand as a stored library version, through one chain of
 * checks that stops at the first failure. An absent source marks the version as local. The added
 * date, host annotations and removal mark pass only on a local version, a discovery origin only on
 * one that streams from YouTube.
 */
import { isRecord } from '../../shared/record.ts';
import { validTrackDate } from '../library/track-facts.ts';
import { parseHostSongAnnotations } from '../songs/host-annotations.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { validStreamingSource } from '../songs/streaming-source.ts';
import { isBoolean, isOptional, isText, nonempty } from './field-checks.ts';

/**
 * Typed as unknown so that `includes` takes a rating that hasn't been checked yet.
 */
const RATINGS: readonly unknown[] = ['clean', 'explicit', 'unrated', 'uncertain'];

/** The rules of a version that is stored in a show. */
export function validVersion(value: unknown): value is LibraryVersion {
  if (!isRecord(value)) return false;
  const { source, localAddedDate, hostAnnotations, removedFromLibrary, discoveryOrigin } = value;
  // Only undefined counts: a null source doesn't make the version local.
  const isLocal = source === undefined;
  return (
    nonempty(value.id) &&
    nonempty(value.title) &&
    isText(value.artist) &&
    RATINGS.includes(value.rating) &&
    isOptional(value.isDuet, isBoolean) &&
    isOptional(source, validStreamingSource) &&
    validTrackDate(value.releaseDate) &&
    validTrackDate(localAddedDate) &&
    (localAddedDate === undefined || isLocal) &&
    (hostAnnotations === undefined || (isLocal && parseHostSongAnnotations(hostAnnotations) !== null)) &&
    (removedFromLibrary === undefined || (isLocal && removedFromLibrary === true)) &&
    (discoveryOrigin === undefined ||
      (discoveryOrigin === 'karaokenerds' && validStreamingSource(source) && source.provider === 'youtube'))
  );
}
