/*
 * Turns an untyped value into a host command, or null. The type picks a table of field readers
 * from COMMANDS, and the command is built from what these readers return, so a field without a
 * reader is dropped and one that its reader refuses spoils the whole command. A reader refuses by
 * returning undefined, which is why null, false, 0 and an empty string can be valid results.
 */
import type { HostCommand } from '../../bridges/host-command.ts';
import type { OfType } from '../../domain/show/commands.ts';
import { parseHostSongAnnotations } from '../../domain/songs/host-annotations.ts';
import { parseHostPolicy } from '../../domain/songs/policy.ts';
import { type FieldsOf, fieldThat, type ReadField, readFields } from '../../shared/read-fields.ts';
import { isRecord } from '../../shared/record.ts';
import { shortString } from '../../shared/short-string.ts';

const MAX_ARTIST_LENGTH = 500;
const MAX_AWAY_MINUTES = 60;

const text = fieldThat(shortString);
const textOrNull: ReadField<string | null> = (value) => (value === null ? null : text(value));
const flag = fieldThat((value) => typeof value === 'boolean');
/**
 * Unlike a title, the artist may be empty; it is passed on untrimmed.
 */
const artist: ReadField<string> = (value) =>
  typeof value === 'string' && value.length <= MAX_ARTIST_LENGTH ? value : undefined;
/**
 * Whole minutes from 0 to 60: 60 passes, 61 and 2.5 give undefined.
 */
const awayMinutes: ReadField<number> = (value) =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value <= MAX_AWAY_MINUTES ? value : undefined;

const ofRequest = { requestId: text };
const ofSinger = { singerId: text };
const songRequest = { requestId: text, singerId: textOrNull, versionId: text, coSingerId: { optional: textOrNull } };

type Fields<Type extends HostCommand['type']> = FieldsOf<Omit<OfType<HostCommand, Type>, 'type'>>;

/**
 * The mapped type demands an entry for each kind, and the keys double as the list of kinds
 * accepted at runtime. An empty entry means that the command carries nothing but its type.
 */
const COMMANDS: { readonly [Type in HostCommand['type']]: Fields<Type> } = {
  start: {},
  stage: {},
  release: {},
  pause: {},
  resume: {},
  stop: {},
  resetQueueOrder: {},
  accept: ofRequest,
  removeRequest: ofRequest,
  promoteRequest: ofRequest,
  rejectRequest: ofRequest,
  removeSinger: ofSinger,
  holdSinger: ofSinger,
  renameSinger: { singerId: text, name: text },
  addSinger: { singer: (value) => readFields(value, { id: text, name: text }) ?? undefined },
  setSingerAvailability: { singerId: text, minutes: awayMinutes, releaseStaged: { optional: flag } },
  request: songRequest,
  editRequest: songRequest,
  moveRequest: { requestId: text, beforeRequestId: textOrNull },
  skip: { generationId: text, confirmed: (value) => value === true || undefined },
  setPolicy: { policy: (value) => parseHostPolicy(value) ?? undefined },
  editVersion: {
    id: text,
    title: text,
    artist,
    isDuet: { optional: flag },
    hostAnnotations: { optional: (value) => parseHostSongAnnotations(value) ?? undefined },
  },
};

/** What the host window asks for, with only the fields that its kind has; null when it isn't a command of the host. */
export function validateCommand(value: unknown): HostCommand | null {
  if (!isRecord(value) || !isHostCommandType(value.type)) return null;
  const { type } = value;
  const fields = readFields<object>(value, COMMANDS[type]);
  // An empty table gives an empty object, which is truthy, so start still becomes a command.
  return fields && ({ type, ...fields } as HostCommand);
}

function isHostCommandType(type: unknown): type is HostCommand['type'] {
  // The string check comes first because ['stop'] would be turned into the key stop; hasOwn keeps
  // out inherited names such as toString.
  return typeof type === 'string' && Object.hasOwn(COMMANDS, type);
}
