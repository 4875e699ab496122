/*
 * Lays out the preferences for how the host workspace and the singer text look. Each Choice names
 * its setting in `of` and brings its own values, so no value is read or written here for it. The
 * button for the panel sizes is the exception: it has no setting row of its own and goes through
 * the preferences context directly.
 */
import { DEFAULT_HOST_PANEL_SIZES } from '../../../../src/domain/settings/host-layout.ts';
import { APPEARANCE_FONTS } from '../../../../src/domain/settings/vocabularies.ts';
import { Button } from '../../components/button.tsx';
import { HelpButton } from '../../components/help-button.tsx';
import { Choice } from './draft-rows.tsx';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow } from './rows.tsx';
import { WorkspaceLayoutChoice } from './workspace-layout-choice.tsx';

export function AppearanceTopic() {
  // Needed for the reset alone, which replaces the whole group of panel sizes with the defaults in
  // one change. The fonts are mapped from APPEARANCE_FONTS to the same pairs of value and label as
  // the lists written out here, so a font added there is offered without a change here.
  const { change } = usePreferences();
  return (
    <>
      <Choice
        of="appearance"
        label="Appearance"
        choices={[
          ['system', 'Follow system'],
          ['night', 'Night'],
          ['day', 'Day'],
        ]}
      />
      <Choice
        of="accentColor"
        label="Accent Color"
        choices={[
          ['blue', 'Blue'],
          ['pink', 'Pink'],
          ['purple', 'Purple'],
        ]}
      />
      <Choice
        of="fontFamily"
        label="Font"
        help={[
          'Font help',
          'Applies to the host workspace, singer-screen text and live lyrics. Lyrics already drawn into a video keep their original style.',
        ]}
        choices={APPEARANCE_FONTS.map(({ id, label }) => [id, label])}
      />
      <WorkspaceLayoutChoice />
      <Choice
        of="hostPreviewPosition"
        label="Singer Preview Position"
        choices={[
          ['above', 'Above Host Queue'],
          ['below', 'Below Host Queue'],
        ]}
      />
      <ButtonRow>
        <Button onClick={() => change({ hostPanelSizes: DEFAULT_HOST_PANEL_SIZES })}>Reset Panel Sizes</Button>
        <HelpButton
          label="Panel resizing help"
          text="Drag separators to resize panels. Arrow keys move a focused separator; Shift moves farther. Double-click to reset."
        />
      </ButtonRow>
    </>
  );
}
