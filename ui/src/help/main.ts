/*
 * Shows one documentation topic at a time, chosen by the hash of the address. Loading fills the
 * navigation and shows the topic for the present hash, and later changes of the hash show others.
 * `shown` remembers which topic the article holds, so a jump within it only scrolls and moves the
 * focus.
 */
import '../tokens.css';
import './help.css';
import { DOCUMENTATION_TOPICS } from './documentation-topics.ts';

const TITLE = 'Melvane Documentation';

function element<T extends Element>(selector: string, kind: new () => T): T {
  const found = document.querySelector(selector);
  if (found instanceof kind) return found;
  throw new Error(`The page has no ${selector}.`);
}

const article = element('article', HTMLElement);
/**
 * The link to the first topic is in the page already, so the navigation adds only those after it.
 */
const links = new Map([['help', element('nav > a', HTMLAnchorElement)]]);
let shown = '';

function buildDocumentationNav(): void {
  const list = element('nav ul', HTMLUListElement);
  for (const { id, title } of DOCUMENTATION_TOPICS.slice(1)) {
    const link = document.createElement('a');
    link.href = `#${id}`;
    link.textContent = title;
    link.dataset.title = title;
    const item = document.createElement('li');
    item.append(link);
    list.append(item);
    links.set(id, link);
  }
  // Needs the links from above to mark the current one. The focus stays where it is on loading.
  showDocumentationTopic(false);
  addEventListener('hashchange', () => showDocumentationTopic(true));
}

function showDocumentationTopic(moveFocus: boolean): void {
  const [wanted, anchor] = location.hash.slice(1).split('/');
  const topic = DOCUMENTATION_TOPICS.find(({ id }) => id === wanted) ?? DOCUMENTATION_TOPICS[0];
  if (topic.id !== shown) {
    links.get(shown)?.removeAttribute('aria-current');
    links.get(topic.id)?.setAttribute('aria-current', 'page');
    article.innerHTML = topic.html;
    document.title = topic === DOCUMENTATION_TOPICS[0] ? TITLE : `${topic.title} · ${TITLE}`;
    shown = topic.id;
  }
  // Must follow the filling of the article, because the heading isn't in the document before.
  const heading = anchor ? document.getElementById(`${topic.id}/${decoded(anchor)}`) : null;
  if (heading) heading.scrollIntoView();
  else scrollTo(0, 0);
  if (moveFocus) (heading ?? article.querySelector('h1'))?.focus({ preventScroll: true });
}

/** Nothing has an empty name. */
function decoded(anchor: string): string {
  // A broken escape, such as the percent sign in "50%", makes decoding throw.
  try {
    return decodeURIComponent(anchor);
  } catch {
    return '';
  }
}

const light = matchMedia('(prefers-color-scheme: light)');
const followSystem = () => {
  document.documentElement.dataset.theme = light.matches ? 'day' : 'night';
};
light.addEventListener('change', followSystem);
followSystem();
buildDocumentationNav();
