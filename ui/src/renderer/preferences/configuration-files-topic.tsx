/*
 * Offers buttons that show the settings file, the shortcuts file and the diagnostic log in the
 * file manager. Each button hands a fixed name to reveal, which passes it to the bridge; the host
 * resolves it to a file. The two paths from the host state serve as tooltips and play no part in
 * opening anything.
 */
import type { ConfigurationFile } from '../../../../src/bridges/shell.ts';
import { Button } from '../../components/button.tsx';
import { HelpButton } from '../../components/help-button.tsx';
import { Tooltip } from '../../components/tooltip.tsx';
import { failureText } from '../host/action-runner.ts';
import { useHost, useHostState } from '../host/host.ts';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow } from './rows.tsx';

export function ConfigurationFilesTopic() {
  const { bridge } = useHost();
  const { tell } = usePreferences();
  const settingsPath = useHostState((state) => state.settingsPath);
  const shortcutsPath = useHostState((state) => state.shortcutsPath);

  // Catches what the bridge rejects with and tells it, so the click handlers can drop the promise.
  // The message is emptied first: after a failure and a successful second try, no old error
  // remains.
  const reveal = async (file: ConfigurationFile) => {
    tell('');
    try {
      await bridge.revealConfigFile(file);
    } catch (error) {
      tell(`Could not show the file: ${failureText(error)}`);
    }
  };
  return (
    <>
      <ButtonRow>
        <Tooltip text={settingsPath}>
          <Button onClick={() => reveal('settings')}>Show settings.json in file manager</Button>
        </Tooltip>
        <HelpButton
          label="Editing preferences file help"
          text="Close Melvane before editing settings.json. Restart the app to apply your edits."
        />
      </ButtonRow>
      <ButtonRow>
        <Tooltip text={shortcutsPath}>
          <Button onClick={() => reveal('shortcuts')}>Show keybindings.json in file manager</Button>
        </Tooltip>
      </ButtonRow>
      <ButtonRow>
        <Button onClick={() => reveal('log')}>Show Diagnostic Log in File Manager</Button>
        <HelpButton
          label="Diagnostic log help"
          text="The log records timestamped Melvane events and stays on this computer."
        />
      </ButtonRow>
    </>
  );
}
