/*
 * Lays out the preferences for bumper music: the start with the app, the fade-in, and below them
 * the tracks, which need the host's bridge.
 */
import { useHost } from '../host/host.ts';
import { BumperMusicSettings } from './bumper-music-settings.tsx';
import { Switch } from './draft-rows.tsx';
import { usePreferences } from './preferences-context.ts';
import { SliderRow } from './rows.tsx';

export function BumperMusicTopic() {
  const { bridge } = useHost();
  // The fade is kept in milliseconds, from 500 to 1700 in steps of 50, which makes 25 positions.
  // The readout shows the draft, so it follows the slider.
  const { draft, change } = usePreferences();
  return (
    <>
      <Switch
        of="bumperOnLaunch"
        label="Play bumper music when the app opens"
        help={['Startup music help', 'Starts the selected bumper after your audio output and workspace are ready.']}
      />
      <SliderRow
        label="Bumper Fade-In"
        min={500}
        max={1700}
        step={50}
        value={draft.bumperFadeMs}
        readout={`${draft.bumperFadeMs} ms`}
        onChange={(event) => change({ bumperFadeMs: event.target.valueAsNumber })}
      />
      <BumperMusicSettings bridge={bridge} />
    </>
  );
}
