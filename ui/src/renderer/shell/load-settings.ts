/*
 * Fills the host's state from the shell at start. It subscribes to pushed changes before it asks,
 * so none is missed while it waits, then asks until a reply comes and spreads that over the state.
 * Failed requests become notices and don't reject.
 */
import type { HostSettingsReply } from '../../../../src/bridges/shell.ts';
import { failureText } from '../host/action-runner.ts';
import type { Host } from '../host/host.ts';

const AGAIN_MS = 1000;
/** Where the page kept its theme before there were settings. */
const FORMER_THEME = 'qmr-theme';

/** The window stays hidden until this resolves, so it doesn't give up. */
export async function loadSettings({ bridge, state, notices, settings, openDialog }: Host): Promise<void> {
  let darkModeKnown = false;
  bridge.onSystemDarkMode((systemPrefersDark) => {
    darkModeKnown = true;
    state.change({ systemPrefersDark });
  });
  bridge.onSettings(settings.take);

  let failure = '';
  const failed = (error: unknown) => {
    failure = `Could not load preferences: ${failureText(error)}`;
    notices.show(failure, 'error');
  };
  const ask = async (): Promise<HostSettingsReply> => {
    for (;;) {
      try {
        return await bridge.getSettings();
      } catch (error) {
        failed(error);
        await new Promise((resolve) => setTimeout(resolve, AGAIN_MS));
      }
    }
  };
  const reply = await ask();
  // Only the notice from here goes away; another that has replaced it stays.
  if (failure !== '' && state.current.notice?.message === failure) notices.dismiss();
  // A push that came during the wait is newer than the reply.
  if (!darkModeKnown) state.change({ systemPrefersDark: reply.systemPrefersDark });
  settings.take(reply.settings);
  const theme = reply.created ? localStorage.getItem(FORMER_THEME) : null;
  // A failed write is reported, and the steps below still run.
  if (theme === 'day' || theme === 'night') await settings.write({ appearance: theme }).catch(failed);

  const { path: settingsPath, relayOrigin, offered } = reply;
  state.change({ settingsPath, relayOrigin, ...offered });
  if (reply.settings.hostSetupPending && reply.settings.hostHandle === '') openDialog('hostSetup', {});
}
