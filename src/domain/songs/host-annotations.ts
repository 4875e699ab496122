/*
 * Checks the host's tags and notes and brings them into one form, or gives null if any part is
 * unfit. Tags that share a key become one, while notes only have their line endings unified.
 */
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import type { HostSongAnnotations } from './library-version.ts';
import { textKey } from './text-key.ts';

export const MAX_HOST_SONG_TAGS = 32;
export const MAX_HOST_SONG_TAG_LENGTH = 80;
export const MAX_HOST_SONG_NOTES_LENGTH = 3000;

/** Any control character, and U+FFFD, which stands where a text was damaged. */
const UNFIT_IN_TAG = /[^ -~\u00a0-\ufffc\ufffe\uffff]/;
/**
 * Differs from the tag pattern by allowing tabs and line breaks.
 */
const UNFIT_IN_NOTES = /[^\t\n\r -~\u00a0-\ufffc\ufffe\uffff]/;

export function songTagKey(tag: string): string {
  return textKey(tag);
}

export function parseHostSongAnnotations(value: unknown): HostSongAnnotations | null {
  if (!isRecord(value) || !hasExactKeys(value, ['tags', 'notes'])) return null;
  const { tags, notes } = value;
  // Counted before equal tags are merged, so 33 copies of one tag are refused.
  if (!Array.isArray(tags) || tags.length > MAX_HOST_SONG_TAGS) return null;
  if (typeof notes !== 'string' || notes.length > MAX_HOST_SONG_NOTES_LENGTH || UNFIT_IN_NOTES.test(notes)) return null;
  const labels = new Map<string, string>();
  for (const tag of tags) {
    if (!isTag(tag)) return null;
    const key = songTagKey(tag);
    // The first spelling wins and keeps its place: "Duet", "duet" gives "Duet".
    if (!labels.has(key)) labels.set(key, tag.normalize('NFC').trim().replace(/\s+/g, ' '));
  }
  // The optional `\n` takes a CRLF pair as one break, not two.
  return { tags: [...labels.values()], notes: notes.replace(/\r\n?/g, '\n') };
}

function isTag(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    value.length <= MAX_HOST_SONG_TAG_LENGTH &&
    !value.includes(',') &&
    !UNFIT_IN_TAG.test(value) &&
    value.trim() !== ''
  );
}
