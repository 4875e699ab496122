import type { SystemLayerConnection } from './system-layer.ts';
import type { Wire, WireEnd } from './wire.ts';

/** What the platform's own script in each window reports, and is told. */
export interface WindowFacts {
  readonly focused: boolean;
  readonly width: number;
  readonly height: number;
  readonly prefersDark: boolean;
}

/** Makes the global `systemLayer` of the platform's own world. Windows get this function as source text. */
export function buildSystemLayer(open: (handlers: Pick<WireEnd, 'answer' | 'hear'>) => Wire): SystemLayerConnection {
  const handlers = new Map<string, (value: unknown) => unknown>();
  const handle = (kind: string, value: unknown) => {
    const handler = handlers.get(kind);
    if (!handler) throw new Error(`The window has no handler for "${kind}".`);
    return handler(value);
  };
  const wire = open({
    answer: (kind, [value]) => handle(kind, value),
    hear: (kind, [value]) => void handle(kind, value),
  });
  const systemLayer: SystemLayerConnection = {
    ask: (kind, question) => wire.ask(kind, [question]),
    tell: (kind, value) => wire.tell(kind, [value]),
    handle: (kind, handler) => void handlers.set(kind, handler),
  };
  Object.defineProperty(globalThis, 'systemLayer', { value: systemLayer });
  return systemLayer;
}

/** Reports the focus, size and colours of the window, claimed keys and links. Windows get this function as source text. */
export function reportWindow(systemLayer: SystemLayerConnection): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const tellFacts = () => {
    const facts: WindowFacts = {
      focused: document.hasFocus(),
      width: innerWidth,
      height: innerHeight,
      prefersDark: dark.matches,
    };
    systemLayer.tell('window:facts', facts);
  };
  for (const name of ['focus', 'blur', 'resize', 'DOMContentLoaded']) addEventListener(name, tellFacts, true);
  dark.addEventListener('change', tellFacts);
  tellFacts();

  let claimed: readonly unknown[] = [];
  systemLayer.handle('window:claim-keys', (codes) => {
    claimed = Array.isArray(codes) ? codes : [];
  });
  let keysAreStray = false;
  systemLayer.handle('window:stray-keys', (are) => {
    keysAreStray = are === true;
  });
  const passOn = (event: KeyboardEvent) => {
    if (!event.isTrusted) return;
    if (keysAreStray) {
      event.preventDefault();
      event.stopImmediatePropagation();
      const { type, key, code, keyCode, altKey, ctrlKey, metaKey, shiftKey } = event;
      const modifiers = Number(altKey) + 2 * Number(ctrlKey) + 4 * Number(metaKey) + 8 * Number(shiftKey);
      return systemLayer.tell('window:stray-key', { type, key, code, keyCode, modifiers });
    }
    if (!claimed.includes(event.code)) return;
    // An open menu or box comes first.
    if (Reflect.get(globalThis, 'systemLayerHasKeyboard')) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    systemLayer.tell('window:key', {
      type: event.type === 'keydown' ? 'down' : 'up',
      code: event.code,
      key: event.key,
      control: event.ctrlKey,
      alt: event.altKey,
      shift: event.shiftKey,
      meta: event.metaKey,
    });
  };
  addEventListener('keydown', passOn, true);
  addEventListener('keyup', passOn, true);

  // A link that wants a window of its own is the application's business.
  addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a[target]') : null;
    if (!(link instanceof HTMLAnchorElement) || link.target === '_self' || event.defaultPrevented) return;
    event.preventDefault();
    systemLayer.tell('window:link', link.href);
  });
}

/** The window's icon is that of its page. Windows get this function as source text. */
export function showIcon(address: string): void {
  addEventListener('DOMContentLoaded', () => {
    const link = document.createElement('link');
    link.rel = 'icon';
    link.href = address;
    document.head.append(link);
  });
}
