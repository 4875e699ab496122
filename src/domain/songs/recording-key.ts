import type { StreamingSource } from './library-version.ts';
import { validStreamingSource } from './streaming-source.ts';

/** Names one recording across shows and computers: the id at its streaming source, or the content of a local file. */
export type RecordingKey = string;

export const MAX_RATING_KEYS = 100;

const FINGERPRINT = /^[\da-f]{64}$/;
const LOCAL_KEY = /^sha256:[\da-f]{64}$/;
/** The keys that `streamingKey` gives. */
const STREAMING_KEYS: Readonly<Record<StreamingSource['provider'], RegExp>> = {
  youtube: /^youtube:[\w-]{11}$/,
  karafun: /^karafun:(?:catalog|community):[1-9]\d{0,11}$/,
  partytyme: /^partytyme:consumer:[1-9]\d{0,11}$/,
};
const KEYS = [LOCAL_KEY, ...Object.values(STREAMING_KEYS)];

export function isRecordingKey(value: unknown): value is RecordingKey {
  return typeof value === 'string' && KEYS.some((form) => form.test(value));
}

export function isLocalRecordingKey(value: unknown): value is RecordingKey {
  return typeof value === 'string' && LOCAL_KEY.test(value);
}

/** Null when the source is not valid, or when a local file has no fingerprint yet. */
export function recordingKeyFor(
  source: StreamingSource | undefined,
  fingerprint: string | null | undefined,
): RecordingKey | null {
  if (source === undefined) {
    return typeof fingerprint === 'string' && FINGERPRINT.test(fingerprint) ? `sha256:${fingerprint}` : null;
  }
  return validStreamingSource(source) ? streamingKey(source) : null;
}

/** For a source that is valid. */
export function streamingKey(source: StreamingSource): RecordingKey {
  switch (source.provider) {
    case 'youtube':
      return `youtube:${source.videoId}`;
    case 'karafun':
      return `karafun:${source.catalog}:${source.songId}`;
    case 'partytyme':
      return `partytyme:${source.catalog}:${source.videoId}`;
  }
}
