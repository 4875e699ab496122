/*
 * Lays out the preferences for the singer display: sharing it on the network, the lyric backdrop,
 * upcoming singers, intermission, fullscreen and branding. The rows here name a settings field and
 * leave reading and changing it to the shared preferences draft. Only the backdrop needs logic of
 * its own, because its video is picked through the bridge, which takes time and can fail.
 */
import { useState } from 'react';
import { SteadyButton } from '../../components/steady-button.tsx';
import { failureText } from '../host/action-runner.ts';
import { useHost } from '../host/host.ts';
import { Choice, NumberPreference, Switch, TextPreference } from './draft-rows.tsx';
import { IntermissionSettings } from './intermission-settings.tsx';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow } from './rows.tsx';
import { SingerBrandingSettings } from './singer-branding-settings.tsx';

export function SingerDisplayTopic() {
  return (
    <>
      <Switch
        of="singerScreenEnabled"
        label="Share the singer screen with browsers on the local network"
        help={[
          'Singer screen sharing help',
          'Shares a read-only visual screen in the browser. Sound stays with the host. On Windows, start sharing in Dada Rorav after each launch.',
        ]}
      />
      <NumberPreference of="singerScreenPort" label="Singer Screen Port" min={1024} max={65535} empty={null} />
      <LyricBackdrop />
      <Switch
        of="showNextSingers"
        label="Show the next singers"
        help={['Next singers help', 'Add upcoming performers to the bottom of the singer display.']}
      />
      <IntermissionSettings />
      <Switch
        of="singerDisplayFullscreen"
        label="Open singer display fullscreen"
        help={['Fullscreen singer display help', 'Open the separate singer window fullscreen on its saved display.']}
      />
      <SingerBrandingSettings />
    </>
  );
}

/**
 * The file row and the picker button appear only while the draft's backdrop is 'custom', so that
 * option has to be selected before a video can be picked.
 */
function LyricBackdrop() {
  const { bridge } = useHost();
  const { draft, change, tell } = usePreferences();
  // Disables the button while a pick is pending, so that a second one can't be started over it.
  const [choosing, setChoosing] = useState(false);
  const chooseVideo = async () => {
    setChoosing(true);
    try {
      const lyricBackdropFile = await bridge.chooseLyricBackdrop();
      // Mode and file go into one patch, so the draft stays consistent even if another backdrop
      // was selected while the picker was open. An empty answer leaves the draft as it was.
      if (lyricBackdropFile) change({ lyricBackdrop: 'custom', lyricBackdropFile });
    } catch (error) {
      // Goes to the failure callback shared by the preferences, as this part has no place of its
      // own for a message.
      tell(failureText(error));
    }
    // Runs after a pick, after none and after a failure alike, since the catch above ends the
    // error there.
    setChoosing(false);
  };
  return (
    <>
      <Choice
        of="lyricBackdrop"
        label="Lyric Backdrop"
        help={[
          'Lyric backdrop help',
          'Loops silently behind new CD+G and LRC imports. Save before importing. Reimport an existing pair to update its backdrop.',
        ]}
        choices={[
          ['default', 'QMR Animated Backdrop (Version 3)'],
          ['none', 'Solid Background'],
          ['custom', 'Custom Video'],
        ]}
      />
      {draft.lyricBackdrop === 'custom' && (
        <>
          <TextPreference of="lyricBackdropFile" label="Custom Backdrop MP4" placeholder="Choose an MP4 video" />
          <ButtonRow>
            <SteadyButton disabled={choosing} onClick={chooseVideo}>
              Choose Backdrop Video…
            </SteadyButton>
          </ButtonRow>
        </>
      )}
    </>
  );
}
