/*
 * Edits which YouTube channels a search draws on: the search mode, a trusted list and a blocked
 * list, all held in the preferences draft. Subscriptions can be imported through the bridge, which
 * adds their channels to the trusted list in the draft. The import runs as an action, whose
 * message appears as a status when it succeeds and as a problem when it fails. Imported channels
 * take effect only when the preferences are saved.
 */
import { HelpButton } from '../../components/help-button.tsx';
import { Note, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { Choice, LinesPreference } from './draft-rows.tsx';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow } from './rows.tsx';

/** Whose videos a search on YouTube shows. */
export function YouTubeChannelSettings() {
  const { importSubscriptions } = useHost().bridge.youtubeSearch;
  const { draft, change } = usePreferences();
  const { busy, message, hasFailed, run } = useAction();

  // Returns the text to show on success, which the button's second argument to run passes on
  // unchanged. An error thrown here is left for run to report.
  const importChannels = async () => {
    const subscriptions = await importSubscriptions();
    // Without an answer there is nothing to add, and the empty text keeps the status note from
    // appearing.
    if (!subscriptions) return '';
    const { channels, ignored } = subscriptions;
    // Existing entries come first and keep their order: A and B with B and C imported give A, B,
    // C. Entries are compared as exact text, so a handle and an ID of the same channel both stay.
    change({ youtubeApprovedChannels: [...new Set([...draft.youtubeApprovedChannels, ...channels])] });
    // Counts the channels in the file, including those that were already on the list. In the
    // example above it says 2, although only C is new.
    return `${channels.length} subscription channel IDs imported; ${ignored} unsupported rows ignored. Save preferences to apply.`;
  };
  return (
    <>
      <Choice
        of="youtubeSearchMode"
        label="Channels to search"
        help={[
          'YouTube channel filtering help',
          'Melvane always looks for karaoke videos. Search recognized karaoke channels plus your trusted channels, or restrict results to your own list.',
        ]}
        wide
        choices={[
          ['karaoke-channels', 'Recognized karaoke channels and trusted channels'],
          ['approved-channels', 'Trusted channels only'],
        ]}
      />
      <LinesPreference
        of="youtubeApprovedChannels"
        label="Trusted YouTube channels (1-per-line)"
        help={[
          'Trusted YouTube channels help',
          'List channels you trust for karaoke. Use a stable channel ID, @handle or channel URL. Melvane still checks video titles and skips live, restricted and unusually short or long videos.',
        ]}
        placeholder="UC channel ID, @handle, or canonical channel URL"
      />
      <LinesPreference
        of="youtubeBlockedChannels"
        label="Blocked YouTube channels (1-per-line)"
        help={[
          'Blocked YouTube channels help',
          'Blocked channels override your trusted list. Prefer stable UC channel IDs or enter @handles. Live and restricted videos and videos outside 45 seconds to 30 minutes are omitted.',
        ]}
        placeholder="UC channel ID or @handle"
      />
      <ButtonRow>
        <SteadyButton disabled={busy} onClick={() => void run(importChannels, (imported) => imported)}>
          Import Google Takeout Subscriptions…
        </SteadyButton>
        <HelpButton
          info
          label="Import subscriptions help"
          text="Export your YouTube subscriptions as CSV or JSON from Google Takeout. The imported channels are added to your trusted list when you save."
        />
      </ButtonRow>
      {message && !hasFailed && <Note role="status">{message}</Note>}
      <Problem>{hasFailed ? message : ''}</Problem>
    </>
  );
}
