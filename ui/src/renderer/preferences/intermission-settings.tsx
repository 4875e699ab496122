/*
 * Sets what the singer display shows between songs; all three switches edit the preferences draft.
 */
import { Note } from '../../components/signs.tsx';
import { Switch } from './draft-rows.tsx';
import { usePreferences } from './preferences-context.ts';
import { RowGroup } from './rows.tsx';

/** What the singer display shows between songs. */
export function IntermissionSettings() {
  const { draft } = usePreferences();
  // Follows the unsaved draft, so the two totals are disabled as soon as the full queue is
  // switched off. Their own values stay in the draft and return with it.
  const hidden = !draft.showQueueBetweenSongs;
  return (
    <RowGroup title="Between songs">
      <Switch
        of="showQueueBetweenSongs"
        label="Show the full queue between songs"
        help={[
          'Between songs help',
          'Browse pages with the Left and Right arrow keys while the Singer Display has focus.',
        ]}
      />
      <Switch of="showIntermissionPoints" label="Show points" disabled={hidden} />
      <Switch of="showIntermissionSongsSung" label="Show songs sung" disabled={hidden} />
      <Note>Singer-screen sharing mirrors this view, including any totals you enable here.</Note>
    </RowGroup>
  );
}
