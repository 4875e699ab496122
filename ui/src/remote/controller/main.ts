/*
 * Joins the page to one `Controller`. Presses in the show area and the two sign-in and sign-out
 * controls go to the controller, and it answers through the screen object, which writes the notice
 * and swaps the form for the show. A timer has it look at the show every three seconds while the
 * page is visible.
 */
import '../old-phones.ts';
import '../../tokens.css';
import '../phone.css';
import './page.css';
import { SHOW_CHANGED } from '../../../../src/remote/host-controller.ts';
import { closeKeyboardWithPresses } from '../../components/close-keyboard.ts';
import { calmHastyHands } from '../../components/hasty-hands.ts';
import { Controller, type Tone } from './controller.ts';
import { controllerRequest } from './controller-request.ts';
import { createShowArea } from './show-area.ts';

const POLL_MS = 3_000;

const find = <Found extends HTMLElement>(selector: string): Found => {
  const element = document.querySelector<Found>(selector);
  if (!element) throw new Error(`The page has no "${selector}".`);
  return element;
};

const light = matchMedia('(prefers-color-scheme: light)');
const followSystem = () => {
  document.documentElement.dataset.theme = light.matches ? 'day' : 'night';
};
followSystem();
light.onchange = followSystem;
closeKeyboardWithPresses(document);
calmHastyHands(document);

const notice = find('#notice');
const form = find<HTMLFormElement>('#sign-in');
const signIn = find<HTMLButtonElement>('#sign-in button');
const area = find('#show');
const say = (text: string, tone: Tone) => {
  notice.textContent = text;
  notice.className = tone;
};
/**
 * Made before `controller`, which it needs only once somebody presses; the controller in turn
 * needs its `render` and `block`.
 */
const showArea = createShowArea(
  area,
  (press) => void controller.press(press),
  () => say(SHOW_CHANGED, 'waiting'),
);

const showForm = (isShown: boolean) => {
  // Empties the fields both ways, so the password doesn't stay in the hidden form after signing
  // in.
  form.reset();
  form.hidden = !isShown;
  area.hidden = isShown;
};
const controller = new Controller(controllerRequest, {
  say,
  showSignIn: () => showForm(true),
  showArea() {
    showForm(false);
    showArea.block();
  },
  show: showArea.render,
  block: showArea.block,
});

form.addEventListener('submit', async (event) => {
  event.preventDefault();
  if (signIn.disabled) return;
  signIn.disabled = true;
  const fields = new FormData(form);
  await controller.signIn(String(fields.get('username')), String(fields.get('password')));
  // Reached after a refusal, too: `signIn` reports failed requests as a notice and doesn't throw
  // them.
  signIn.disabled = false;
});
find('#sign-out').addEventListener('click', () => controller.signOut());

const poll = () => {
  if (document.visibilityState === 'visible') void controller.poll();
};
setInterval(poll, POLL_MS);
// Whoever comes back to the page needn't wait for the next tick.
document.addEventListener('visibilitychange', poll);
