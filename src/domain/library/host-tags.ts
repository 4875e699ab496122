/*
 * Gathers the host's tags into a sorted list of options and tells whether a version has a given
 * one. Both sides compare tags by songTagKey and pass over versions with a source.
 */
import { songTagKey } from '../songs/host-annotations.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { compareTexts } from './text-order.ts';

export interface HostTagOption {
  readonly key: string;
  readonly label: string;
}

/** The host's tags on local songs, each as it was written first. */
export function hostTagOptions(versions: Iterable<LibraryVersion>): readonly HostTagOption[] {
  const labels = new Map<string, string>();
  for (const { source, removedFromLibrary, hostAnnotations } of versions) {
    if (source || removedFromLibrary) continue;
    for (const tag of hostAnnotations?.tags ?? []) {
      const key = songTagKey(tag);
      // Tags with the same key are one option, and the first spelling met is its label.
      if (!labels.has(key)) labels.set(key, tag);
    }
  }
  return Array.from(labels, ([key, label]) => ({ key, label })).sort((one, other) =>
    compareTexts(one.label, other.label),
  );
}

/**
 * `key` has to come from songTagKey, as HostTagOption.key does.
 */
export function versionHasTag({ source, hostAnnotations }: LibraryVersion, key: string): boolean {
  return !source && (hostAnnotations?.tags ?? []).some((tag) => songTagKey(tag) === key);
}
