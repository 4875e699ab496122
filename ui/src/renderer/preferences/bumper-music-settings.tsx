/*
 * Edits the preferences for automatic bumper music and puts the panel that plays and manages
 * tracks below them. The tracks and the state of the output come from the host through the bridge,
 * the choices from the draft. The answers to the panel's own actions go back through `take`, so
 * both parts show the same info.
 */
import type { BumperBridge } from '../../../../src/bridges/bumpers.ts';
import { Note, Problem } from '../../components/signs.tsx';
import { failureText } from '../host/action-runner.ts';
import { useTold } from '../host/told.ts';
import { BumperPanel } from './bumper-panel.tsx';
import { usePreferences } from './preferences-context.ts';
import { CheckRow, SelectRow } from './rows.tsx';

export function BumperMusicSettings({ bridge }: { readonly bridge: BumperBridge }) {
  const { draft, change } = usePreferences();
  const { value: info, failure, take } = useTold(bridge.getBumpers, bridge.onBumperState);
  // A failure is shown only as long as there is no info at all.
  if (!info) return <Note role="status">{failure ? failureText(failure) : 'Loading bumper music…'}</Note>;

  const { autoBumper, autoBumperTrackId: chosen, includeBuiltInBumpers } = draft;
  // Takes the setting as a parameter, because the check box needs the list for its new value
  // before the draft has it.
  const offered = (includeBuiltIn: boolean) => info.tracks.filter(({ builtIn }) => includeBuiltIn || !builtIn);
  const tracks = offered(includeBuiltInBumpers);
  // Keeps a chosen id that isn't on offer visible as an option of its own, instead of silently
  // choosing another.
  const isGone = !tracks.some(({ id }) => id === chosen);

  const includeBuiltIn = (included: boolean) => {
    const left = offered(included);
    // The chosen track stays if it is still on offer, otherwise the first one left takes its
    // place. Unticking the box with a built-in track chosen moves to the first own track; with no
    // own track the old id stays and is shown as unavailable.
    const kept = left.find(({ id }) => id === chosen) ?? left[0];
    // Both settings go in one change, so the draft never holds the new list with the old choice in
    // between.
    change({ includeBuiltInBumpers: included, autoBumperTrackId: kept?.id ?? chosen });
  };
  return (
    <>
      <Problem>{info.error}</Problem>
      <CheckRow
        label="Include Zen (built in)"
        checked={includeBuiltInBumpers}
        onChange={(event) => includeBuiltIn(event.target.checked)}
      />
      <CheckRow
        label="Enable bumper music between songs"
        checked={autoBumper}
        onChange={(event) => change({ autoBumper: event.target.checked })}
      />
      <SelectRow
        label="Automatic bumper track"
        help={[
          'Bumper playback help',
          'Music fills the gap after a song and stops before the next performance. The singer window can stay closed. Stop cancels automatic song advancement; output loss needs a manual restart after choosing a working device.',
        ]}
        value={chosen}
        onChange={(event) => change({ autoBumperTrackId: event.target.value })}
      >
        {isGone && <option value={chosen}>Selected track is unavailable</option>}
        {tracks.map((track) => (
          <option key={track.id} value={track.id}>
            {track.name}
            {track.builtIn && ' (built in)'}
          </option>
        ))}
      </SelectRow>
      {autoBumper && !info.outputReady && (
        <Note role="status">Bumper audio is not ready. Check the output device.</Note>
      )}
      {autoBumper && isGone && (
        <Problem>The automatic bumper track is unavailable. Add a track or choose another.</Problem>
      )}
      <BumperPanel bridge={bridge} info={info} tracks={tracks} preferred={chosen} onAnswer={take} />
    </>
  );
}
