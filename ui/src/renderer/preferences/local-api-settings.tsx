/*
 * Edits the three Local API permissions in the Preferences draft and shows how the running service
 * is doing. The checkboxes only patch the draft, whereas the buttons act at once through the
 * bridge. The status is read on mount and on request, then worded together with the draft, so that
 * the user sees when the two differ. Installing keeps its own busy state and message; the other
 * failures share `problem`.
 */
import { useCallback, useEffect, useState } from 'react';
import type { LocalControlStatusReport } from '../../../../src/bridges/local-control.ts';
import { HelpButton } from '../../components/help-button.tsx';
import { Note, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow, CheckRow } from './rows.tsx';

export function LocalApiSettings() {
  const { bridge } = useHost();
  const { draft, change } = usePreferences();
  const { localControlEnabled, localQueueControlEnabled, localPlaybackControlEnabled } = draft;
  const [report, setReport] = useState<LocalControlStatusReport | null>(null);
  const [problem, setProblem] = useState('');
  const installation = useAction();

  // Clears the shared problem first, so an old failure doesn't outlast a new attempt. If the read
  // fails, `report` keeps the last answer, and its sentence stays visible beside the problem.
  const check = useCallback(() => {
    setProblem('');
    bridge.getLocalControlStatus().then(setReport, () => setProblem('The local control status could not be read.'));
  }, [bridge]);
  // Runs on mount, and again only if `bridge` changes, because `check` depends on nothing else.
  useEffect(check, [check]);

  const showTool = () =>
    bridge
      .showControlCli()
      .catch(() => setProblem('The CLI files are not built yet. Build or install the latest app first.'));
  // The outcome is kept in `installation`, not in `problem`, so an earlier problem is cleared here
  // or it would stand beside the result.
  const install = () => {
    setProblem('');
    void installation.run(bridge.installControlCli, ({ message }) => message);
  };
  const openGuide = () =>
    bridge.showControlDocumentation().catch(() => setProblem('Could not open the Local API and CLI guide.'));
  // Switching the API off also clears the queue and playback permissions in the same patch, so
  // switching it on again doesn't bring them back. Their boxes also require `localControlEnabled`
  // to appear checked, which covers a draft that has a permission set while the API is off.
  return (
    <>
      <CheckRow
        label="Enable Local API and CLI"
        help={[
          'Local API help',
          'Save preferences to enable access from this computer. Melvane creates a private connection file for the running app, which the CLI reads automatically.',
        ]}
        checked={localControlEnabled}
        onChange={({ target: { checked } }) =>
          change(
            checked
              ? { localControlEnabled: true }
              : { localControlEnabled: false, localQueueControlEnabled: false, localPlaybackControlEnabled: false },
          )
        }
      />
      <CheckRow
        label="Allow Local API to change the queue"
        help={['Local queue control help', 'Allow trusted local scripts to submit, moderate and reorder requests.']}
        checked={localControlEnabled && localQueueControlEnabled}
        disabled={!localControlEnabled}
        onChange={(event) => change({ localQueueControlEnabled: event.target.checked })}
      />
      <CheckRow
        label="Allow Local API to control playback"
        help={[
          'Local playback control help',
          'Allow trusted local scripts to start, pause, seek, skip or stop playback in this workspace.',
        ]}
        checked={localControlEnabled && localPlaybackControlEnabled}
        disabled={!localControlEnabled}
        onChange={(event) => change({ localPlaybackControlEnabled: event.target.checked })}
      />
      <ButtonRow>
        <code>melvane-cli --help</code>
        <HelpButton
          label="CLI command help"
          text="Run this in a new terminal on this computer. With Melvane running and the Local API enabled, run melvane-cli status to check the connection."
        />
      </ButtonRow>
      <ButtonRow>
        <SteadyButton onClick={check}>Check Local API</SteadyButton>
        <SteadyButton onClick={() => void showTool()}>Show CLI Tool</SteadyButton>
        <SteadyButton disabled={installation.busy} onClick={install}>
          {installation.busy ? 'Installing…' : 'Install CLI to PATH'}
        </SteadyButton>
        <SteadyButton onClick={() => void openGuide()}>Local API and CLI documentation</SteadyButton>
      </ButtonRow>
      {report && <Note role="status">{sentenceOn(report, localControlEnabled)}</Note>}
      {installation.message && !installation.hasFailed && <Note role="status">{installation.message}</Note>}
      <Problem>{installation.hasFailed ? installation.message : ''}</Problem>
      <Problem>{problem}</Problem>
    </>
  );
}

/**
 * The report tells what the host has applied and `isWanted` what the draft asks for. With
 * `enabled` false, status `disabled` and the box just ticked, the text is "Local API is disabled.
 * Save Preferences to apply your draft."
 */
function sentenceOn({ enabled, status, port, message }: LocalControlStatusReport, isWanted: boolean): string {
  const sentences = {
    ready: `Local API ready on 127.0.0.1:${port}.`,
    disabled: 'Local API is disabled.',
    stopped: 'Local API is not running.',
    failed: message ?? '',
  };
  return isWanted === enabled ? sentences[status] : `${sentences[status]} Save Preferences to apply your draft.`;
}
