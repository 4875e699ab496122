/*
 * Sets up the splash page from the query parameters of its address, which give the theme and a
 * website to link to. After that it only reacts: to a start that takes longer than 15 seconds, and
 * to Escape, which first hides a shown help note and otherwise clicks the quit link.
 */
import '@fontsource-variable/nunito-sans';
import '../tokens.css';
import './splash.css';

const LONGEST_USUAL_START_MS = 15_000;

function element<T extends Element>(selector: string, kind: new () => T): T {
  const found = document.querySelector(selector);
  if (found instanceof kind) return found;
  throw new Error(`The page has no ${selector}.`);
}

const given = new URLSearchParams(location.search);
document.documentElement.dataset.theme = given.get('theme') === 'day' ? 'day' : 'night';

/**
 * URL.parse gives null for what is no complete address, and the credit then gets no link.
 */
const website = URL.parse(given.get('website') ?? '');
if (website) {
  const link = document.createElement('a');
  link.target = '_blank';
  link.href = website.href;
  link.textContent = `${website.host} ↗`;
  link.ariaLabel = `Open ${website.host} in your browser`;
  element('.credit', HTMLElement).append(' ', link);
}

setTimeout(() => {
  element('main', HTMLElement).dataset.startup = 'waiting';
}, LONGEST_USUAL_START_MS);

const help = element('.help', HTMLElement);
// Coming to the note anew, by pointer or focus, undoes an earlier Escape.
for (const entering of ['pointerenter', 'focusin']) {
  help.addEventListener(entering, () => delete help.dataset.dismissed);
}

addEventListener('keydown', (event) => {
  if (event.key !== 'Escape' || event.repeat) return;
  event.preventDefault();
  const isNoteShown = help.matches(':hover, :focus-within') && help.dataset.dismissed === undefined;
  if (isNoteShown) help.dataset.dismissed = '';
  else element('.quit', HTMLAnchorElement).click();
});
