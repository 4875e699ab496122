/*
 * Turns what a phone sent into typed commands, or denies access. Each form is a table of fields
 * with their checks, and `reader` makes the matching function from it. The tables thus decide both
 * which keys may be there and what their values may be.
 */
import { isText, isWholeNumber } from '../../../domain/show/field-checks.ts';
import { isWireId } from '../../../remote/credentials.ts';
import { validPhotoDataUrl } from '../../../remote/guest-photo.ts';
import { type FieldsOf, fieldThat, readFields } from '../../../shared/read-fields.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import { shortString } from '../../../shared/short-string.ts';
import { guestDenied } from './guest-access.ts';

/** What every command says of the show that its guest saw. */
export interface GuestCommand {
  readonly commandId: string;
  readonly showId: string;
  readonly hostEpoch: string;
  readonly expectedRevision: number;
}

/**
 * Sixty itself is still accepted.
 */
const MOST_MINUTES = 60;

const id = fieldThat(isWireId);
const COMMAND: FieldsOf<GuestCommand> = {
  commandId: id,
  showId: id,
  hostEpoch: id,
  expectedRevision: fieldThat(isWholeNumber),
};
const REQUEST: FieldsOf<GuestCommand & { readonly versionId: string }> = { ...COMMAND, versionId: id };
const WITHDRAWAL: FieldsOf<GuestCommand & { readonly requestId: string }> = {
  ...COMMAND,
  requestId: fieldThat(shortString),
};
const AVAILABILITY: FieldsOf<GuestCommand & { readonly minutes: number }> = {
  ...COMMAND,
  minutes: fieldThat((value): value is number => isWholeNumber(value) && value <= MOST_MINUTES),
};
const PHOTO: FieldsOf<GuestCommand & { readonly dataUrl: string }> = {
  ...COMMAND,
  dataUrl: fieldThat(validPhotoDataUrl),
};
/**
 * It names no show, epoch or revision, so a suggestion can't be refused for being out of date.
 */
const MISSING_SONG: FieldsOf<{ readonly commandId: string; readonly title: string; readonly artist: string }> = {
  commandId: id,
  title: fieldThat(isText),
  artist: fieldThat(isText),
};

/** Each takes what a phone sent, and denies access to whoever sends anything else. */
export const readApplause = reader(COMMAND);
export const readRequest = reader(REQUEST);
export const readWithdrawal = reader(WITHDRAWAL);
export const readAvailability = reader(AVAILABILITY);
export const readPhoto = reader(PHOTO);
export const readMissingSong = reader(MISSING_SONG);

/**
 * The constants above can call this because function declarations are hoisted. The tables aren't,
 * and must stand before the readers.
 */
function reader<Command extends object>(fields: FieldsOf<Command>): (value: unknown) => Command {
  return (value) => {
    // A key too many denies the command just as a missing one does, so a new field has to be added
    // to its table before phones may send it.
    const command = isRecord(value) && hasExactKeys(value, Object.keys(fields)) ? readFields(value, fields) : null;
    if (command === null) throw guestDenied();
    return command;
  };
}
