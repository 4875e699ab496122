/*
 * Parses HTML with parse5 and walks the tree for elements, texts and attributes, in the order of
 * the page.
 */
import { type DefaultTreeAdapterTypes, parse, parseFragment } from 'parse5';

export type HtmlElement = DefaultTreeAdapterTypes.Element;
type Node = DefaultTreeAdapterTypes.Node;

export const readPage = (html: string): Node => parse(html);
export const readFragment = (html: string): Node => parseFragment(html);

/** Those with one of these names, in their order in the page; none within another one. */
export function elementsOf(node: Node, ...names: readonly string[]): readonly HtmlElement[] {
  const found: HtmlElement[] = [];
  const look = (inner: Node) => {
    // A match isn't searched further, which is why nested matches don't appear.
    if ('tagName' in inner && names.includes(inner.tagName)) found.push(inner);
    else for (const child of childrenOf(inner)) look(child);
  };
  look(node);
  return found;
}

/** All texts within, put together by `between`. */
export function textIn(node: Node, between: string): string {
  const texts: string[] = [];
  const look = (inner: Node) => {
    // Text nodes carry `value`; comments keep theirs in `data` and so add nothing.
    if ('value' in inner) texts.push(inner.value);
    for (const child of childrenOf(inner)) look(child);
  };
  look(node);
  return texts.join(between);
}

export function attributeOf({ attrs }: HtmlElement, wanted: string): string | null {
  // Null means that the attribute is absent; one without a value gives an empty string.
  return attrs.find(({ name }) => name === wanted)?.value ?? null;
}

function childrenOf(node: Node): readonly Node[] {
  // Texts and comments have no children.
  return 'childNodes' in node ? node.childNodes : [];
}
