import tokens from '../tokens.css?inline';
import { create } from './elements.ts';
import parts from './parts.css?inline';

export interface LayerRoot {
  /** Stands in the page's document. Its closed shadow keeps the page's scripts and styles out. */
  readonly host: HTMLElement;
  readonly content: HTMLElement;
}

/** The tokens of the pages, holding for our own root element: a shadow tree has no `:root`. */
const layerTokens = tokens.replaceAll(':root', '.layer');

function sheet(text: string): CSSStyleSheet {
  const styles = new CSSStyleSheet();
  styles.replaceSync(text);
  return styles;
}
const shared = [sheet(layerTokens), sheet(parts)];

const systemIsLight = matchMedia('(prefers-color-scheme: light)');

/** The page's theme and accent; a page that names none follows the system. */
function followTheme(content: HTMLElement): void {
  const page = document.documentElement;
  const apply = () => {
    content.dataset.theme = page.dataset.theme ?? (systemIsLight.matches ? 'day' : 'night');
    content.dataset.accent = page.dataset.accent ?? 'blue';
  };
  new MutationObserver(apply).observe(page, { attributeFilter: ['data-theme', 'data-accent'] });
  systemIsLight.addEventListener('change', apply);
  apply();
}

export function createLayerRoot(styles: string): LayerRoot {
  const host = document.createElement('system-layer');
  const content = create('div', { class: 'layer' });
  const shadow = host.attachShadow({ mode: 'closed' });
  shadow.adoptedStyleSheets = [...shared, sheet(styles)];
  shadow.append(content);
  followTheme(content);
  return { host, content };
}
