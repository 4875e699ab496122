/*
 * Renders the name, logo and scrolling banner controls of the singer display. The controls for
 * text, switches, position and size edit the shared preferences draft, which takes effect on
 * saving, while choosing or removing a logo file goes through the bridge at once. The placement
 * preview joins the two: the image comes from the logo hook, and the name, position and size from
 * the draft. The banner's stop time passes through a conversion in both directions, because the
 * input works with local date and time text.
 */
import { useState } from 'react';
import { LOGO_POSITIONS } from '../../../../src/domain/settings/vocabularies.ts';
import { HelpButton } from '../../components/help-button.tsx';
import { Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { failureText } from '../host/action-runner.ts';
import { useHost } from '../host/host.ts';
import { Choice, Switch, TextPreference } from './draft-rows.tsx';
import { fromLocalDateTimeInput, toLocalDateTimeInput } from './local-date-time.ts';
import { LogoPlacementPreview } from './logo-placement-preview.tsx';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow, FieldRow, RowGroup, SliderRow } from './rows.tsx';
import styles from './singer-branding-settings.module.css';
import { useDisplayLogo } from './use-display-logo.ts';

/** Whose evening it is: name, logo and banner on the singer display. */
export function SingerBrandingSettings() {
  const { draft, change } = usePreferences();
  // The image, its busy flag and its failure live outside the draft, which holds only whether the
  // logo is shown, where and how large. With the switch off the preview gets null even though an
  // image exists, and the image can still be seen under the buttons.
  const logo = useDisplayLogo(useHost().bridge);
  return (
    <>
      <TextPreference of="melvaneName" label="Melvane Name" required maxLength={120} dir="auto" />
      <div className={styles.logo}>
        <div>
          <Switch of="showDisplayLogo" label="Show custom logo" />
          <ButtonRow>
            <SteadyButton disabled={logo.busy} onClick={logo.choose}>
              Choose Logo…
            </SteadyButton>
            <SteadyButton disabled={logo.busy || logo.image === null} onClick={logo.remove}>
              Remove Logo
            </SteadyButton>
            <HelpButton
              info
              label="Logo file help"
              text="Choose a PNG or JPEG up to 2 MB. Selecting or removing a file applies immediately. Save preferences to change its placement or size."
            />
          </ButtonRow>
          {logo.image && <img src={logo.image} alt="Selected singer display logo" />}
        </div>
        <LogoPlacementPreview
          name={draft.melvaneName}
          logo={draft.showDisplayLogo ? logo.image : null}
          position={draft.displayLogoPosition}
          size={draft.displayLogoSize}
        />
      </div>
      <Problem>{logo.failure}</Problem>
      <Choice
        of="displayLogoPosition"
        label="Logo Position"
        choices={LOGO_POSITIONS.map(({ id, label }) => [id, label])}
      />
      <SliderRow
        label="Logo Size"
        min={10}
        max={85}
        value={draft.displayLogoSize}
        readout={`${draft.displayLogoSize}% of screen width`}
        onChange={(event) => change({ displayLogoSize: event.target.valueAsNumber })}
      />
      <ScrollingBanner />
    </>
  );
}

/**
 * The rows given a field name read and write the draft by themselves. The stop time can't, since
 * its text has to be converted first, so it is wired by hand through stopAt.
 */
function ScrollingBanner() {
  const { draft, change } = usePreferences();
  // Belongs to the stop time alone and stays out of the draft, so it is gone when this group is
  // unmounted.
  const [problem, setProblem] = useState('');
  // Takes the raw text of the input, which is an empty string when the host clears it.
  const stopAt = (localTime: string) => {
    try {
      // The conversion runs before change is called. If it throws, the draft keeps the stop time
      // it had and the input goes on showing that one.
      change({ bannerExpiresAt: fromLocalDateTimeInput(localTime) });
      // Reached only after a time was accepted, so an earlier complaint disappears with the next
      // good entry.
      setProblem('');
    } catch (error) {
      setProblem(failureText(error));
    }
  };
  return (
    <RowGroup
      title="Scrolling Banner"
      help={[
        'Scrolling banner help',
        'Leave the stop time blank to show the banner until you turn it off or quit. Enable Show After Restart to keep it on future launches.',
      ]}
    >
      <Switch of="bannerEnabled" label="Show scrolling banner" />
      <TextPreference of="bannerText" label="Banner Message" maxLength={1000} dir="auto" />
      <Choice
        of="bannerPosition"
        label="Banner Position"
        choices={[
          ['top', 'Top'],
          ['bottom', 'Bottom'],
        ]}
      />
      <FieldRow
        type="datetime-local"
        label="Stop Showing At (optional)"
        aria-label="Banner Stop Time"
        value={toLocalDateTimeInput(draft.bannerExpiresAt)}
        onChange={(event) => stopAt(event.target.value)}
      />
      <Problem>{problem}</Problem>
      <Switch of="bannerOnLaunch" label="Show After Restart" />
    </RowGroup>
  );
}
