/*
 * Turns a link and a few facts from outside into a library version, or into a refusal with a
 * sentence for the host. The input is checked first, then the source setting and the blacklist,
 * then the video id. A video that the library already has is answered with its existing version;
 * otherwise a new one goes into the show state through `perform`. No download starts here.
 */
import { randomUUID } from 'node:crypto';
import type { AddYouTubeResult } from '../../../../bridges/youtube-downloads.ts';
import { catalogRecording, isCatalogRequestTrack } from '../../../../domain/library/catalog-recording.ts';
import { isLine, isName } from '../../../../domain/settings/admissible.ts';
import { blacklistOf, isVersionAllowed } from '../../../../domain/show/allowed-versions.ts';
import { isBrandSlug, youtubeIdentity } from '../../../../domain/songs/streaming-source.ts';
import { isRecord } from '../../../../shared/record.ts';
import type { Running } from '../../../running.ts';
import { refused } from '../../../show/failure-answer.ts';

const isTitle = isName(500);
const isArtist = isLine(500);

/** Adds a video to the library by its link. It is downloaded once somebody wishes for it. */
export function addVideo({ state, settings, shuttingDown, perform }: Running, input: unknown): AddYouTubeResult {
  // Anything that isn't a record becomes an empty one and fails the title check. `brandSlug` is
  // taken out by name, so that an inadmissible one can't slip back in through `others`.
  const { url, title, artist, discoveryOrigin, brandSlug, ...others } = isRecord(input) ? input : {};
  if (shuttingDown || !isTitle(title) || !isArtist(artist)) return refused('Enter a song title and optional artist.');
  if (discoveryOrigin !== undefined && discoveryOrigin !== 'karaokenerds') return refused('Invalid discovery source.');
  if (discoveryOrigin && !settings.sourceVisibility.karaokenerds) {
    return refused('Karaoke Nerds search is disabled in Sources.');
  }
  if (blacklistOf(settings).isBlocked({ title, artist })) {
    return refused('This song or artist is blacklisted in Preferences.');
  }
  const videoId = youtubeIdentity(url);
  if (videoId === null) return refused('Enter a valid YouTube video link or ID.');

  // Compared by video id, not by link, so another spelling of the same link finds the same
  // version.
  const known = state.versions.find(({ source }) => source?.provider === 'youtube' && source.videoId === videoId);
  if (known) {
    return isVersionAllowed(state, known.id, settings)
      ? { ok: true, versionId: known.id, notice: 'Already in your library. Video downloads when queued.' }
      : refused('This recording is unavailable under the current show policy.');
  }
  const facts = { youtubeId: videoId, title, artist, ...(isBrandSlug(brandSlug) && { brandSlug }) };
  // The checked facts come last and win over entries of the same name in `others`.
  const track = { ...others, ...facts };
  // Extras count only for catalog songs, and only as a whole: with the brand code `../ODD` the
  // track is refused and the bare facts are used.
  const version = discoveryOrigin
    ? catalogRecording(isCatalogRequestTrack(track) ? track : facts, randomUUID(), discoveryOrigin)
    : catalogRecording(facts, randomUUID(), 'youtube');
  const outcome = perform({ type: 'addVersion', version }, 'host');
  if (!outcome.ok) return refused(outcome.message);
  const notice = 'Added to your library. Video downloads when queued, or choose Download Video to save it now.';
  return { ok: true, versionId: version.id, notice };
}
