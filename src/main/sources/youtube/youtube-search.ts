import { createHash, randomUUID } from 'node:crypto';
import { type FoundVideos, karaokeQuery, MOST_VIDEOS, readVideoSearch } from '../../../catalog/youtube/video-search.ts';
import { catalogRecording } from '../../../domain/library/catalog-recording.ts';
import type { CatalogRequestTrack, YouTubeSearchResult, YouTubeSong } from '../../../domain/library/online-songs.ts';
import { validProviderQuery } from '../../../domain/settings/provider-query.ts';
import type { Settings } from '../../../domain/settings/settings.ts';
import type { ShowPolicy } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { ProgramError, readProgramOutput } from '../../../machine/run-program.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { remembered } from '../../../shared/remembered.ts';
import { findYtDlp } from '../../programs/yt-dlp-launch.ts';
import { managedYtDlpOptions, ytDlpEnvironment } from '../../programs/yt-dlp-program.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';

const LONGEST_SEARCH_MS = 25_000;
const LARGEST_ANSWER = 2 * 1024 * 1024;
/** For options that yt-dlp doesn't know: it is too old. */
const WRONG_OPTIONS = 2;

const TROUBLES = {
  disabled: 'YouTube search is disabled in Preferences.',
  'invalid-input': 'Enter 2–200 characters to search YouTube karaoke.',
  'configuration-error':
    'Add approved UC channel IDs or @handles, or import a subscriptions export before searching approved channels only.',
  'dependency-missing':
    'YouTube search needs yt-dlp. Check the selected build or prepare it in Preferences → Caching & Filesystem.',
  unavailable: 'YouTube search is unavailable. Try again later; other sources remain available.',
  'invalid-response': 'YouTube returned incomplete or invalid metadata. Update yt-dlp and try again.',
  'timed-out': 'YouTube search timed out. Try a more specific query or check the connection.',
  cancelled: 'The search or host configuration changed. Search again.',
};
const HIDDEN =
  'YouTube results are hidden by the show policy because these videos have not been approved for this show.';

type Trouble = keyof typeof TROUBLES;

const UNWANTED: readonly Trouble[] = ['disabled', 'invalid-input', 'configuration-error'];

/** The host's last search, as long as its songs may be asked for. */
interface LastSearch {
  readonly id: string;
  readonly basis: string;
  readonly songs: readonly YouTubeSong[];
}

/** Looks for karaoke on YouTube, for the host and for his guests. */
export class YouTubeSearch {
  readonly #running: Running;
  readonly #services: Uses<'mediaTools'>;
  #searching = new AbortController();
  #last: LastSearch | null = null;

  constructor(running: Running, services: Uses<'mediaTools'>) {
    this.#running = running;
    this.#services = services;
  }

  /** Another text whenever guests may find something else. */
  get generation(): string {
    return this.#basisWith(withoutBlacklists(this.#running.settings));
  }

  /** For the host. Ends his search before it, whose songs can no longer be asked for. */
  async search(query: unknown): Promise<YouTubeSearchResult> {
    this.cancel();
    const { settings } = this.#running;
    const basis = this.#basisWith(settings);
    const found = await this.#find(query, this.#searching.signal, (wanted) => wanted);
    if (typeof found === 'string') {
      const message = found === 'unavailable' && isClosed(this.#running.state.policy) ? HIDDEN : TROUBLES[found];
      return { status: found, searchId: null, songs: [], message };
    }
    const { songs, examined } = found;
    this.#last = { id: randomUUID(), basis, songs };
    const message = `${songs.length} karaoke candidates from ${examined} YouTube search results. Check the original title and channel before queueing.`;
    return { status: 'ok', searchId: this.#last.id, songs, message };
  }

  /** Ends the host's search. What it has found can no longer be asked for. */
  cancel(): void {
    this.#searching.abort();
    this.#searching = new AbortController();
    this.#last = null;
  }

  shutdown(): void {
    this.cancel();
  }

  /** What the host's last search knows of a video. Null: another search, or other preferences, have taken its place. */
  track(searchId: unknown, videoId: unknown): CatalogRequestTrack | null {
    const last = this.#last;
    if (last?.id !== searchId || last?.basis !== this.#basisWith(this.#running.settings)) return null;
    const song = last.songs.find((found) => found.videoId === videoId);
    if (!song) return null;
    const { title, artist, dateAdded } = song;
    return { youtubeId: song.videoId, title, artist: artist ?? '', ...(dateAdded !== undefined && { dateAdded }) };
  }

  version(searchId: string, videoId: string, id: string): LibraryVersion | null {
    const track = this.track(searchId, videoId);
    return track && catalogRecording(track, id, 'youtube');
  }

  /**
   * With those on a blacklist, which may change at any time. The host's search goes on, and guests never ask for one of its
   * songs. Refuses when there is trouble: nothing is found only where there is nothing, or the host wants nothing of it.
   */
  async songsForGuests(query: string, signal: AbortSignal): Promise<readonly YouTubeSong[]> {
    const found = await this.#find(query, signal, withoutBlacklists);
    if (typeof found !== 'string') return found.songs;
    if (UNWANTED.includes(found) || isClosed(this.#running.state.policy)) return [];
    throw new Refusal(TROUBLES[found]);
  }

  #basisWith(settings: Settings): string {
    return `${basisOf(settings)}${isClosed(this.#running.state.policy) ? ', closed' : ''}`;
  }

  /** `wishesIn`: what of the settings holds for this search. */
  async #find(
    query: unknown,
    cancelled: AbortSignal,
    wishesIn: (settings: Settings) => Settings,
  ): Promise<FoundVideos | Trouble> {
    const { state, shuttingDown } = this.#running;
    const settings = wishesIn(this.#running.settings);
    if (!settings.youtubeSearchEnabled || !settings.sourceVisibility.youtube) return 'disabled';
    if (!validProviderQuery(query)) return 'invalid-input';
    if (shuttingDown || isClosed(state.policy)) return 'unavailable';
    if (settings.youtubeSearchMode === 'approved-channels' && settings.youtubeApprovedChannels.length === 0) {
      return 'configuration-error';
    }
    const basis = this.#basisWith(settings);
    const tooLong = AbortSignal.timeout(LONGEST_SEARCH_MS);
    const signal = AbortSignal.any([cancelled, tooLong]);
    try {
      // Whoever asked hears of the end at once, and not only when the program has ended, too.
      const answer = parsedJson(await beforeAbort(this.#ask(query, signal), signal));
      if (basis !== this.#basisWith(wishesIn(this.#running.settings))) return 'cancelled';
      return readVideoSearch(answer, settings) ?? 'invalid-response';
    } catch (error) {
      if (cancelled.aborted) return 'cancelled';
      return tooLong.aborted ? 'timed-out' : troubleOf(error);
    }
  }

  async #ask(query: string, signal: AbortSignal): Promise<string> {
    const { program, runtime } = await findYtDlp(this.#running, this.#services);
    return await readProgramOutput(
      {
        program,
        arguments: [...OPTIONS, ...runtimeOptions(runtime), '--', `ytsearch${MOST_VIDEOS}:${karaokeQuery(query)}`],
        environment: ytDlpEnvironment(runtime !== null) ?? null,
        folder: null,
        // The song that plays comes first.
        priority: 'lowest',
        longestMs: LONGEST_SEARCH_MS,
        signal,
      },
      LARGEST_ANSWER,
    );
  }
}

/** Guests ask for it again and again, and the lists may be long. */
const basisOf = remembered((settings: Settings): string =>
  createHash('sha256')
    .update(
      JSON.stringify([
        settings.youtubeSearchEnabled && settings.sourceVisibility.youtube,
        settings.youtubeSearchMode,
        settings.youtubeApprovedChannels,
        settings.youtubeBlockedChannels,
        settings.songBlacklist,
        settings.artistBlacklist,
        settings.ytDlpExecutable,
        settings.ytDlpChannel,
      ]),
    )
    .digest('hex'),
);

/** What is on them is kept from guests whenever they look. */
const withoutBlacklists = remembered(
  (settings: Settings): Settings => ({ ...settings, songBlacklist: [], artistBlacklist: [] }),
);

/** Nothing of the host's own, and nothing that stays: one answer, and no second try. */
const OPTIONS = [
  ...['--ignore-config', '--no-plugin-dirs', '--no-cache-dir', '--no-progress', '--no-warnings'],
  ...['--skip-download', '--flat-playlist', '--dump-single-json', '--no-mark-watched'],
  ...['--playlist-end', String(MOST_VIDEOS), '--socket-timeout', '10', '--retries', '0', '--extractor-retries', '0'],
];

const runtimeOptions = (runtime: string | null): readonly string[] =>
  runtime === null ? ['--no-remote-components', '--no-js-runtimes'] : managedYtDlpOptions(runtime);

/** Nobody has looked at what is on YouTube: it isn't for a show that allows only some songs. */
const isClosed = ({ ageRestricted, includeVersionIds }: ShowPolicy): boolean =>
  ageRestricted || includeVersionIds !== null;

function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

function troubleOf(error: unknown): Trouble {
  if (error instanceof Refusal) return 'dependency-missing';
  if (!(error instanceof ProgramError)) throw error;
  const { reason, cause } = error;
  if (reason === 'output') return 'invalid-response';
  return reason === 'not-started' || cause === WRONG_OPTIONS ? 'dependency-missing' : 'unavailable';
}
