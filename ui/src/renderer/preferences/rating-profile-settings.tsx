/*
 * Lets the host pick, drop and test the profile file used for rating songs. The path lives in the
 * preferences draft, so picking or dropping a file changes only that draft, while a check asks the
 * bridge about the drafted path at once. One work state disables the three action buttons during a
 * choice or a check, so that the two don't overlap.
 */
import { useState } from 'react';
import type { RatingProfileStatus } from '../../../../src/bridges/song-ratings.ts';
import { HelpButton } from '../../components/help-button.tsx';
import { Note, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { RATING_TROUBLES } from '../library/rating-texts.ts';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow } from './rows.tsx';

/** Who may vote for songs that everybody can have. */
export function RatingProfileSettings() {
  const { bridge } = useHost();
  const { draft, change } = usePreferences();
  const file = draft.ratingProfileConfigFile;
  // Says which of the two runs, since each has a button text of its own; null means that neither
  // does.
  const [work, setWork] = useState<'choosing' | 'checking' | null>(null);
  /** Of the profile that was checked last. */
  const [checked, setChecked] = useState<{ readonly file: string; readonly result: RatingProfileStatus } | null>(null);
  // An answer counts only for the path it was given for. If a.json was checked and the draft then
  // turns to b.json or to an empty path, the old answer disappears without having to be cleared.
  const result = checked?.file === file ? checked.result : null;

  const choose = async () => {
    setWork('choosing');
    setChecked(null);
    try {
      const chosen = await bridge.chooseRatingProfile();
      // Null leaves the draft as it was.
      if (chosen !== null) change({ ratingProfileConfigFile: chosen });
    } catch {
      // A failed choice changes no path, so the trouble is filed under the current one and passes
      // the comparison above.
      setChecked({ file, result: { status: 'configuration-error' } });
    }
    setWork(null);
  };
  // Also a choice that isn't saved yet can be tried.
  const check = async () => {
    setWork('checking');
    setChecked(null);
    // A rejected call becomes an ordinary status, so the buttons are always released below.
    const answer = await bridge.ratingProfileStatus(file).catch(() => ({ status: 'unavailable' }) as const);
    setChecked({ file, result: answer });
    setWork(null);
  };
  return (
    <>
      <ButtonRow>
        <SteadyButton
          disabled={work !== null}
          tip={file || 'Choose a private host voting profile.'}
          onClick={() => void choose()}
        >
          {work === 'choosing'
            ? 'Choosing…'
            : file
              ? `Profile: ${file.split(/[\\/]/).at(-1)}`
              : 'Choose Host Rating Profile…'}
        </SteadyButton>
        <HelpButton
          label="Host rating profile help"
          text="Community ratings use 1–10 stars. A dedicated host voting profile lets this host submit a rating. Save preferences to apply the selected profile. Keep the voting token private."
        />
        <SteadyButton disabled={work !== null || file === ''} onClick={() => change({ ratingProfileConfigFile: '' })}>
          Use Default Profile
        </SteadyButton>
        <HelpButton
          label="Default rating profile help"
          text="Use rating-connection.json in the app data folder if it exists. Otherwise community ratings are read-only."
        />
        <SteadyButton disabled={work !== null} onClick={() => void check()}>
          {work === 'checking' ? 'Checking…' : 'Check Rating Profile'}
        </SteadyButton>
      </ButtonRow>
      {result?.status === 'ready' && (
        <Note role="status">
          {result.canVote
            ? 'Host voting profile connected. You can set or clear Your host rating.'
            : 'Public aggregate ratings connected. No host voter profile is configured, so voting is unavailable.'}
        </Note>
      )}
      <Problem>{result && result.status !== 'ready' ? RATING_TROUBLES[result.status] : ''}</Problem>
    </>
  );
}
