/*
 * Looks up ratings of recordings at the service and sends the host's own vote. Both exported
 * functions go through `ask`, which makes the request and hands the decoded reply to the caller's
 * check. A check that gives null becomes "invalid-response", and other failures come back as a
 * trouble word too, so callers tell success from failure by the type of the result.
 */
import type { RecordingKey } from '../../domain/songs/recording-key.ts';
import { parseSongRating, type SongRating } from '../../domain/songs/song-rating.ts';
import { askService } from '../../machine/ask-service.ts';
import { troubleOf } from '../../machine/service-trouble.ts';
import { isRecord } from '../../shared/record.ts';
import type { CatalogProfile } from './catalog-profile.ts';
import { type SharedTrouble, troubleOfReply } from './shared-client.ts';

/**
 * The limit for the whole exchange; no separate limit for silence is set below.
 */
const LONGEST_MS = 10_000;
const LARGEST_REPLY = 128 * 1024;

/** What everybody thinks of these recordings, one rating for each, in any order. */
export function lookUpRatings(
  profile: CatalogProfile,
  recordingKeys: readonly RecordingKey[],
): Promise<readonly SongRating[] | SharedTrouble> {
  return ask(profile, 'POST', '/lookup', { recordingKeys }, (reply) => {
    const items = isRecord(reply) && Array.isArray(reply.items) ? reply.items : null;
    const ratings = items?.map(parseSongRating).filter((rating) => rating !== null) ?? [];
    const isWhole = items?.length === recordingKeys.length && ratings.length === items.length;
    // Equal counts aren't enough: for keys A, B and C, a reply with A, A and B has three items but
    // lacks C, and is refused. No keys and an empty list of items pass.
    const areWanted = recordingKeys.every((key) => ratings.some(({ recordingKey }) => recordingKey === key));
    // Who can't vote has no vote.
    const areOurs = profile.token !== null || ratings.every(({ ownVote }) => ownVote === null);
    return isWhole && areWanted && areOurs ? ratings : null;
  });
}

/** Null takes the host's vote back. Only a profile with a token may vote. */
export function shareVote(
  profile: CatalogProfile,
  recordingKey: RecordingKey,
  value: number | null,
): Promise<SongRating | SharedTrouble> {
  return ask(profile, 'PUT', '/vote', { recordingKey, value }, (reply) => {
    const rating = parseSongRating(reply);
    // The reply has to repeat the recording and the vote just sent. After a vote is taken back,
    // `ownVote` must therefore be null.
    return rating?.recordingKey === recordingKey && rating.ownVote === value ? rating : null;
  });
}

async function ask<Answer extends object>(
  { origin, token }: CatalogProfile,
  method: 'POST' | 'PUT',
  path: string,
  body: object,
  parse: (reply: unknown) => Answer | null,
): Promise<Answer | SharedTrouble> {
  try {
    // `await using` disposes of the reply on each way out of the block, also when the status isn't
    // 200 or parsing throws.
    await using reply = await askService({
      address: `${origin}/v1/ratings${path}`,
      method,
      headers: {
        accept: 'application/json',
        'content-type': 'application/json',
        ...(token !== null && { authorization: `Bearer ${token}` }),
      },
      body: JSON.stringify(body),
      longestMs: LONGEST_MS,
      longestSilenceMs: null,
      signal: null,
      redirects: null,
    });
    if (reply.status !== 200) return troubleOfReply(reply.status);
    return parse(await reply.json({ types: ['application/json'], largest: LARGEST_REPLY })) ?? 'invalid-response';
  } catch (error) {
    return troubleOf(error);
  }
}
