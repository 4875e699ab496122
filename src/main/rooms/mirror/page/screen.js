/**
 * Keeps the page's image on an endless stream and covers it with a message while there is nothing
 * to see. Two things drive it: the image's own load and error events, and a status request that is
 * repeated one second after the last has ended. Both can ask for a reconnect, which gives the
 * image a new address after a pause.
 */
const RECONNECT_AFTER_MS = 1500;
const LONGEST_STATUS_MS = 2500;
const ASK_EVERY_MS = 1000;

const picture = /** @type {HTMLImageElement} */ (document.getElementById('screen'));
const waiting = /** @type {HTMLElement} */ (document.getElementById('waiting'));
const message = /** @type {HTMLElement} */ (document.getElementById('message'));

/** @type {string | null} */
let streamId = null;
let isHealthy = picture.naturalWidth > 0;
let mustReconnect = false;
/** @type {ReturnType<typeof setTimeout> | undefined} */
let reconnecting;

function reconnect() {
  isHealthy = false;
  mustReconnect = true;
  waiting.hidden = false;
  message.textContent = 'Connection lost. Reconnecting…';
  // A retry that is already pending stays. Status requests come about every 1000 ms and the pause
  // is 1500 ms, so starting it anew each time could put the retry off for ever.
  reconnecting ??= setTimeout(() => {
    reconnecting = undefined;
    mustReconnect = false;
    picture.src = `/stream?retry=${Date.now()}`;
  }, RECONNECT_AFTER_MS);
}

async function askStatus() {
  const response = await fetch('/status', {
    cache: 'no-store',
    credentials: 'omit',
    signal: AbortSignal.timeout(LONGEST_STATUS_MS),
  });
  const status = await response.json();
  if (!response.ok || typeof status.streamId !== 'string') throw new Error('No status.');
  // The first id is just remembered; a different one later means that the server has set up its
  // stream again.
  const isRestarted = streamId !== null && streamId !== status.streamId;
  streamId = status.streamId;
  if (isRestarted || mustReconnect || (picture.complete && picture.naturalWidth === 0)) reconnect();
  if (isHealthy) message.textContent = 'Waiting for the singer display';
  // A single point stands for no picture.
  waiting.hidden = status.frameAvailable === true && isHealthy && picture.naturalWidth > 1;
}

async function followStatus() {
  await askStatus().catch(reconnect);
  setTimeout(followStatus, ASK_EVERY_MS);
}

picture.addEventListener('error', reconnect);
picture.addEventListener('load', () => {
  isHealthy = picture.naturalWidth > 0;
  if (!isHealthy) return;
  mustReconnect = false;
  clearTimeout(reconnecting);
  reconnecting = undefined;
});
void followStatus();
