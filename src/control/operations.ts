/*
 * Names the operations that a client may ask for, and turns an unknown request body into one of
 * them. The name lists yield the OperationName type, Given adds the arguments by type, and
 * ARGUMENTS holds the matching checks at run time. parseControlOperation finds the checks by the
 * operation's name, runs them over the body and refuses with an invalid-request error. Only
 * shortcuts are rewritten on the way; other arguments pass through unchanged.
 */
import { canonicalShortcut } from '../domain/settings/key-binding.ts';
import { DEFAULT_SHORTCUTS, MAX_SHORTCUTS_PER_ACTION, type ShortcutActionId } from '../domain/settings/shortcuts.ts';
import { hasOnlyKeys, isRecord } from '../shared/record.ts';
import { isAdjustment } from '../shared/track-adjustments.ts';
import { ControlError, isControlId } from './protocol.ts';

export const CONTROL_READ_OPERATIONS = [
  'playback.status',
  'tempo.status',
  'singers.list',
  'cache.status',
  'providers.status',
  'reports.list',
  'reports.tracks',
  'update.status',
] as const;

export const CONTROL_DESKTOP_OPERATIONS = [
  'shortcuts.set',
  'shortcuts.reset',
  'update.check',
  'update.download',
] as const;

/** Only when the host allows scripts to control playback. */
export const CONTROL_PLAYBACK_OPERATIONS = [
  'playback.play',
  'playback.pause',
  'playback.stop',
  'playback.skip',
  'playback.restart',
  'playback.seek',
  'tempo.set',
  'tempo.reset',
  'tempo.save',
  'tempo.check',
] as const;

export const CONTROL_OPERATIONS = [
  ...CONTROL_READ_OPERATIONS,
  ...CONTROL_DESKTOP_OPERATIONS,
  ...CONTROL_PLAYBACK_OPERATIONS,
] as const;

type OperationName = (typeof CONTROL_OPERATIONS)[number];

/** Of the performance that the client means. Left out: the current one. */
interface OfPerformance {
  readonly generation?: string;
}

/** What operations are given besides their name. The others are given nothing. */
interface Given {
  readonly 'singers.list': { readonly page: number };
  readonly 'reports.list': { readonly period: 'all' | '30' | '90'; readonly page: number };
  readonly 'reports.tracks': { readonly reportId: string; readonly page: number };
  readonly 'shortcuts.set': { readonly action: ShortcutActionId; readonly bindings: readonly string[] };
  readonly 'shortcuts.reset': { readonly action: ShortcutActionId };
  readonly 'playback.play': { readonly versionId?: string };
  readonly 'playback.seek': { readonly position: number };
  readonly 'tempo.set': { readonly value: number } & OfPerformance;
  readonly 'tempo.reset': OfPerformance;
  readonly 'tempo.save': { readonly scope: 'track' | 'singer' } & OfPerformance;
  readonly 'tempo.check': OfPerformance;
}

/**
 * For a name without an entry in Given this is unknown, which adds nothing to an intersection and
 * has no keys, so its entry in ARGUMENTS has no fields to check.
 */
type GivenTo<Name> = Name extends keyof Given ? Given[Name] : unknown;

/**
 * Indexing the mapped type by all names makes a union with one member per operation, so a
 * comparison of `operation` also narrows the arguments.
 */
export type ControlOperation = {
  readonly [Name in OperationName]: { readonly operation: Name } & GivenTo<Name>;
}[OperationName];

/** Those that the host must allow. */
export type PlaybackOperation = ChangesOf<'playback'>;
export type TempoOperation = ChangesOf<'tempo'>;

/**
 * Matches by the text before the dot and leaves out the status, which only reads: 'tempo' gives
 * tempo.set, tempo.reset, tempo.save and tempo.check.
 */
type ChangesOf<Group extends string> = Exclude<
  Extract<ControlOperation, { readonly operation: `${Group}.${string}` }>,
  { readonly operation: `${Group}.status` }
>;

type Accepts = (value: unknown) => boolean;

const isPage: Accepts = (value) => Number.isInteger(value) && Number(value) >= 0 && Number(value) <= 1_000_000;
/**
 * Looks at own keys only, so 'toString', which every object inherits, is no action.
 */
const isAction: Accepts = (value) => typeof value === 'string' && Object.hasOwn(DEFAULT_SHORTCUTS, value);
/**
 * Looks only at the list and its length, and an empty list passes. The entries themselves are
 * judged later, in canonicalBindings.
 */
const isBindings: Accepts = (value) => Array.isArray(value) && value.length <= MAX_SHORTCUTS_PER_ACTION;
const isLeftOutOrId: Accepts = (value) => value === undefined || isControlId(value);
const isOneOf =
  (...choices: readonly unknown[]): Accepts =>
  (value) =>
    choices.includes(value);

const NOTHING = {};
const OF_PERFORMANCE = { generation: isLeftOutOrId };

/**
 * The type asks for an entry for every operation and, through `-?`, a check for every field,
 * optional ones too. A new operation or argument therefore doesn't compile until its check stands
 * here.
 */
const ARGUMENTS: { readonly [Name in OperationName]: { readonly [Field in keyof GivenTo<Name>]-?: Accepts } } = {
  'playback.status': NOTHING,
  'tempo.status': NOTHING,
  'singers.list': { page: isPage },
  'cache.status': NOTHING,
  'providers.status': NOTHING,
  'reports.list': { period: isOneOf('all', '30', '90'), page: isPage },
  'reports.tracks': { reportId: (value) => typeof value === 'string' && /^[a-f\d-]{36}$/.test(value), page: isPage },
  'update.status': NOTHING,
  'shortcuts.set': { action: isAction, bindings: isBindings },
  'shortcuts.reset': { action: isAction },
  'update.check': NOTHING,
  'update.download': NOTHING,
  'playback.play': { versionId: isLeftOutOrId },
  'playback.pause': NOTHING,
  'playback.stop': NOTHING,
  'playback.skip': NOTHING,
  'playback.restart': NOTHING,
  'playback.seek': { position: (value) => Number.isFinite(value) && Number(value) >= 0 },
  'tempo.set': { ...OF_PERFORMANCE, value: (value) => isAdjustment('tempo', value) },
  'tempo.reset': OF_PERFORMANCE,
  'tempo.save': { ...OF_PERFORMANCE, scope: isOneOf('track', 'singer') },
  'tempo.check': OF_PERFORMANCE,
};

const INVALID = 'Invalid operation arguments. Check the command help and try again.';

export function parseControlOperation(body: unknown): ControlOperation {
  const operation = isRecord(body) ? body.operation : null;
  if (!isRecord(body) || !isOperation(operation)) throw new ControlError('invalid-request', INVALID);
  const fields: Readonly<Record<string, Accepts>> = ARGUMENTS[operation];
  // A field that was left out arrives at its check as undefined, so the check itself decides
  // whether it is optional: isLeftOutOrId lets it pass, isPage doesn't.
  const unfit = Object.keys(fields).filter((name) => !fields[name]?.(body[name]));
  if (!hasOnlyKeys(body, ['operation', ...Object.keys(fields)])) throw new ControlError('invalid-request', INVALID);
  // A more helpful message when the value is the only thing wrong. With 82 it is chosen; with 82
  // and a bad generation, the general one below.
  if (operation === 'tempo.set' && unfit.length === 1 && unfit[0] === 'value') {
    throw new ControlError('invalid-request', 'Choose tempo from 75 to 125 percent in increments of 5.');
  }
  if (unfit.length > 0) throw new ControlError('invalid-request', INVALID);
  // For every other operation the spread of false adds nothing. For shortcuts the canonical
  // bindings replace those of the body, as 'Control+Shift+KeyK' does for 'Shift+Control+KeyK'.
  const parsed = { ...body, ...(operation === 'shortcuts.set' && { bindings: canonicalBindings(body.bindings) }) };
  // Every field has just been looked at.
  return parsed as unknown as ControlOperation;
}

/**
 * Has to come before ARGUMENTS is indexed: 'constructor' would otherwise find an inherited
 * function instead of a table of checks.
 */
function isOperation(value: unknown): value is OperationName {
  return typeof value === 'string' && Object.hasOwn(ARGUMENTS, value);
}

/**
 * Called only after isBindings has accepted the value, so the cast to a list holds. Whatever
 * canonicalShortcut throws becomes an invalid-request error with the original as its cause.
 */
function canonicalBindings(bindings: unknown): readonly string[] {
  try {
    return (bindings as readonly unknown[]).map(canonicalShortcut);
  } catch (cause) {
    throw new ControlError('invalid-request', 'Use a shortcut such as Control+KeyK, F8 or Space.', { cause });
  }
}
