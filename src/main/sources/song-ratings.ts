/*
 * Keeps and fetches song ratings along two paths, chosen by the recording key. Local recordings
 * are read and rated in the store on this computer; others go through `#askAll`, which finds the
 * connection profile, asks the shared service and turns its reply into an answer. Troubles travel
 * as plain strings and come out as a `status`, while an invalid vote is thrown as a `Refusal`.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { RatingAnswer, RatingProfileStatus, RatingTrouble } from '../../bridges/song-ratings.ts';
import { type CatalogProfile, readCatalogProfile } from '../../catalog/community/catalog-profile.ts';
import { lookUpRatings, shareVote } from '../../catalog/community/shared-ratings.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { isLocalRecordingKey, type RecordingKey, recordingKeyFor } from '../../domain/songs/recording-key.ts';
import { type SongRating, validHeartVote } from '../../domain/songs/song-rating.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';

const UNAVAILABLE = { status: 'unavailable' } as const;

/** What the host thinks of his songs, and, of those that aren't files of his own, everybody else. */
export class SongRatings {
  readonly #running: Running;

  constructor(running: Running) {
    this.#running = running;
  }

  async rating(versionId: unknown): Promise<RatingAnswer> {
    const key = this.#keyOf(versionId);
    if (key === null) return UNAVAILABLE;
    if (isLocalRecordingKey(key)) return ownRating(this.#running.store.localSongRatings([key])[0]);
    return this.#askAll(async (profile) => {
      const answer = await lookUpRatings(profile, [key]);
      // One key was asked for, so the first rating is the answer; if there is none, `#askAll`
      // makes it `unavailable`.
      return typeof answer === 'string' ? answer : answer[0];
    });
  }

  /** Null takes the vote back. */
  async rate(versionId: unknown, vote: unknown): Promise<RatingAnswer> {
    if (!validHeartVote(vote)) throw new Refusal('Choose 1–10 stars, or clear the rating.');
    const key = this.#keyOf(versionId);
    if (key === null) return UNAVAILABLE;
    if (isLocalRecordingKey(key)) return ownRating(this.#running.store.rateLocalSong(key, vote));
    // Without a token one can read but not vote, so the vote stops here and nothing is sent.
    return this.#askAll((profile) =>
      profile.token === null ? Promise.resolve('configuration-required' as const) : shareVote(profile, key, vote),
    );
  }

  /** `chosen`: a profile that isn't saved yet; empty for the usual one. */
  async profileStatus(chosen: string): Promise<RatingProfileStatus> {
    const profile = await this.#profile(chosen);
    if (typeof profile === 'string') return { status: profile };
    // Asks with no keys, so a profile can be tried without any song at hand.
    const answer = await lookUpRatings(profile, []);
    return typeof answer === 'string' ? { status: answer } : { status: 'ready', canVote: profile.token !== null };
  }

  #keyOf(versionId: unknown): RecordingKey | null {
    const { state, store } = this.#running;
    const version = typeof versionId === 'string' ? byId.find(state.versions, versionId) : undefined;
    // Null for an id that isn't text or isn't in the show. The fingerprint may be missing, as not
    // each version has a file.
    return version ? recordingKeyFor(version.source, store.media(version.id)?.fingerprint) : null;
  }

  async #askAll(
    ask: (profile: CatalogProfile) => Promise<SongRating | RatingTrouble | undefined>,
  ): Promise<RatingAnswer> {
    // Remembered before the first `await`, to be compared once the answer is there.
    const chosen = this.#running.settings.ratingProfileConfigFile;
    const profile = await this.#profile(chosen);
    if (typeof profile === 'string') return { status: profile };
    const answer = await ask(profile);
    // The host has taken another profile meanwhile.
    if (!answer || chosen !== this.#running.settings.ratingProfileConfigFile) return UNAVAILABLE;
    if (typeof answer === 'string') return { status: answer };
    return { status: 'ready', rating: answer, canVote: profile.token !== null };
  }

  /** Read anew for each question: the host may replace it at any time. */
  async #profile(chosen: string): Promise<CatalogProfile | RatingTrouble> {
    const { profileFolder, deployment } = this.#running;
    const usual = join(profileFolder, 'rating-connection.json');
    // A chosen file goes before the usual one, and if it can't be used the result is
    // `configuration-error`, with no falling back. Without either file the build's own address
    // serves, for reading only.
    const file = chosen || (existsSync(usual) ? usual : null);
    if (file !== null) return (await readCatalogProfile(file)) ?? 'configuration-error';
    return deployment.catalogOrigin === null ? 'unavailable' : { origin: deployment.catalogOrigin, token: null };
  }
}

/**
 * The host may always vote on his own files, so `canVote` needs no token here.
 */
function ownRating(rating: SongRating | undefined): RatingAnswer {
  return rating ? { status: 'ready', rating, canVote: true } : UNAVAILABLE;
}
