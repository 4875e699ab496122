/** By this name YouTube knows which application shows its videos. Nothing lies at the address: we answer for it. */
export const PLAYER_ADDRESS = 'https://com.tarnwick.melvane/';

const YOUTUBE = 'https://www.youtube.com';
const HOSTS: readonly string[] = ['youtube.com', 'www.youtube.com', 'm.youtube.com', 'youtu.be'];

/** The page around YouTube's own player. */
export function playerPage(videoId: string): string {
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="referrer" content="strict-origin-when-cross-origin">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; frame-src ${YOUTUBE}; base-uri 'none'; form-action 'none'">
<title>YouTube Player</title>
<style>
html, body { height: 100%; margin: 0; }
body { display: flex; flex-direction: column; background: #080b14; color: #e8ebf5; font: 13px system-ui, sans-serif; }
p { margin: 0; padding: 8px 12px; }
iframe { flex: 1; min-height: 200px; border: 0; }
</style>
<p>YouTube player · Plays separately from the show queue using your system audio output. Closing or leaving this window stops playback.</p>
<iframe title="YouTube video player" src="${YOUTUBE}/embed/${videoId}?controls=1&amp;playsinline=1" allow="encrypted-media; picture-in-picture; fullscreen" sandbox="allow-scripts allow-same-origin allow-presentation allow-popups allow-popups-to-escape-sandbox"></iframe>
</html>`;
}

/** Only these leave the player, for the host's own browser. */
export function isYouTubeLink(address: string): boolean {
  const url = URL.parse(address);
  return (
    url !== null &&
    url.protocol === 'https:' &&
    HOSTS.includes(url.hostname) &&
    !url.username &&
    !url.password &&
    url.port === ''
  );
}
