/*
 * Reads the Home Assistant registration from the profile folder and tells clients whether there is
 * one. No file is an ordinary answer, `configured: false`; a file that can't be read or has the
 * wrong shape is an error, so the two are not confused.
 */
import { readProfileFile } from '../../control/discovery.ts';
import { type ControlHomeAssistantStatus, isEndpoint } from '../../control/home-assistant.ts';
import { ControlError, isControlUuid } from '../../control/protocol.ts';
import { isSecret } from '../../remote/credentials.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';

/** Written by the companion itself, into the profile folder. */
const FILE = 'home-assistant.json';

export async function readHomeAssistant(
  profileDirectory: string,
  withToken: boolean,
): Promise<ControlHomeAssistantStatus> {
  const found = await readProfileFile(profileDirectory, FILE).catch((cause: unknown) => {
    throw unsafe('The private Home Assistant bridge registration could not be verified.', cause);
  });
  if (!found) return { configured: false };
  const { content } = found;
  // One key too many is refused like a missing one.
  if (isRecord(content) && hasExactKeys(content, ['device_id', 'endpoint', 'token'])) {
    const { device_id: deviceId, endpoint, token } = content;
    if (isControlUuid(deviceId) && isEndpoint(endpoint) && isSecret(token)) {
      // Without `withToken` the spread adds nothing: the key `token` is absent, not undefined.
      return { configured: true, deviceId, endpoint, ...(withToken && { token }) };
    }
  }
  throw unsafe('The private Home Assistant bridge registration is invalid.', null);
}

function unsafe(message: string, cause: unknown): ControlError {
  return new ControlError('unsafe-discovery', message, { cause });
}
