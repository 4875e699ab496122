import { childrenOf, localName, readXml, type XmlBounds, type XmlElement } from './read-xml.ts';

/** An element of a reply. Its names are in lower case and without a prefix: KaraFun writes them now so, now so. */
export interface ReplyElement {
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  readonly children: readonly ReplyElement[];
  /** Without that of its children. */
  readonly text: string;
}

/** What came is no reply of KaraFun's, or contradicts itself. */
export class UnfitReply extends Error {
  override readonly name = 'UnfitReply';
}

export const LARGEST_REPLY_BYTES = 2 * 1024 * 1024;
const XML: XmlBounds = {
  elements: 25_000,
  levels: 64,
  attributes: 64,
  nameLength: 256,
  valueLength: 8192,
  instructions: 'refused',
};
const SESSION_KEY = /^[\w.~-]{1,4096}$/;

export function readReply(text: string): ReplyElement {
  if (Buffer.byteLength(text) > LARGEST_REPLY_BYTES) throw new UnfitReply('Too long.');
  try {
    return replyElement(readXml(text, XML));
  } catch (cause) {
    throw cause instanceof UnfitReply ? cause : new UnfitReply('Unfit XML.', { cause });
  }
}

function replyElement(element: XmlElement): ReplyElement {
  const plainName = (name: string) => localName(name).toLowerCase();
  const attributes = new Map([...element.attributes].map(([name, value]) => [plainName(name), value]));
  if (attributes.size < element.attributes.size) throw new UnfitReply('An attribute came twice.');
  return {
    name: plainName(element.name),
    attributes,
    children: childrenOf(element).map(replyElement),
    text: element.content.filter((piece) => typeof piece === 'string').join(''),
  };
}

/** All with this name, from the element itself down, level by level. */
export function elementsNamed(root: ReplyElement, name: string): readonly ReplyElement[] {
  const found: ReplyElement[] = [];
  for (let level: readonly ReplyElement[] = [root]; level.length > 0; level = level.flatMap((one) => one.children)) {
    found.push(...level.filter((element) => element.name === name));
  }
  return found;
}

/** A field is an attribute or a child. Null: there is neither. */
export function fieldOf({ attributes, children }: ReplyElement, name: string): string | null {
  const attribute = attributes.get(name)?.trim();
  const [child, ...more] = children.filter((each) => each.name === name);
  const text = child?.text.trim();
  const contradicts = attribute !== undefined && text !== undefined && attribute !== text;
  if (more.length > 0 || contradicts) throw new UnfitReply(`More than one ${name}.`);
  return attribute ?? text ?? null;
}

export function isReplyOk(reply: ReplyElement): boolean {
  return fieldOf(reply, 'status')?.toLowerCase() === 'ok';
}

/** Of the reply to a sign-in. Null: it has none that could be sent back. */
export function sessionKeyOf(reply: ReplyElement): string | null {
  const [session = reply, ...more] = elementsNamed(reply, 'session');
  if (more.length > 0) throw new UnfitReply('More than one session.');
  const key = fieldOf(session, 'key');
  return key !== null && isSessionKey(key) ? key : null;
}

export function isSessionKey(text: string): boolean {
  return SESSION_KEY.test(text);
}
