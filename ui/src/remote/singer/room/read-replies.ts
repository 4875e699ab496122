/*
 * Checks replies of the room field by field before the rest of the client sees them. Tables of
 * field readers describe the flat records, small functions add the rules that span several fields,
 * and READERS picks the right one for an operation. Throughout, undefined means "refused": it
 * climbs from a single field up to readReply, which alone turns it into an error. Nothing is
 * repaired or cut to size, so one bad song refuses its whole page.
 */
import { SOURCE_IDS } from '../../../../../src/domain/settings/vocabularies.ts';
import { isRequestStatus } from '../../../../../src/domain/show/request-status.ts';
import { isSecret, isWireId } from '../../../../../src/remote/credentials.ts';
import type { GuestOperation } from '../../../../../src/remote/guest-operations.ts';
import type {
  GuestAdmission,
  GuestCatalogItem,
  GuestCatalogPage,
  GuestOutcome,
  GuestRequestRow,
  GuestSessionGrant,
  GuestSnapshot,
} from '../../../../../src/remote/guest-records.ts';
import { isGuestRecordingId, isGuestSource, projectGuestStage } from '../../../../../src/remote/guest-stage.ts';
import { isGuestName, isGuestText, MAX_GUEST_NAME, MAX_GUEST_TEXT } from '../../../../../src/remote/guest-text.ts';
import { type FieldsOf, fieldThat, type ReadField, readFields } from '../../../../../src/shared/read-fields.ts';
import { hasOnlyKeys, isRecord } from '../../../../../src/shared/record.ts';
import type { GuestReplies } from './guest-transport.ts';

/** Of the page in a snapshot. */
const FIRST_PAGE = { offset: 0, limit: 50 };
const MOST_REQUESTS = 50;
const MOST_APPLAUSE_CREDITS = 5;

/**
 * Fractions, NaN, numeric strings and numbers beyond the safe integers all fail here, so counts
 * can be compared and added without loss.
 */
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;
const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean';

const id = fieldThat(isWireId);
const secret = fieldThat(isSecret);
const count = fieldThat(isCount);
const boolean = fieldThat(isBoolean);
const title = fieldThat((value): value is string => isGuestName(value, MAX_GUEST_TEXT));
const artist = fieldThat((value): value is string => isGuestText(value, MAX_GUEST_TEXT));

/** A host of an earlier release doesn't send it. */
function withDefault<Value>(read: ReadField<Value>, missing: () => Value): ReadField<Value> {
  // Only a missing field gets the default. A null or a value of the wrong type still goes to the
  // reader and is refused.
  return (value) => (value === undefined ? missing() : read(value));
}

/** Nothing beyond the known fields may be there. */
function readExactly<Fields extends object>(value: unknown, fields: FieldsOf<Fields>): Fields | undefined {
  // The table is also the list of permitted keys. A field that a host begins to send must be
  // entered there first, or phones refuse the entire reply.
  if (!isRecord(value) || !hasOnlyKeys(value, Object.keys(fields))) return undefined;
  return readFields(value, fields) ?? undefined;
}

/**
 * Reads a list whole or not at all. The limit is checked before any row is read, so an overlong
 * list costs no work.
 */
function readRows<Row extends { readonly id: string }>(
  value: unknown,
  most: number,
  readRow: ReadField<Row>,
): readonly Row[] | undefined {
  if (!Array.isArray(value) || value.length > most) return undefined;
  const rows = value.map(readRow).filter((row) => row !== undefined);
  // Both halves are needed: a refused row makes the filtered list shorter than the original, and a
  // repeated id makes the set smaller than the list. Two rows with the id "version-1" give a set
  // of 1 against 2 rows.
  const isWhole = rows.length === value.length && new Set(rows.map((row) => row.id)).size === rows.length;
  return isWhole ? rows : undefined;
}

const ADMISSION: FieldsOf<GuestAdmission> = { showId: id, hostEpoch: id, revision: count };
const GRANT: FieldsOf<GuestSessionGrant> = { session: secret, singerId: id };

const ITEM: FieldsOf<GuestCatalogItem> = {
  id,
  title,
  artist,
  source: { optional: fieldThat(isGuestSource) },
  recordingId: { optional: fieldThat((value) => typeof value === 'string') },
};

function readItem(value: unknown): GuestCatalogItem | undefined {
  const item = readExactly(value, ITEM);
  // An item that readExactly refused also has no recordingId here, and so passes through as
  // undefined. A recording id that is there must fit the source of the same item.
  return item?.recordingId === undefined || isGuestRecordingId(item.recordingId, item.source) ? item : undefined;
}

interface AskedPage {
  readonly offset: number;
  readonly limit: number;
}

/**
 * Checks a page against the question, not only against itself, so that the answer to another
 * offset doesn't slip in.
 */
function readPage(value: unknown, { offset, limit }: AskedPage): GuestCatalogPage | undefined {
  const page = readExactly<GuestCatalogPage>(value, {
    revision: count,
    items: (items) => readRows(items, limit, readItem),
    // Null marks the last page. Otherwise pages follow each other without a gap: offset 50 and
    // limit 50 allow 100 only.
    nextOffset: (next) => (next === null || next === offset + limit ? next : undefined),
  });
  // A page that names a next one must be full. Callers compute a page's place from its offset,
  // which a short page in the middle would upset.
  return page?.nextOffset === null || page?.items.length === limit ? page : undefined;
}

/**
 * The id of a request is held to the rules for a title, not to those of a wire id as the other ids
 * are.
 */
const REQUEST: FieldsOf<GuestRequestRow> = {
  id: title,
  versionId: id,
  status: fieldThat(isRequestStatus),
  title: { optional: title },
  artist: { optional: artist },
};

function readRequest(value: unknown): GuestRequestRow | undefined {
  const row = readExactly(value, REQUEST);
  // Title and artist come together or not at all. For a refused row both sides are true, and
  // undefined is returned.
  return (row?.title === undefined) === (row?.artist === undefined) ? row : undefined;
}

/**
 * Fields marked optional may be absent, those with a default are filled in, and all others must be
 * there. A stage that can't be projected becomes undefined, which refuses the snapshot instead of
 * showing it without a stage.
 */
const SNAPSHOT: FieldsOf<GuestSnapshot> = {
  showId: id,
  hostEpoch: id,
  revision: count,
  singerId: id,
  singerName: fieldThat((value): value is string => isGuestText(value, MAX_GUEST_NAME)),
  stage: { optional: (value) => projectGuestStage(value) ?? undefined },
  unavailableUntilMs: withDefault(count, () => 0),
  serverNowMs: withDefault(count, Date.now),
  catalog: (items) => readRows(items, FIRST_PAGE.limit, readItem),
  // The page in a snapshot begins at 0, so the only offset that can follow is 50.
  catalogNextOffset: (next) => (next === null || next === FIRST_PAGE.limit ? next : undefined),
  sources: {
    optional: fieldThat(
      (value): value is NonNullable<GuestSnapshot['sources']> =>
        Array.isArray(value) &&
        value.length <= SOURCE_IDS.length &&
        value.every(isGuestSource) &&
        new Set(value).size === value.length,
    ),
  },
  requests: (rows) => readRows(rows, MOST_REQUESTS, readRequest),
  requestsTruncated: withDefault(boolean, () => false),
  photoEnabled: { optional: boolean },
  applauseEnabled: { optional: boolean },
  applauseCredits: {
    optional: fieldThat((value): value is number => isCount(value) && value <= MOST_APPLAUSE_CREDITS),
  },
  points: { optional: count },
};

function readSnapshot(value: unknown): GuestSnapshot | undefined {
  const snapshot = readExactly(value, SNAPSHOT);
  // The same rule as for a catalog page: more songs may follow only after a full 50.
  const isWhole = snapshot?.catalogNextOffset === null || snapshot?.catalog.length === FIRST_PAGE.limit;
  return isWhole ? snapshot : undefined;
}

function readOutcome(value: unknown): GuestOutcome | undefined {
  // Only a literal true leads to the form of a success. Everything else, null and plain text
  // included, is tried as a refusal and fails there unless ok is false.
  if (isRecord(value) && value.ok === true) {
    return readExactly<Extract<GuestOutcome, { ok: true }>>(value, {
      ok: fieldThat((ok): ok is true => ok === true),
      revision: count,
    });
  }
  // The code is made for comparing: a capital first, then up to 63 capitals, digits or
  // underscores. "NOT_AVAILABLE" passes, "no code" doesn't. The message is shown to the guest and
  // must hold up as a title, so a blank one is refused.
  return readExactly<Extract<GuestOutcome, { ok: false }>>(value, {
    ok: fieldThat((ok): ok is false => ok === false),
    code: fieldThat((code): code is string => typeof code === 'string' && /^[A-Z][A-Z0-9_]{0,63}$/.test(code)),
    message: title,
    revision: count,
  });
}

type Asked = Readonly<Record<string, unknown>>;

/**
 * The mapped type demands a reader for each operation, so a new operation doesn't compile until
 * its reply is described here.
 */
const READERS: { readonly [O in GuestOperation]: (reply: unknown, asked: Asked) => GuestReplies[O] | undefined } = {
  admission: (reply) => readExactly(reply, ADMISSION),
  join: (reply) => readExactly(reply, GRANT),
  resume: (reply) => readExactly(reply, GRANT),
  snapshot: readSnapshot,
  catalog: (reply, { offset, limit }) => readPage(reply, { offset: Number(offset), limit: Number(limit) }),
  outcome: (reply) => (reply === null ? null : readOutcome(reply)),
  request: readOutcome,
  withdraw: readOutcome,
  availability: readOutcome,
  applause: readOutcome,
  photo: readOutcome,
  'missing-request': readOutcome,
};

/** What came over the internet, held to its exact form. `asked` is what the phone sent. */
export function readReply<Operation extends GuestOperation>(
  operation: Operation,
  reply: unknown,
  asked: Asked,
): GuestReplies[Operation] {
  const read = READERS[operation](reply, asked);
  // The comparison is with undefined alone, because null is a valid outcome and must get through.
  if (read === undefined) throw new Error(`That is no answer to "${operation}".`);
  return read;
}
