import { ControlError } from '../../control/protocol.ts';
import { isRecord } from '../../shared/record.ts';

const MOST_VALUES = 100_000;
const DEEPEST = 32;

/** Names under which no value leaves this application, wherever they stand. */
const SECRET = /^(?:password|passphrase|token|secret|authorization|api[_-]?key|private[_-]?key|credentials?)$/i;

/**
 * The JSON of a reply, without secrets. It is refused as soon as it is too large: to write the whole text first could hold
 * the show for a second.
 */
export function controlJson(value: unknown, mostBytes: number): string {
  const parts: string[] = [];
  let bytes = 0;
  let values = 0;
  /** A list of songs has the same few names thousands of times. */
  const names = new Map<string, boolean>();

  const write = (text: string) => {
    bytes += Buffer.byteLength(text);
    if (bytes > mostBytes) throw tooLarge();
    parts.push(text);
  };
  const count = (more: number) => {
    values += more;
    if (values > MOST_VALUES) throw tooLarge();
  };
  const isSecret = (name: string) => {
    const known = names.get(name) ?? SECRET.test(name);
    names.set(name, known);
    return known;
  };
  const isPlain = (member: unknown, name: string) =>
    (typeof member === 'string' || typeof member === 'boolean' || Number.isFinite(member)) && !isSecret(name);

  const writeRecord = (record: Readonly<Record<string, unknown>>, depth: number) => {
    const keys = Object.keys(record);
    if (keys.every((name) => isPlain(record[name], name))) {
      count(keys.length);
      return write(JSON.stringify(record));
    }
    let mark = '{';
    for (const name of keys) {
      const member = isSecret(name) ? '[redacted]' : record[name];
      if (member === undefined) continue;
      write(`${mark}${JSON.stringify(name)}:`);
      writeValue(member, depth);
      mark = ',';
    }
    write(mark === '{' ? '{}' : '}');
  };
  const writeValue = (part: unknown, depth: number) => {
    count(1);
    if (depth > DEEPEST) throw tooLarge();
    if (Array.isArray(part)) {
      write('[');
      for (const [place, element] of part.entries()) {
        if (place > 0) write(',');
        writeValue(element, depth + 1);
      }
      write(']');
    } else if (isRecord(part)) {
      writeRecord(part, depth + 1);
    } else if (part === null || isPlain(part, '')) {
      write(JSON.stringify(part));
    } else {
      throw new Error(`A reply can't hold ${String(part)}.`);
    }
  };

  writeValue(value, 0);
  return parts.join('');
}

function tooLarge(): ControlError {
  return new ControlError('response-too-large', 'The authorized snapshot exceeds the control API limit.');
}
