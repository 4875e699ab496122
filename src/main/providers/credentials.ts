/*
 * Turns a file of the host's into a username and a password. The chosen path goes to
 * `readCredentials`, whose bytes are parsed as JSON or as a line with a colon and then held to
 * `CREDENTIAL_FIELDS`. A file that can't be read and one that holds no login end in the same
 * sentence.
 */
import { readUnchangedFile } from '../../machine/read-file.ts';
import { isWholeText } from '../../shared/control-characters.ts';
import { type FieldsOf, fieldThat, type ReadField, readFields } from '../../shared/read-fields.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import { chooseFile } from '../windows/choose-file.ts';

/** The host's login at a service, kept as he wrote it. */
export interface ProviderCredentials {
  readonly username: string;
  readonly password: string;
}

const LARGEST_FILE = 16 * 1024;
const UNUSABLE = 'Choose a readable credentials file containing one username:password line.';

const secretText = (longest: number): ReadField<string> =>
  fieldThat((value): value is string => isWholeText(value, longest));

export const CREDENTIAL_FIELDS: FieldsOf<ProviderCredentials> = {
  // Trimming serves the comparison only: " ana " passes with its spaces, "   " is refused.
  username(value) {
    const text = secretText(500)(value);
    return text?.trim() === '' ? undefined : text;
  },
  password: secretText(4096),
};

/** Lets the host choose the file with his login, and reads it once. Null: he chose none. Refuses with its sentence. */
export async function chooseCredentials(running: Running, title: string): Promise<ProviderCredentials | null> {
  const path = await chooseFile(running, title, [
    { name: 'Private credentials', extensions: ['txt', 'json'] },
    { name: 'All files', extensions: ['*'] },
  ]);
  if (path === null) return null;
  const credentials = await readCredentials(path);
  // The application may have begun to close during the reading; the login is then dropped, as if
  // none was chosen.
  return running.shuttingDown ? null : credentials;
}

export async function readCredentials(path: string): Promise<ProviderCredentials> {
  const bytes = await readUnchangedFile(path, LARGEST_FILE).catch((cause: unknown) => {
    throw new Refusal(UNUSABLE, { cause });
  });
  const credentials = parseCredentials(bytes);
  // Wipes the buffer, so it must come after the parsing. The parser returns null instead of
  // throwing, so bad content is wiped too.
  bytes.fill(0);
  if (!credentials) throw new Refusal(UNUSABLE);
  return credentials;
}

/** One line with a colon, or JSON with "username" or "email". */
function parseCredentials(bytes: Buffer): ProviderCredentials | null {
  try {
    // `fatal` makes broken UTF-8 throw. One line ending goes at most: "ana:p\n\n" keeps a newline
    // in its password.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes).replace(/\r?\n$|\r$/, '');
    const [username, password] = text.trimStart().startsWith('{') ? fromJson(text) : splitAtColon(text);
    return readFields({ username, password }, CREDENTIAL_FIELDS);
  } catch {
    return null;
  }
}

function fromJson(text: string): readonly unknown[] {
  const record: unknown = JSON.parse(text);
  // The email stands in for a username that is missing or null, not for an empty one.
  return isRecord(record) ? [record.username ?? record.email, record.password] : [];
}

function splitAtColon(text: string): readonly string[] {
  const colon = text.indexOf(':');
  return colon < 0 ? [] : [text.slice(0, colon), text.slice(colon + 1)];
}
