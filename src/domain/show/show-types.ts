/*
 * Checks at run time that a value of unknown origin has the shape of a show. Small checks for
 * single values are combined by `record`, `listOf`, `optional` and `nullOr` into one check per
 * record type, and `isShow` joins these into the check for the whole. The combined checks are
 * constants built once when the module loads, so each must stand below those it uses; the four
 * combining functions are hoisted and can stay at the end. The answer is a plain true or false,
 * without a word on which field failed.
 */
import { isRecord } from '../../shared/record.ts';
import type { CapturedMetadataField, HostSongAnnotations, LibraryVersion } from '../songs/library-version.ts';
import { isBoolean, isText } from './field-checks.ts';
import type {
  PointsAccount,
  PointsLedger,
  PointsPerformance,
  PointsReceipt,
  QueueFact,
  QueueRequest,
  RequestAward,
  ShowPlayback,
  ShowPolicy,
  ShowState,
  Singer,
} from './state.ts';

type Check = (value: unknown) => boolean;

/**
 * True when every record and field of a stored show has the type that the application counts on. Whether the show also
 * keeps its rules is another question: one that breaks them can still be opened and put right.
 */
export function hasShowTypes(value: unknown): value is ShowState {
  return isShow(value);
}

/**
 * NaN and the infinities pass as well, since only the type is looked at.
 */
const isNumber: Check = (value) => typeof value === 'number';

const isPolicy = record<ShowPolicy>({
  ageRestricted: isBoolean,
  includeVersionIds: nullOr(listOf(isText)),
  excludeVersionIds: listOf(isText),
});

const isSinger = record<Singer>({
  id: isText,
  name: isText,
  archived: optional(isBoolean),
  unavailableUntilMs: optional(isNumber),
});

const isVersion = record<LibraryVersion>({
  id: isText,
  title: isText,
  artist: isText,
  rating: isText,
  isDuet: optional(isBoolean),
  source: optional((source) => isRecord(source) && Object.values(source).every(isText)),
  djCode: optional(isText),
  trackNumber: optional(isText),
  metadataAmbiguous: optional(isBoolean),
  metadataTemplate: optional(isText),
  metadataFields: optional(listOf(record<CapturedMetadataField>({ name: isText, value: isText }))),
  releaseDate: optional(isText),
  localAddedDate: optional(isText),
  hostAnnotations: optional(record<HostSongAnnotations>({ tags: listOf(isText), notes: isText })),
  removedFromLibrary: optional(isBoolean),
  discoveryOrigin: optional(isText),
});

const isRequest = record<QueueRequest>({
  id: isText,
  singerId: nullOr(isText),
  coSingerId: optional(nullOr(isText)),
  versionId: isText,
  status: isText,
  round: nullOr(isNumber),
  order: nullOr(isNumber),
  catalogRequestVideoId: optional(isText),
});

/**
 * Shared by the queue awards and the duet awards of the ledger, which have the same two fields.
 */
const isAward = record<RequestAward>({ requestId: isText, singerId: isText });

const isLedger = record<PointsLedger>({
  version: isNumber,
  showId: isText,
  accounts: listOf(record<PointsAccount>({ singerId: isText, points: isNumber, credits: isNumber })),
  performances: listOf(
    record<PointsPerformance>({
      generationId: isText,
      performers: listOf(isText),
      eligibleListeners: listOf(isText),
      applauseCount: isNumber,
      applauders: listOf(isText),
      singerApplause: listOf(
        record<PointsPerformance['singerApplause'][number]>({ singerId: isText, count: isNumber }),
      ),
      finished: isBoolean,
      allListenerBonusAwarded: optional(isBoolean),
    }),
  ),
  receipts: listOf(record<PointsReceipt>({ id: isText, event: isText })),
  queueAwards: optional(listOf(isAward)),
  duetAwards: optional(listOf(isAward)),
  queueFacts: optional(
    listOf(record<QueueFact>({ requestId: isText, everQueuedOrSung: isBoolean, sungBy: listOf(isText) })),
  ),
});

const isShow = record<ShowState>({
  showId: isText,
  hostEpoch: isText,
  revision: isNumber,
  singers: listOf(isSinger),
  versions: listOf(isVersion),
  requests: listOf(isRequest),
  policy: isPolicy,
  currentRound: isNumber,
  finalTurnBegun: isBoolean,
  nextOrder: isNumber,
  stagedRequestId: nullOr(isText),
  playback: nullOr(record<ShowPlayback>({ requestId: isText, generationId: isText, status: isText })),
  usedGenerationIds: listOf(isText),
  promotedRequestId: optional(nullOr(isText)),
  manualQueueOrder: optional(listOf(isText)),
  // `compactShow` and `byId`, which read them, are ready for anything.
  receipts: Array.isArray,
  points: optional(isLedger),
  nextStartAtMs: optional(isNumber),
});

/** Each field of the type needs its check. */
function record<Type>(fields: { readonly [Name in keyof Required<Type>]: Check }): Check {
  const checks = Object.entries<Check>(fields);
  return (value) => isRecord(value) && checks.every(([name, check]) => check(value[name]));
}

function listOf(check: Check): Check {
  // An empty list passes whatever the check.
  return (value) => Array.isArray(value) && value.every(check);
}

function optional(check: Check): Check {
  // This doesn't admit null. A field that may be absent, null or text needs both wrappers, as
  // `optional(nullOr(isText))` does for `coSingerId`.
  return (value) => value === undefined || check(value);
}

function nullOr(check: Check): Check {
  return (value) => value === null || check(value);
}
