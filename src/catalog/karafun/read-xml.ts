/** An element with its names as they are written. */
export interface XmlElement {
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  /**
   * In document order. Neighbouring strings aren't joined, for instance where a comment or CDATA
   * section divides the text.
   */
  readonly content: readonly (string | XmlElement)[];
}

export interface XmlBounds {
  readonly elements: number;
  /** The root is the first level. */
  readonly levels: number;
  /** Of one element. */
  readonly attributes: number;
  /** Of an attribute, in characters. */
  readonly nameLength: number;
  /**
   * Measured after references are resolved, so "&amp;" counts as one.
   */
  readonly valueLength: number;
  /**
   * "refused" makes a processing instruction malformed; the XML declaration at the very start is
   * allowed either way.
   */
  readonly instructions: 'ignored' | 'refused';
}

/** "limit": it may be sound, but is larger than anything that we expect. */
export class XmlError extends Error {
  override readonly name = 'XmlError';
  readonly reason: 'malformed' | 'limit';

  constructor(reason: XmlError['reason']) {
    super(`The XML can't be used: ${reason}`);
    this.reason = reason;
  }
}

const SPACE = '[ \\t\\r\\n]';
const NAME = '[\\p{ID_Start}_:][\\p{ID_Continue}:.-]*';
/**
 * The y flag, here and down to INSTRUCTION, lets a form match only at lastIndex, so that nothing
 * between two tokens is skipped unnoticed.
 */
const DECLARATION = new RegExp(`<\\?xml${SPACE}[^?]*\\?>`, 'y');
const TAG = new RegExp(`<(${NAME})`, 'uy');
/**
 * The space in front is required, which refuses b="1"c="2". The second group is a value in double
 * quotes, the third one in single quotes.
 */
const ATTRIBUTE = new RegExp(`${SPACE}+(${NAME})${SPACE}*=${SPACE}*(?:"([^<"]*)"|'([^<']*)')`, 'uy');
const TAG_END = new RegExp(`${SPACE}*(/?)>`, 'y');
const CLOSING_TAG = new RegExp(`</(${NAME})${SPACE}*>`, 'uy');
/**
 * The target can't be "xml" itself, so a declaration anywhere but at the start is refused.
 */
const INSTRUCTION = new RegExp(`<\\?(?!xml[ \\t\\r\\n?])${NAME}(?=${SPACE}|\\?>)`, 'iuy');
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what XML may not hold.
const UNFIT = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|\p{Surrogate}/u;
/**
 * The bare & at the end catches whatever is no complete reference, such as "&amp" without its
 * semicolon, so that resolved can refuse it.
 */
const REFERENCE = /&(?:#(\d{1,8})|#x([\dA-Fa-f]{1,8})|(\w+));|&/g;
const ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
]);

/**
 * The same object as the finished element, but with content that can still be added to while it is
 * open.
 */
interface OpenElement extends XmlElement {
  readonly content: (string | XmlElement)[];
}

/** Reads the root of a document that has no type declaration, and refuses whatever isn't well formed. */
export function readXml(text: string, bounds: XmlBounds): XmlElement {
  // Covers characters written out in the text; those that come from references are tested in
  // resolved.
  if (UNFIT.test(text)) throw new XmlError('malformed');
  // The elements not closed yet, outermost first; the last one is the parent of whatever comes
  // next.
  const open: OpenElement[] = [];
  let root: XmlElement | null = null;
  let elements = 0;
  let position = 0;

  // Moves position only on a match, so a failed attempt consumes nothing and another form can be
  // tried at the same place.
  const find = (form: RegExp): RegExpExecArray | null => {
    form.lastIndex = position;
    const found = form.exec(text);
    if (found) position = form.lastIndex;
    return found;
  };
  const need = (form: RegExp): RegExpExecArray => {
    const found = find(form);
    if (!found) throw new XmlError('malformed');
    return found;
  };
  /** What stands before `end`, from `skipped` characters on. */
  const upTo = (end: string, skipped: number): string => {
    // Searching starts behind the opening mark, so that the dashes of "<!-->" don't also serve as
    // its end.
    const at = text.indexOf(end, position + skipped);
    if (at < 0) throw new XmlError('malformed');
    const passed = text.slice(position + skipped, at);
    position = at + end.length;
    return passed;
  };
  const readAttributes = (): ReadonlyMap<string, string> => {
    const attributes = new Map<string, string>();
    for (;;) {
      const found = find(ATTRIBUTE);
      if (!found) return attributes;
      const [, name = '', quoted, value = quoted ?? ''] = found;
      if (attributes.has(name)) throw new XmlError('malformed');
      // White space is evened out before references are resolved, so a line break written as &#10;
      // survives.
      const plain = resolved(value.replace(/\r\n|[\t\r\n]/g, ' '));
      attributes.set(name, plain);
      // Checked after the attribute is stored, so the size already includes it.
      const isTooMuch =
        attributes.size > bounds.attributes || name.length > bounds.nameLength || plain.length > bounds.valueLength;
      if (isTooMuch) throw new XmlError('limit');
    }
  };

  // Optional, and tried only here, at the very first character.
  find(DECLARATION);
  while (position < text.length) {
    const parent = open.at(-1);
    if (text[position] !== '<') {
      const next = text.indexOf('<', position);
      const piece = text.slice(position, next < 0 ? text.length : next);
      position += piece.length;
      // Outside the root only white space may stand.
      if (piece.includes(']]>') || (!parent && /[^ \t\r\n]/.test(piece))) throw new XmlError('malformed');
      parent?.content.push(resolved(withPlainLines(piece)));
    } else if (text.startsWith('<!--', position)) {
      // Two dashes may not occur inside a comment, nor may it end in "--->".
      if (/--|-$/.test(upTo('-->', 4))) throw new XmlError('malformed');
    } else if (text.startsWith('<![CDATA[', position)) {
      if (!parent) throw new XmlError('malformed');
      // Not resolved: in CDATA an & is just an &.
      parent.content.push(withPlainLines(upTo(']]>', 9)));
    } else if (text.startsWith('<?', position)) {
      need(INSTRUCTION);
      upTo('?>', 0);
      if (bounds.instructions === 'refused') throw new XmlError('malformed');
    } else if (text.startsWith('</', position)) {
      const [, name] = need(CLOSING_TAG);
      // With nothing open, pop gives undefined, which equals no name, so a stray closing tag is
      // refused too.
      if (open.pop()?.name !== name) throw new XmlError('malformed');
    } else {
      const [, name = ''] = need(TAG);
      elements += 1;
      // The new element isn't in the stack yet: with three levels allowed, a fourth finds three
      // open and fails. This comes before its attributes are read.
      if (elements > bounds.elements || open.length >= bounds.levels) throw new XmlError('limit');
      const element: OpenElement = { name, attributes: readAttributes(), content: [] };
      const [, isEmpty] = need(TAG_END);
      if (!parent && root) throw new XmlError('malformed');
      if (parent) parent.content.push(element);
      else root = element;
      // An element such as <i/> is complete at once and never becomes a parent.
      if (!isEmpty) open.push(element);
    }
  }
  // Refuses a text without any element and one that ends before everything is closed.
  if (!root || open.length > 0) throw new XmlError('malformed');
  return root;
}

function withPlainLines(text: string): string {
  return text.replace(/\r\n?/g, '\n');
}

function resolved(text: string): string {
  if (!text.includes('&')) return text;
  // A single pass, so what a reference yields isn't read again: "&amp;lt;" gives "&lt;" and not
  // "<".
  return text.replace(REFERENCE, (_, decimal?: string, hexadecimal?: string, name?: string) => {
    const character = name === undefined ? characterOf(decimal, hexadecimal) : ENTITIES.get(name);
    // Refuses unknown names, and also numbers for characters that may not stand in the text, such
    // as &#0;.
    if (character === undefined || UNFIT.test(character)) throw new XmlError('malformed');
    return character;
  });
}

function characterOf(decimal: string | undefined, hexadecimal: string | undefined): string | undefined {
  // For a bare & both are undefined; parseInt then gives NaN, the comparison below fails and the
  // result is undefined.
  const code = decimal === undefined ? Number.parseInt(hexadecimal ?? '', 16) : Number(decimal);
  return code <= 0x10ffff ? String.fromCodePoint(code) : undefined;
}

export function childrenOf({ content }: XmlElement): readonly XmlElement[] {
  return content.filter((piece) => typeof piece !== 'string');
}

/** The name without its prefix. */
export function localName(name: string): string {
  // Without a colon lastIndexOf gives -1, so the slice starts at 0 and keeps the whole name.
  return name.slice(name.lastIndexOf(':') + 1);
}
