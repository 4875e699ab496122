/**
 * Shows the host's shared screen by asking for a new picture half a second after each answer. The
 * code comes from the path and the secret from the part after "#".
 */
const ASK_EVERY_MS = 500;

const screen = /** @type {HTMLImageElement} */ (document.getElementById('screen'));
const message = /** @type {HTMLElement} */ (document.getElementById('message'));
const code = location.pathname.split('/')[1];
// It stays in the address, which no server gets to see.
const secret = location.hash.slice(1);
let sequence = '';

async function show() {
  const answer = await fetch(`/v1/relay/screens/${code}?after=${sequence}`, {
    headers: { authorization: `Bearer ${secret}` },
    cache: 'no-store',
  });
  // Returns without a new timer, so a refusal ends the asking for good.
  if (!answer.ok) {
    screen.hidden = true;
    message.hidden = false;
    message.textContent = 'The singer display is not shared any more.';
    return;
  }
  if (answer.status === 200) {
    const picture = URL.createObjectURL(await answer.blob());
    // Frees the picture before, which the browser would otherwise keep in memory.
    URL.revokeObjectURL(screen.src);
    screen.src = picture;
    sequence = answer.headers.get('x-sequence') ?? '';
    screen.hidden = false;
    message.hidden = true;
  }
  setTimeout(follow, ASK_EVERY_MS);
}

/**
 * A failed connection is tried again, unlike a refusal.
 */
const follow = () => void show().catch(() => setTimeout(follow, ASK_EVERY_MS));
follow();
