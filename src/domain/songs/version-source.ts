import type { StreamingSource } from './library-version.ts';

/** Where a song comes from, as the host's source switches name it. */
export type VersionSourceId = StreamingSource['provider'] | 'karaokenerds' | 'local';

/** A version of the library, or a search result of the same shape. */
export interface SourcedSong {
  readonly source?: StreamingSource | null;
  readonly discoveryOrigin?: string | null;
  /** Set on a song that is asked for from the Karaoke Nerds catalog. */
  readonly catalogTrack?: unknown;
}

export function sourceForVersion(version: SourcedSong): VersionSourceId {
  const source = version.source ?? null;
  if (source !== null && source.provider !== 'youtube') return source.provider;
  if ((version.catalogTrack ?? null) !== null) return 'karaokenerds';
  if (source === null) return 'local';
  return source.brandSlug !== undefined || version.discoveryOrigin === 'karaokenerds' ? 'karaokenerds' : 'youtube';
}

export function sourceIsVisible(
  version: SourcedSong,
  visibility: Readonly<Partial<Record<VersionSourceId, boolean>>> | null | undefined,
): boolean {
  return visibility?.[sourceForVersion(version)] !== false;
}
