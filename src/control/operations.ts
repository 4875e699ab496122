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

type Plain =
  | 'playback.status'
  | 'tempo.status'
  | 'cache.status'
  | 'providers.status'
  | 'update.status'
  | 'update.check'
  | 'update.download'
  | 'playback.pause'
  | 'playback.stop'
  | 'playback.skip'
  | 'playback.restart';

/** Of the performance that the client means. Left out: the current one. */
interface OfPerformance {
  readonly generation?: string;
}

export type ControlOperation =
  | { readonly [Name in Plain]: { readonly operation: Name } }[Plain]
  | { readonly operation: 'singers.list'; readonly page: number }
  | { readonly operation: 'reports.list'; readonly period: 'all' | '30' | '90'; readonly page: number }
  | { readonly operation: 'reports.tracks'; readonly reportId: string; readonly page: number }
  | { readonly operation: 'shortcuts.set'; readonly action: ShortcutActionId; readonly bindings: readonly string[] }
  | { readonly operation: 'shortcuts.reset'; readonly action: ShortcutActionId }
  | { readonly operation: 'playback.play'; readonly versionId?: string }
  | { readonly operation: 'playback.seek'; readonly position: number }
  | ({ readonly operation: 'tempo.set'; readonly value: number } & OfPerformance)
  | ({ readonly operation: 'tempo.reset' | 'tempo.check' } & OfPerformance)
  | ({ readonly operation: 'tempo.save'; readonly scope: 'track' | 'singer' } & OfPerformance);

/** Those that the host must allow. */
export type PlaybackOperation = ChangesOf<'playback'>;
export type TempoOperation = ChangesOf<'tempo'>;

type ChangesOf<Group extends string> = Exclude<
  Extract<ControlOperation, { readonly operation: `${Group}.${string}` }>,
  { readonly operation: `${Group}.status` }
>;

type Accepts = (value: unknown) => boolean;

const isPage: Accepts = (value) => Number.isInteger(value) && Number(value) >= 0 && Number(value) <= 1_000_000;
const isAction: Accepts = (value) => typeof value === 'string' && Object.hasOwn(DEFAULT_SHORTCUTS, value);
const isBindings: Accepts = (value) => Array.isArray(value) && value.length <= MAX_SHORTCUTS_PER_ACTION;
const isLeftOutOrId: Accepts = (value) => value === undefined || isControlId(value);
const isOneOf =
  (...choices: readonly unknown[]): Accepts =>
  (value) =>
    choices.includes(value);

const NOTHING = {};
const OF_PERFORMANCE = { generation: isLeftOutOrId };

/** What each operation is given besides its name. */
const ARGUMENTS: Readonly<Record<(typeof CONTROL_OPERATIONS)[number], Readonly<Record<string, Accepts>>>> = {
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
  const fields = ARGUMENTS[operation];
  const unfit = Object.keys(fields).filter((name) => !fields[name]?.(body[name]));
  if (!hasOnlyKeys(body, ['operation', ...Object.keys(fields)])) throw new ControlError('invalid-request', INVALID);
  if (operation === 'tempo.set' && unfit.length === 1 && unfit[0] === 'value') {
    throw new ControlError('invalid-request', 'Choose tempo from 75 to 125 percent in increments of 5.');
  }
  if (unfit.length > 0) throw new ControlError('invalid-request', INVALID);
  const parsed = { ...body, ...(operation === 'shortcuts.set' && { bindings: canonicalBindings(body.bindings) }) };
  // Every field has just been looked at.
  return parsed as unknown as ControlOperation;
}

function isOperation(value: unknown): value is (typeof CONTROL_OPERATIONS)[number] {
  return typeof value === 'string' && Object.hasOwn(ARGUMENTS, value);
}

function canonicalBindings(bindings: unknown): readonly string[] {
  try {
    return (bindings as readonly unknown[]).map(canonicalShortcut);
  } catch (cause) {
    throw new ControlError('invalid-request', 'Use a shortcut such as Control+KeyK, F8 or Space.', { cause });
  }
}
