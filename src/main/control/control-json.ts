import { ControlError } from '../../control/protocol.ts';
import { isRecord } from '../../shared/record.ts';

const MOST_VALUES = 100_000;
const DEEPEST = 32;

/** Names under which no value leaves this computer's application, wherever they stand. */
const SECRET = /^(?:password|passphrase|token|secret|authorization|api[_-]?key|private[_-]?key|credentials?)$/i;

/** A text that JSON holds as it is, one byte a character. */
const PLAIN = /^[ !#-[\]-~]*$/;

/**
 * The JSON of a reply, without secrets. It is refused as soon as it is too large, which costs as little as the largest that
 * is sent: to write the whole text first could hold the show for a second.
 */
export function controlJson(value: unknown, mostBytes: number): string {
  let bytes = 0;
  let values = 0;
  const write = (text: string, length: number): string => {
    bytes += length;
    if (bytes > mostBytes) throw tooLarge();
    return text;
  };
  const writeText = (text: string): string => {
    if (text.length > mostBytes) throw tooLarge();
    if (PLAIN.test(text)) return write(`"${text}"`, text.length + 2);
    const written = JSON.stringify(text);
    return write(written, Buffer.byteLength(written));
  };
  const writeMembers = (record: Readonly<Record<string, unknown>>, depth: number): string => {
    let text = '';
    for (const name in record) {
      const member = SECRET.test(name) ? '[redacted]' : record[name];
      if (member === undefined) continue;
      const start = text === '' ? '' : ',';
      text += write(start, start.length) + writeText(name) + write(':', 1) + writeValue(member, depth);
    }
    return text;
  };
  const writeValue = (part: unknown, depth: number): string => {
    values += 1;
    if (values > MOST_VALUES || depth > DEEPEST) throw tooLarge();
    if (typeof part === 'string') return writeText(part);
    if (Array.isArray(part)) {
      let text = write('[', 2);
      for (const [place, element] of part.entries()) {
        text += (place === 0 ? '' : write(',', 1)) + writeValue(element, depth + 1);
      }
      return `${text}]`;
    }
    if (isRecord(part)) return `${write('{', 2)}${writeMembers(part, depth + 1)}}`;
    if (part !== null && typeof part !== 'boolean' && !Number.isFinite(part)) {
      throw new Error(`A reply can't hold ${String(part)}.`);
    }
    const text = String(part);
    return write(text, text.length);
  };
  return writeValue(value, 0);
}

function tooLarge(): ControlError {
  return new ControlError('response-too-large', 'The authorized snapshot exceeds the control API limit.');
}
