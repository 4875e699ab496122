/*
 * Reads an unknown value into the stage that guests get, by tables with one reader for each field.
 * `projectGuestStage` runs the tables through `readFields`; nested songs, rows and timings are
 * read the same way. A reader answers undefined to refuse a value, and `readFields` answers null
 * when an object fails, so the readers here turn the one into the other. Rules that span several
 * fields or rows stand in the reader of the member that holds them.
 */
import { SOURCE_IDS, type SourceId } from '../domain/settings/vocabularies.ts';
import type { StreamingSource } from '../domain/songs/library-version.ts';
import { isRecordingKey } from '../domain/songs/recording-key.ts';
import { type FieldsOf, fieldThat, readFields } from '../shared/read-fields.ts';
import { isRecord } from '../shared/record.ts';
import { isWireId } from './credentials.ts';
import type { GuestNowPlaying, GuestQueueRow, GuestStage } from './guest-records.ts';
import { isGuestName, isGuestText, MAX_GUEST_NAME, MAX_GUEST_TEXT } from './guest-text.ts';

export const MAX_GUEST_ROTATION = 30;
export const MAX_GUEST_FULFILLMENTS = 20;
/**
 * A whole day, as the limit for both the position and the length of a song.
 */
export const MAX_SONG_SECONDS = 86_400;
/** Two names and " & " between them. */
const MAX_SINGERS_TEXT = 2 * MAX_GUEST_NAME + 3;
export const MAX_SUGGESTION_ID = 100;
export const MAX_SUGGESTION_TITLE = 200;

/** What the recordings of a source stream from; null: guests learn of none. */
const PROVIDERS: Readonly<Record<SourceId, StreamingSource['provider'] | null>> = {
  local: null,
  karaokenerds: 'youtube',
  youtube: 'youtube',
  karafun: 'karafun',
  partytyme: 'partytyme',
  sunfly: null,
  stingray: null,
};

/**
 * Compares with the listed ids rather than looking the value up in an object, so inherited names
 * such as 'toString' don't pass.
 */
export function isGuestSource(value: unknown): value is SourceId {
  return SOURCE_IDS.some((id) => id === value);
}

/** Names a recording that streams from this source. Guests learn nothing of the files on the host's computer. */
export function isGuestRecordingId(value: unknown, source: unknown): value is string {
  // The source is checked before it is used as a key. The prefix is that of the provider, not of
  // the source: 'youtube:aaaaaaaaaaa' fits karaokenerds as well as youtube, but not karafun.
  const provider = isGuestSource(source) ? PROVIDERS[source] : null;
  return provider !== null && isRecordingKey(value) && value.startsWith(`${provider}:`);
}

type Applause = NonNullable<GuestStage['applause']>;
type Timing = NonNullable<GuestNowPlaying['timing']>;
type Suggestion = NonNullable<GuestStage['fulfilledSuggestions']>[number];

/**
 * NaN fails both comparisons, so it is refused without a check of its own.
 */
const seconds = fieldThat(
  (value): value is number => typeof value === 'number' && value >= 0 && value <= MAX_SONG_SECONDS,
);
/**
 * Refuses blank texts, where `text` lets them pass: a song needs a title but may lack an artist.
 */
const name = (most: number) => fieldThat((value): value is string => isGuestName(value, most));
const text = (most: number) => fieldThat((value): value is string => isGuestText(value, most));

const TIMING: FieldsOf<Timing> = { position: seconds, duration: seconds };

const NOW_PLAYING: FieldsOf<GuestNowPlaying> = {
  title: name(MAX_GUEST_TEXT),
  artist: text(MAX_GUEST_TEXT),
  singer: text(MAX_SINGERS_TEXT),
  versionId: fieldThat(isWireId),
  status: fieldThat((value) => value === 'playing' || value === 'paused'),
  source: { optional: fieldThat(isGuestSource) },
  recordingId: { optional: fieldThat((value) => typeof value === 'string') },
  timing: {
    // A timing that is present but wrong refuses the whole song. Position 200 of 200 passes, 201
    // of 200 doesn't, and neither does a length of 0.
    optional(value) {
      const timing = readFields(value, TIMING);
      return timing && timing.duration > 0 && timing.position <= timing.duration ? timing : undefined;
    },
  },
};

/**
 * The position is only checked to be a number here, since a row doesn't know its place; `queue` in
 * `STAGE` compares it with the index.
 */
const QUEUE_ROW: FieldsOf<GuestQueueRow> = {
  title: name(MAX_GUEST_TEXT),
  artist: text(MAX_GUEST_TEXT),
  singer: text(MAX_SINGERS_TEXT),
  position: fieldThat((value) => typeof value === 'number'),
  status: fieldThat((value) => value === 'queued' || value === 'preparing'),
  ownRequestId: { optional: name(MAX_GUEST_TEXT) },
};

const APPLAUSE: FieldsOf<Applause> = {
  id: fieldThat((value): value is string => typeof value === 'string' && /^[a-f\d-]{36}$/.test(value)),
  atMs: fieldThat((value): value is number => Number.isSafeInteger(value) && Number(value) > 0),
};

const SUGGESTION: FieldsOf<Suggestion> = { id: name(MAX_SUGGESTION_ID), title: name(MAX_SUGGESTION_TITLE) };

/**
 * Leaves out the applause, because a wrong member in this table costs the whole stage.
 */
const STAGE: FieldsOf<Omit<GuestStage, 'applause'>> = {
  nowPlaying(value) {
    // Null is a valid answer here, meaning that no song plays. A song that can't be read must
    // therefore become undefined, or it would pass for silence.
    if (value === null) return null;
    const song = readFields(value, NOW_PLAYING);
    if (song === null) return undefined;
    // Needs the song as a whole, since the id is judged by the source beside it. A source without
    // a recording id is fine; an id without a source isn't.
    return song.recordingId === undefined || isGuestRecordingId(song.recordingId, song.source) ? song : undefined;
  },
  queue(value) {
    const rows = readRows(value, MAX_GUEST_ROTATION, QUEUE_ROW);
    // Positions 1, 2, 3 pass; 2 alone or 1, 3 don't. An empty queue passes.
    return rows?.every(({ position }, index) => position === index + 1) ? rows : undefined;
  },
  queueTruncated: fieldThat((value) => typeof value === 'boolean'),
  fulfilledSuggestions: {
    optional(value) {
      const rows = readRows(value, MAX_GUEST_FULFILLMENTS, SUGGESTION);
      // Two rows with the same id give a set of 1 against a length of 2, and are refused. For rows
      // that couldn't be read, 0 is compared with undefined, which also refuses.
      return new Set(rows?.map(({ id }) => id)).size === rows?.length ? rows : undefined;
    },
  },
};

/**
 * The stage with exactly the members that guests get, or null when one breaks its rule. The host sends and the phone shows
 * nothing that didn't come through here. An applause that is wrong is left out: the rest is still worth showing.
 */
export function projectGuestStage(value: unknown): GuestStage | null {
  const stage = readFields(value, STAGE);
  const applause = isRecord(value) ? readFields(value.applause, APPLAUSE) : null;
  // Spreading null adds nothing, so without a valid applause the key is absent rather than
  // undefined.
  return stage && { ...stage, ...(applause && { applause }) };
}

/**
 * All or nothing: one bad row drops out of the filtered list, the lengths differ, and the whole
 * list is refused. The length is checked first, so a list that is too long isn't read at all.
 */
function readRows<Row extends object>(value: unknown, most: number, fields: FieldsOf<Row>): readonly Row[] | undefined {
  if (!Array.isArray(value) || value.length > most) return undefined;
  const rows = value.map((row) => readFields(row, fields)).filter((row) => row !== null);
  return rows.length === value.length ? rows : undefined;
}
