import { ConnectionFileError } from './connection-file.ts';
import { RelayFailure } from './relay-requests.ts';
import { ShowRecoveryError } from './relay-session.ts';

/**
 * Why no session has started. `isUncertain`: the relay may have opened a room all the same. `isAutomatic`: access came from
 * the relay itself, not from a connection file.
 */
export function sentenceOfStart(failure: unknown, isUncertain: boolean, isAutomatic: boolean): string {
  if (failure instanceof ConnectionFileError) return failure.message;
  if (failure instanceof ShowRecoveryError) {
    return 'The show needs recovery. Restart Melvane before opening another session.';
  }
  if (failure instanceof RelayFailure) {
    if (failure.code === 409) return 'That session name is already in use. Choose another name.';
    if (failure.code === 429 && !isUncertain) {
      return 'Room access is temporarily limited. Wait a moment and try again.';
    }
    if (failure.isAccessRefused) {
      return isAutomatic
        ? 'The room access expired. Start again to reconnect this device.'
        : 'The relay rejected this device’s connection file. Ask the room administrator for a replacement.';
    }
  }
  return isUncertain
    ? 'The relay could not confirm the room opened. End this attempt and try again once you are online.'
    : 'The relay could not open a room. Check your network connection and try again.';
}
