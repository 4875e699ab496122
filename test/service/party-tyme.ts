/*
 * Registers routes for a settings page, a sign-in, a song search and a player page that leads to
 * the video. Signing in yields a token, which the questions about configuration and songs use up
 * and the player page merely checks. The returned object is also the state that the routes read
 * while answering, so a test changes their behaviour by setting its fields. The video's path is
 * registered when the player page is asked for, not before.
 */
import { json, type Question } from './exchange.ts';
import type { Service } from './service.ts';

export interface PartyTymeSong {
  readonly id: string;
  readonly name: string;
  readonly artist: string;
}

/** The consumer streaming service with one account, and one video for all of its songs. */
export interface PartyTymeService {
  readonly login: { readonly username: string; password: string };
  /** For the application's deployment. */
  readonly places: {
    readonly siteOrigin: string;
    readonly apiOrigin: string;
    readonly videoOrigins: readonly string[];
  };
  /** Where the video of a song lies. */
  videoPath(id: string): string;
  permissions: string;
  /** Every session ends. */
  forgetSessions(): void;
  /** So many are answered before a new session ends by itself. */
  questionsInSession: number;
  /** Another recording takes the place of each. */
  edition: number;
  /** The service has trouble with these, and says so as if the session had ended. */
  readonly broken: Set<string>;
}

const ENCODED_TWICE = (text: string) => new URLSearchParams({ text }).toString().slice('text='.length);

export function answerAsPartyTyme(
  service: Service,
  songs: readonly PartyTymeSong[],
  video: Uint8Array,
): PartyTymeService {
  const { origin } = service;
  const sessions = new Map<string, number>();
  let signIns = 0;
  const stand: PartyTymeService = {
    login: { username: 'ana+party@example.com', password: 'pa ss:wörd' },
    places: { siteOrigin: origin, apiOrigin: origin, videoOrigins: [origin, origin] },
    // The edition is read at each call, so raising it from 1 to 2 gives the same song a new path.
    videoPath: (id) =>
      `/p/513551/sp/51355100/playManifest/entryId/${id}_${stand.edition}/format/url/protocol/https/v/a.mp4`,
    permissions: 'BASIC, PR',
    forgetSessions: () => sessions.clear(),
    questionsInSession: Number.POSITIVE_INFINITY,
    edition: 1,
    broken: new Set(),
  };

  const settings = { codesbasePublic: { options: { api: origin, version: '12.0', cs_auth_token: 'client' } } };
  const page = `<script type="application/json" data-drupal-selector="drupal-settings-json">${JSON.stringify(settings)}</script>`;
  service.answer('/', { status: 200, type: 'text/html', content: `<html><head>${page}</head></html>` });

  const form = ({ body }: Question) => Object.fromEntries(new URLSearchParams(body));
  const inSession = (answer: (fields: Readonly<Record<string, string>>) => unknown) => (question: Question) => {
    const fields = form(question);
    const { auth_token: session = '' } = fields;
    // With 2 questions allowed, the first leaves 1, the second is still answered but deletes the
    // session, and the third finds 0. Infinity less one stays infinite, so by default a session
    // doesn't run out.
    const left = sessions.get(session) ?? 0;
    if (left > 1) sessions.set(session, left - 1);
    else sessions.delete(session);
    // An ended session is told by an `error` field in a 200, not by a status.
    return left > 0 ? json(answer(fields)) : json({ error: 'Not signed in' });
  };
  service.answer('/authenticate', (question) => {
    const { username, password } = form(question);
    const { login } = stand;
    if (username !== ENCODED_TWICE(login.username) || password !== ENCODED_TWICE(login.password)) {
      return json({ error: 'Wrong' });
    }
    signIns += 1;
    // The limit is copied into the session here, so a later change affects new sessions only.
    sessions.set(`session-${signIns}`, stand.questionsInSession);
    return json({ auth_token: `session-${signIns}` });
  });
  service.answer(
    '/getconfiguration',
    inSession(() => ({ objects: [{ type: 'user', user_permission: stand.permissions }] })),
  );
  service.answer(
    '/search',
    inSession(({ id, key = '' }) => {
      // Only a lookup by id fails so; a search by words still lists the song. The question has
      // already been counted against the session.
      if (id !== undefined && stand.broken.has(id)) return { error: 'Try later' };
      // An id must match exactly, while words may stand anywhere in the name, and an empty key
      // finds all songs.
      const found = songs.filter((song) =>
        id === undefined ? song.name.toLowerCase().includes(key.toLowerCase()) : song.id === id,
      );
      return {
        objects: found.map((song) => ({
          type: 'video',
          id: song.id,
          name: song.name,
          short_description: `Made Popular By ${song.artist}`,
          duration: '215',
          drm: 'false',
        })),
      };
    }),
  );
  service.answer('/embeddedVideoPlayer', ({ search }) => {
    const id = search.get('id') ?? '';
    if (!sessions.has(search.get('auth_token') ?? '')) return json({}, 401);
    service.answer(stand.videoPath(id), { status: 200, type: 'video/mp4', content: video });
    // Routes are found by the path alone, so the changing query gives a new address for the same
    // video.
    const address = `${origin}${stand.videoPath(id)}?until=${Date.now()}`;
    const content = `<script>playerSources.progressive = [ { url: "${address}", mimetype: "video/mp4" } ];</script>`;
    return { status: 200, type: 'text/html', content };
  });
  return stand;
}
