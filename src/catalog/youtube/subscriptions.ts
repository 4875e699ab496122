/*
 * Turns the text of an export into a list of distinct channel ids. Its first character decides
 * between JSON and CSV; either reader brings out one raw value per row, without judging it. A
 * common loop then normalizes the values, drops what is no channel id or a repeated one, and
 * counts the rest. Limits on rows and fields are applied before that loop, so an oversized export
 * is refused before any channel is looked at.
 */
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { MAX_YOUTUBE_CHANNELS, normalizeYouTubeChannel } from '../../shared/youtube-channels.ts';

/** The channels of an account, as Google Takeout exports them. */
export interface YouTubeSubscriptions {
  /** Their ids, each once. */
  readonly channels: readonly string[];
  /** So many rows name none, or one again. */
  readonly ignored: number;
}

export const LARGEST_EXPORT_BYTES = 2 * 1024 * 1024;
const MOST_JSON_ROWS = 5000;
const MOST_CSV_RECORDS = 5001;
const MOST_FIELDS = 21;
const LONGEST_FIELD = 4096;

/** Reads an export in CSV or JSON. Refuses it whole with its sentence. */
export function parseYouTubeSubscriptions(content: string): YouTubeSubscriptions {
  const text = content.replace(/^\uFEFF/, '').trim();
  // The text must be trimmed by now: a space in front would hide the bracket, and a line break at
  // the end would give the CSV one more record.
  const rows = /^[[{]/.test(text) ? jsonRows(text) : csvRows(text);
  const channels = new Set<string>();
  for (const row of rows) {
    const channel = normalizeYouTubeChannel(row);
    // A handle is no id and is skipped like a repeated channel. This stands before the limit, so
    // repeats after the thousandth channel don't refuse the export.
    if (!channel?.startsWith('UC') || channels.has(channel)) continue;
    if (channels.size >= MAX_YOUTUBE_CHANNELS) throw new Refusal('Import at most 1000 subscriptions at once.');
    channels.add(channel);
  }
  if (channels.size === 0) throw new Refusal('No valid UC channel IDs were found in the subscriptions export.');
  // Four rows with two different channels give 2 ignored.
  return { channels: [...channels], ignored: rows.length - channels.size };
}

function jsonRows(text: string): readonly unknown[] {
  const value = parsedJson(text);
  // `items` goes first, and `subscriptions` is used if that is missing or null. An object with
  // neither gives undefined and is refused below.
  const rows = isRecord(value) ? (value.items ?? value.subscriptions) : value;
  if (Array.isArray(rows) && rows.length <= MOST_JSON_ROWS) return rows.map(channelInRow);
  throw new Refusal('Use a subscriptions JSON array or items/subscriptions collection.');
}

function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (cause) {
    throw new Refusal('The subscriptions JSON is invalid.', { cause });
  }
}

function channelInRow(row: unknown): unknown {
  if (!isRecord(row)) return row;
  const { snippet } = row;
  const resource = isRecord(snippet) && isRecord(snippet.resourceId) ? snippet.resourceId : {};
  // The nested id of a resource wins over one directly in the row. A row without any gives
  // undefined, but still counts as a row.
  return resource.channelId ?? row.channelId ?? row.channel_id;
}

function csvRows(text: string): readonly unknown[] {
  const [header = [], ...records] = csvRecords(text);
  // "Channel Id", "Channel_ID" and "channel-id" all become "channelid", and the column may stand
  // anywhere.
  const column = header.findIndex((name) => name.toLowerCase().replace(/[\s_-]/g, '') === 'channelid');
  if (column < 0) throw new Refusal('Subscriptions CSV must include a Channel Id column from Google Takeout.');
  // Blank lines go before the rows are counted. A row too short for the column stays, as
  // undefined, and ends up among the ignored.
  return records.filter((fields) => fields.some((field) => field.trim() !== '')).map((fields) => fields[column]);
}

/** A field in quotes, with its line breaks and doubled quotes, or one without; and what follows it. */
const FIELD = /(?:"([^"]*(?:""[^"]*)*)"|([^",\r\n][^,\r\n]*|))(,|\r\n|\r|\n|$)/y;

function csvRecords(text: string): readonly (readonly string[])[] {
  const records: string[][] = [];
  let fields: string[] = [];
  let end = 0;
  for (;;) {
    // The pattern is sticky and shared by all calls, so its place is set before each match: a
    // field must begin exactly where the last one ended.
    FIELD.lastIndex = end;
    const [, quoted, plain = '', border] = FIELD.exec(text) ?? [];
    // An unquoted field, even an empty one, fits at any place, so only a field that begins with a
    // quote can fail.
    if (border === undefined) throw new Refusal(quotingTrouble(text.slice(end)));
    end = FIELD.lastIndex;
    // Quoted text keeps its commas and line breaks, and "" in it becomes one quote.
    fields.push(quoted?.replaceAll('""', '"') ?? plain);
    if ((fields.at(-1)?.length ?? 0) > LONGEST_FIELD || fields.length > MOST_FIELDS) throw new Refusal(TOO_LARGE);
    if (border === ',') continue;
    records.push(fields);
    // An empty border is the end of the text. A comma at the very end still leads to one more,
    // empty field before it.
    if (border === '') return records;
    if (records.length > MOST_CSV_RECORDS) throw new Refusal(TOO_LARGE);
    fields = [];
  }
}

const TOO_LARGE = 'Subscriptions CSV is too large.';

/**
 * Told apart by whether the quote is ever closed: `"a" x` is invalid, `"a` is incomplete.
 */
const quotingTrouble = (rest: string): string =>
  /^"[^"]*(?:""[^"]*)*"/.test(rest)
    ? 'Subscriptions CSV quoting is invalid.'
    : 'Subscriptions CSV quoting is incomplete.';
