/*
 * Turns preferences, shortcuts and the songs that have a file into one JSON document, and such a
 * document back into checked values. Both directions end in parseConfiguration: makeConfiguration
 * sends its own draft through it, so an export that could not be read back is refused before it is
 * written. configurationText then makes the bytes, saveConfiguration puts them on the disk, and
 * readConfiguration looks at kind and size before it decodes and parses. One bad recording refuses
 * the whole file.
 */
import { lstat } from 'node:fs/promises';
import { posix, win32 } from 'node:path';
import { validCapturedMetadata } from '../../domain/library/captured-metadata.ts';
import { libraryDate } from '../../domain/library/track-facts.ts';
import { parseSettings } from '../../domain/settings/parse-settings.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { parseShortcuts, type ShortcutMap } from '../../domain/settings/shortcuts.ts';
import { isBoolean, nonempty } from '../../domain/show/field-checks.ts';
import { parseHostSongAnnotations } from '../../domain/songs/host-annotations.ts';
import type { LibraryVersion, Rating } from '../../domain/songs/library-version.ts';
import { CleanupNeeded } from '../../machine/create-new-file.ts';
import { readUnchangedFile } from '../../machine/read-file.ts';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { type FieldsOf, fieldThat, type ReadField, readFields } from '../../shared/read-fields.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { MediaRecord } from '../store/media-rows.ts';
import { writeNewTextExport } from './export-jobs.ts';

const FORMAT = 'melvane-configuration-v1';
const MAX_RECORDINGS = 50_000;
/**
 * Holds for writing and for reading, so a file that configurationText lets through is not too
 * large for readConfiguration.
 */
const MAX_BYTES = 32 * 1024 * 1024;

/** What a host needs to go on at another computer: how he works and what he has, without the song files. */
export interface ConfigurationFile {
  readonly format: typeof FORMAT;
  readonly preferences: Settings;
  readonly shortcuts: ShortcutMap;
  readonly localRecordings: readonly LocalRecording[];
}

/** Only songs with a file travel. */
type LocalVersion = Omit<LibraryVersion, 'source' | 'removedFromLibrary' | 'discoveryOrigin'>;

/**
 * Both parts carry the same id; parseRecording refuses a pair whose ids differ.
 */
export interface LocalRecording {
  readonly version: LocalVersion;
  /** With the path that the file had on the other computer. */
  readonly media: MediaRecord;
}

const RATINGS: readonly unknown[] = ['clean', 'explicit', 'unrated', 'uncertain'] satisfies readonly Rating[];

/**
 * The length counts UTF-16 units, not bytes or visible letters. A line break or tab refuses the
 * value; nothing is cut or repaired here.
 */
const textUpTo = (longest: number) =>
  fieldThat(
    (value): value is string => typeof value === 'string' && value.length <= longest && !hasControlCharacters(value),
  );
const filledUpTo = (longest: number): ReadField<string> => {
  const read = textUpTo(longest);
  return (value) => (nonempty(value) ? read(value) : undefined);
};
const optionalText = { optional: textUpTo(1000) };
const optionalDay = { optional: fieldThat((value): value is string => isDay(value)) };
const path = fieldThat(isPath);

/** In the order in which they are written. */
const VERSION_FIELDS: FieldsOf<LocalVersion> = {
  // The id is compared with the empty text alone, while the title has to pass nonempty.
  id: (value) => (value === '' ? undefined : textUpTo(200)(value)),
  title: filledUpTo(500),
  artist: textUpTo(500),
  rating: fieldThat((value): value is Rating => RATINGS.includes(value)),
  djCode: optionalText,
  trackNumber: optionalText,
  metadataTemplate: optionalText,
  metadataAmbiguous: { optional: fieldThat(isBoolean) },
  isDuet: { optional: fieldThat(isBoolean) },
  releaseDate: optionalDay,
  localAddedDate: optionalDay,
  metadataFields: {
    // Copies name and value out of each entry, so further keys of an entry do not travel.
    optional: (value) =>
      validCapturedMetadata(value) ? value.map((field) => ({ name: field.name, value: field.value })) : undefined,
  },
  hostAnnotations: { optional: (value) => parseHostSongAnnotations(value) ?? undefined },
};

/**
 * The fingerprint is 64 lowercase hexadecimal digits; the same digits in capitals are refused.
 */
const MEDIA_FIELDS: FieldsOf<MediaRecord> = {
  id: textUpTo(200),
  path,
  fingerprint: fieldThat((value): value is string => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)),
  sourcePath: { optional: path },
};

function isDay(value: unknown): value is string {
  // A day counts only if libraryDate gives back the very same text, so another spelling of a real
  // date fails too. 2025-02-30 has the right shape and is still refused.
  return typeof value === 'string' && libraryDate(value) === value;
}

/** Of any system. A device of Windows is no file. */
function isPath(value: unknown): value is string {
  // Both rule sets are tried whatever the system, because the path may come from another one:
  // C:\songs\a.mp4 passes on Linux too, while songs/a.mp4 is absolute under neither.
  return (
    typeof value === 'string' &&
    value.length <= 4096 &&
    !hasControlCharacters(value) &&
    (posix.isAbsolute(value) || win32.isAbsolute(value)) &&
    !value.startsWith('\\\\.\\')
  );
}

function parseConfiguration(value: unknown): ConfigurationFile {
  // A wrong format yields null, which fails the array test below, so both cases end in the same
  // refusal.
  const recordings = isRecord(value) && value.format === FORMAT ? value.localRecordings : null;
  if (!isRecord(value) || !Array.isArray(recordings) || recordings.length > MAX_RECORDINGS) {
    throw new Refusal('Choose a supported Melvane configuration file.');
  }
  // The count is checked before this, so an overlong list is refused without reading its entries.
  const localRecordings = recordings.map(parseRecording);
  // The set drops repeated ids: two recordings with the id a leave a size of 1, less than 2.
  if (new Set(localRecordings.map(({ version }) => version.id)).size < localRecordings.length) {
    throw new Refusal('The file contains duplicate recording IDs.');
  }
  const preferences = parseSettings(value.preferences);
  return { format: FORMAT, preferences, shortcuts: parseShortcuts(value.shortcuts), localRecordings };
}

function parseRecording(value: unknown): LocalRecording {
  // Without a usable version the empty record goes on, and the required id then fails below.
  const given = isRecord(value) && isRecord(value.version) ? value.version : {};
  // Dates are checked ahead of the other fields to give them a sentence of their own; readFields
  // alone would end in the general one.
  const days = [given.releaseDate, given.localAddedDate];
  if (!days.every((day) => day === undefined || isDay(day))) {
    throw new Refusal('Invalid local recording dates.');
  }
  const version = readFields(given, VERSION_FIELDS);
  const media = readFields(isRecord(value) ? value.media : null, MEDIA_FIELDS);
  // The fields that LocalVersion leaves out must be absent. Even false counts as present, since
  // only undefined passes.
  const isLocal = [given.source, given.removedFromLibrary, given.discoveryOrigin].every((field) => field === undefined);
  if (version === null || media === null || media.id !== version.id || !isLocal) {
    throw new Refusal('Invalid local recording in configuration.');
  }
  return { version, media };
}

/** `media`: by the ids of their songs. */
export function makeConfiguration(
  preferences: Settings,
  shortcuts: ShortcutMap,
  versions: readonly LibraryVersion[],
  media: ReadonlyMap<string, MediaRecord>,
): ConfigurationFile {
  const localRecordings = versions.flatMap((version) => {
    // Streamed and removed songs, and those without a media row, are left out silently instead of
    // stopping the export.
    const file = version.source || version.removedFromLibrary ? undefined : media.get(version.id);
    if (file === undefined) return [];
    const { title, artist } = version;
    // Only title and artist are cleaned; the other fields reach the parser as they are.
    return [{ version: { ...version, title: inOneLine(title), artist: inOneLine(artist) }, media: file }];
  });
  return parseConfiguration({ format: FORMAT, preferences, shortcuts, localRecordings });
}

/** A tab that was pasted into a title must not keep the whole library here. */
function inOneLine(text: string): string {
  // A run of control characters becomes one space, so a carriage return with a line feed does not
  // leave two. Text without any comes back untouched, outer spaces included.
  return hasControlCharacters(text) ? text.replace(/\p{Cc}+/gu, ' ').trim() : text;
}

/** Easy to read as long as there is room for that. */
export function configurationText(configuration: ConfigurationFile): Uint8Array<ArrayBuffer> {
  const encoder = new TextEncoder();
  for (const indentation of [2, 0]) {
    // The limit is held against the encoded bytes, since a letter outside ASCII takes more than
    // one.
    const bytes = encoder.encode(`${JSON.stringify(configuration, null, indentation)}\n`);
    if (bytes.length <= MAX_BYTES) return bytes;
  }
  throw new Refusal('The configuration is too large to save as one file.');
}

/** Writes a new file and replaces none. */
export async function saveConfiguration(file: string, text: Uint8Array): Promise<void> {
  try {
    await writeNewTextExport(file, text);
  } catch (error) {
    // The file is whole and in its place.
    if (!(error instanceof CleanupNeeded && error.published)) throw error;
  }
}

export async function readConfiguration(file: string): Promise<ConfigurationFile> {
  // lstat does not follow a symbolic link, so a link is refused as not being a regular file. A
  // size of exactly MAX_BYTES still passes.
  const status = await lstat(file);
  if (!status.isFile() || status.size < 1 || status.size > MAX_BYTES) {
    throw new Refusal('Choose a regular configuration file under 32 MB.');
  }
  // Only a Refusal gets the new sentence; a system error goes on unchanged and keeps its code for
  // the callers that look at it.
  const bytes = await readUnchangedFile(file, MAX_BYTES).catch((error: unknown) => {
    throw error instanceof Refusal ? new Refusal('The selected configuration changed. Choose it again.') : error;
  });
  // With fatal, bytes that are not UTF-8 throw instead of turning into replacement characters
  // within titles. That error and a JSON error are no Refusal, so the host gets the general
  // sentence.
  return parseConfiguration(JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes)));
}
