import { hasControlCharacters } from './control-characters.ts';
import { Refusal } from './refusal.ts';

export const MAX_YOUTUBE_CHANNELS = 1000;

const HOSTS: ReadonlySet<string> = new Set(['youtube.com', 'www.youtube.com', 'm.youtube.com']);
const CHANNEL_ID = /^UC[\w-]{22}$/;
const HANDLE = /^@[\p{L}\p{N}\p{M}._\-\u00b7\u0387]{1,30}$/u;
const CHANNEL_PATH = /^\/(?:channel\/([^/]+)|(@[^/]+))(?:\/(?:videos|featured|shorts|streams|playlists))?\/?$/;

/** The one form of a channel's identity, from its id, its @handle or the address of its page. */
export function normalizeYouTubeChannel(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > 512 || hasControlCharacters(value)) return null;
  const text = value.trim();
  if (CHANNEL_ID.test(text)) return text;
  const handle = text.normalize('NFKC');
  if (HANDLE.test(handle)) return handle.toLowerCase();
  const identity = identityInAddress(text);
  return identity === null ? null : normalizeYouTubeChannel(identity);
}

function identityInAddress(text: string): string | null {
  const url = URL.parse(text);
  if (url === null || url.protocol !== 'https:' || !HOSTS.has(url.hostname)) return null;
  if (url.username || url.password || url.search || url.hash || namesPort(text)) return null;
  if (/%2f|%5c/i.test(url.pathname)) return null;
  const path = CHANNEL_PATH.exec(decodedPath(url.pathname) ?? '');
  return path?.[1] ?? path?.[2] ?? null;
}

/** A parsed address no longer shows the port when it is the usual one. */
function namesPort(text: string): boolean {
  return /^https:[/\\]*[^/\\?#]*:/i.test(text);
}

function decodedPath(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}

/** A host's list of channels in their one form. Refuses a list that is too long, unclear or repeats a channel. */
export function parseYouTubeChannels(value: unknown): string[] {
  if (!Array.isArray(value) || value.length > MAX_YOUTUBE_CHANNELS) {
    throw new Refusal('Use an array of at most 1000 YouTube channel IDs or @handles.');
  }
  const channels = new Set<string>();
  for (const entry of value) {
    const channel = normalizeYouTubeChannel(entry);
    if (channel === null) {
      throw new Refusal(
        'Invalid YouTube channel: use a UC channel ID, @handle or canonical HTTPS channel URL. Display names and legacy user URLs are not stable identities.',
      );
    }
    if (channels.has(channel)) throw new Refusal('Duplicate YouTube channel ID or @handle.');
    channels.add(channel);
  }
  return [...channels];
}
