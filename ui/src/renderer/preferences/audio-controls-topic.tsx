/*
 * Lays out the preferences for sound: the output device, applause, the playback volume and the gap
 * between songs. Most rows find their setting through `of`; the device select is handed its value
 * and reports back through `change`.
 */
import { AudioOutputSelect } from './audio-output-select.tsx';
import { NumberPreference, PercentPreference, Switch } from './draft-rows.tsx';
import { usePreferences } from './preferences-context.ts';

export function AudioControlsTopic() {
  // The draft is also read to disable the applause volume while applause is switched off, so the
  // row follows the switch at once. The pause interval runs from 0 to 300 seconds.
  const { draft, change } = usePreferences();
  return (
    <>
      <AudioOutputSelect value={draft.audioOutputId} onChange={(audioOutputId) => change({ audioOutputId })} />
      <Switch
        of="applauseEnabled"
        label="Enable applause"
        help={['Applause help', 'Allows the host and singers to send applause during the show.']}
      />
      <PercentPreference
        of="applauseVolume"
        label="Applause Volume"
        help={[
          'Applause volume help',
          '65% matches the previous level. Playback Volume still controls the overall loudness and can mute applause.',
        ]}
        disabled={!draft.applauseEnabled}
      />
      <PercentPreference of="masterVolume" label="Playback Volume" />
      <NumberPreference
        of="pauseIntervalSeconds"
        label="Pause Interval (seconds)"
        help={[
          'Pause interval help',
          'Sets the gap before the next song starts when automatic playback is enabled in Queue & Rooms.',
        ]}
        min={0}
        max={300}
        empty={0}
      />
    </>
  );
}
