const HEADER_BYTES = 12;
const IS_ANSWER = 0x8000;
/** Type and class, behind the name. */
const REST_OF_QUESTION = 4;
const MOST_QUESTIONS = 64;
const LONGEST_NAME = 255;
const LONGEST_PART = 63;
const MOST_POINTERS = 8;

/** Filled anew for each name: a text for each of its parts would take twenty times as long. */
const name = Buffer.alloc(LONGEST_NAME);

/**
 * The names that somebody in the local network asks for. Any device there may send what it likes, as often as it likes. So
 * only the first questions are read and nothing behind them, and rubbish ends the reading.
 */
export function askedNames(message: Buffer): readonly string[] {
  const names: string[] = [];
  if (message.length < HEADER_BYTES || message.readUInt16BE(2) & IS_ANSWER) return names;
  const questions = Math.min(message.readUInt16BE(4), MOST_QUESTIONS);
  let at = HEADER_BYTES;
  while (names.length < questions) {
    const found = readName(message, at);
    if (found === null) break;
    names.push(found.name);
    at = found.end + REST_OF_QUESTION;
  }
  return names;
}

/** `end`: where the message goes on behind the name. Null: there is no name. */
function readName(message: Buffer, start: number): { readonly name: string; readonly end: number } | null {
  let length = 0;
  let pointers = 0;
  let end: number | null = null;
  let at = start;
  while (true) {
    const size = message[at];
    if (size === undefined) return null;
    if (size === 0) return { name: name.toString('utf8', 0, Math.max(0, length - 1)), end: end ?? at + 1 };
    if (size <= LONGEST_PART) {
      if (length + size >= LONGEST_NAME) return null;
      for (let byte = at + 1; byte <= at + size; byte += 1) name[length++] = message[byte] ?? 0;
      name[length++] = 0x2e;
      at += size + 1;
    } else {
      // A pointer: the rest of the name stands elsewhere.
      pointers += 1;
      if (pointers > MOST_POINTERS) return null;
      end ??= at + 2;
      at = ((size & 0x3f) << 8) | (message[at + 1] ?? 0);
    }
  }
}
