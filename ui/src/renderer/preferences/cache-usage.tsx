/*
 * Shows how much saved media the cache holds and lets the host ask again. The answer passes
 * through three states: being read, read, or null for a failure, and each has its own text. The
 * refresh raises a counter, which makes the effect ask once more.
 */
import { useCallback, useEffect, useState } from 'react';
import type { CacheUsage as Usage } from '../../../../src/bridges/youtube-downloads.ts';
import { formatFileSize } from '../../components/byte-size.ts';
import { Note, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { ButtonRow, RowGroup } from './rows.tsx';

/** Null: it could not be read. */
type Answer = Usage | null | 'reading';

export function CacheUsage() {
  const { cacheUsage } = useHost().bridge.youtubeDownloads;
  const [answer, setAnswer] = useState<Answer>('reading');
  const [reading, setReading] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each further reading asks again.
  useEffect(() => {
    // Belongs to one request: after unmounting or a further request its answer is ignored, so a
    // late one can't overwrite a newer.
    let isWanted = true;
    cacheUsage().then(
      (usage) => isWanted && setAnswer(usage),
      () => isWanted && setAnswer(null),
    );
    return () => {
      isWanted = false;
    };
  }, [cacheUsage, reading]);
  const refresh = useCallback(() => {
    // Disables the button at once and replaces the old figures with the waiting text.
    setAnswer('reading');
    setReading((count) => count + 1);
  }, []);
  return (
    <RowGroup
      title="Saved media cache"
      help={[
        'Saved media cache usage help',
        'Includes saved YouTube and Karaoke Nerds videos, Party Tyme videos, and KaraFun lyric kits at the current cache locations. Temporary files and imported library files are excluded.',
      ]}
    >
      <ButtonRow>
        <SteadyButton disabled={answer === 'reading'} onClick={refresh}>
          Refresh usage
        </SteadyButton>
        {answer !== null && (
          <Note role="status">{answer === 'reading' ? 'Checking cache usage…' : usageText(answer)}</Note>
        )}
        <Problem>{answer === null ? 'Cache usage is unavailable.' : ''}</Problem>
      </ButtonRow>
    </RowGroup>
  );
}

/**
 * Parts that don't apply turn into false and are filtered out. One video, no kits and a full count
 * give the size and “1 video”; no videos still read “0 videos”, while a count of no kits is left
 * out.
 */
function usageText({ bytes, videos, lyricKits, partial }: Usage): string {
  return [
    formatFileSize(bytes),
    videos === 1 ? '1 video' : `${videos} videos`,
    lyricKits > 0 && (lyricKits === 1 ? '1 KaraFun kit' : `${lyricKits} KaraFun kits`),
    partial && 'Partial count',
  ]
    .filter(Boolean)
    .join(' · ');
}
