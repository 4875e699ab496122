/*
 * Reads a song's rating and holds the host's unsaved choice beside it. The vote shown is the
 * choice, or the saved vote until there is one; save sends it and takes the reply as the new
 * answer, from which the remark is worded.
 */
import { useEffect, useState } from 'react';
import type { RatingAnswer } from '../../../../../src/bridges/song-ratings.ts';
import { useHost } from '../../host/host.ts';
import { RATING_TROUBLES } from '../rating-texts.ts';

export interface HostRating {
  /** From 1 to 10; null: none. */
  readonly vote: number | null;
  readonly canVote: boolean;
  /** What everybody thinks of the song, or why nobody knows it. */
  readonly remark: string;
  choose(vote: number | null): void;
  /** Fails with its sentence. */
  save(): Promise<void>;
}

/** How the host rates a song. His choice counts once it is saved. */
export function useHostRating(versionId: string): HostRating {
  const { bridge } = useHost();
  const [answer, setAnswer] = useState<RatingAnswer | null>(null);
  // Undefined: nothing chosen yet. Null is a choice too: with 7 saved, choosing null makes the
  // vote null, and save sends that.
  const [chosen, setChosen] = useState<number | null>();
  useEffect(() => {
    // Cleared when the song changes or the component unmounts, so a late reply for another song is
    // dropped.
    let isWanted = true;
    const take = (rating: RatingAnswer) => isWanted && setAnswer(rating);
    bridge.getSongRating(versionId).then(take, () => take({ status: 'unavailable' }));
    return () => {
      isWanted = false;
    };
  }, [bridge, versionId]);

  const saved = answer?.status === 'ready' ? answer.rating.ownVote : null;
  const vote = chosen === undefined ? saved : chosen;
  return {
    vote,
    canVote: answer?.status === 'ready' && answer.canVote,
    remark: remarkOf(answer),
    choose: setChosen,
    async save() {
      if (vote === saved) return;
      const rated = await bridge.rateSong(versionId, vote);
      // The answer and the choice stay as they were, so save can be tried again.
      if (rated.status !== 'ready') throw new Error(RATING_TROUBLES[rated.status]);
      setAnswer(rated);
    },
  };
}

function remarkOf(answer: RatingAnswer | null): string {
  if (answer === null) return 'Reading ratings…';
  if (answer.status !== 'ready') return RATING_TROUBLES[answer.status];
  const { average, count } = answer.rating;
  if (average === null) return 'Nobody has rated this song yet.';
  // At most one decimal: 7.26 reads 7.3 in an English locale, and 7 stays 7.
  const stars = average.toLocaleString(undefined, { maximumFractionDigits: 1 });
  return `Average ${stars} of 10 · ${count.toLocaleString()} ${count === 1 ? 'rating' : 'ratings'}`;
}
