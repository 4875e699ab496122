/*
 * Switches the shared catalog on or off, picks its configuration file and tests the connection.
 * The switch and the path go into the preferences draft, while the status of the last check is
 * kept only here. Whatever changes the path also clears that status, because it was given for
 * another configuration. A check uses the drafted path and ends in either a note or a problem.
 */
import { useState } from 'react';
import type { CatalogStatus } from '../../../../src/bridges/community-catalog.ts';
import { dateTimeText } from '../../components/date-time-text.ts';
import { Note, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow, CheckRow } from './rows.tsx';

export function SharedCatalogSettings() {
  const { bridge } = useHost();
  const { draft, change } = usePreferences();
  const { sharedCatalogEnabled, sharedCatalogConfigFile: file } = draft;
  const [status, setStatus] = useState<CatalogStatus | null>(null);
  const [checking, setChecking] = useState(false);
  // Used only for its busy flag; what went wrong is told by the status.
  const choice = useAction();

  // Handles its own rejection, so the action around it counts as done and a failure appears as a
  // configuration error among the other problems.
  const choose = () =>
    bridge.chooseSharedCatalogConfiguration().then(
      (path) => {
        // No path was chosen: both the draft and the last status stay.
        if (path === null) return;
        change({ sharedCatalogConfigFile: path });
        setStatus(null);
      },
      () => setStatus({ status: 'configuration-error' }),
    );
  // Also a choice that isn't saved yet can be tried.
  const check = async () => {
    setChecking(true);
    // The old result goes first, so it can't be taken for the answer to the check that is running.
    setStatus(null);
    // A rejected call is turned into a status, so the line after it always runs and the buttons
    // come back.
    setStatus(await bridge.getSharedCatalogStatus(file).catch(() => ({ status: 'unavailable' }) as const));
    setChecking(false);
  };
  return (
    <>
      <CheckRow
        label="Use the shared catalog"
        help={[
          'Shared catalog help',
          'Search the public Karaoke Nerds catalog or use a private profile if your host has one. Previously saved searches can work offline.',
        ]}
        checked={sharedCatalogEnabled}
        onChange={(event) => change({ sharedCatalogEnabled: event.target.checked })}
      />
      <ButtonRow>
        <SteadyButton
          disabled={checking || choice.busy}
          tip={file || 'Choose a private catalog profile if you have one.'}
          onClick={() => void choice.run(choose, '')}
        >
          {file ? `Configuration: ${file.split(/[\\/]/).at(-1)}` : 'Choose catalog configuration…'}
        </SteadyButton>
        {file && (
          <SteadyButton
            disabled={checking}
            onClick={() => {
              // An empty path stands for the default catalog; it also takes this button away.
              change({ sharedCatalogConfigFile: '' });
              setStatus(null);
            }}
          >
            Use Default Catalog
          </SteadyButton>
        )}
        <SteadyButton disabled={checking} onClick={() => void check()}>
          {checking ? 'Checking…' : 'Check catalog connection'}
        </SteadyButton>
      </ButtonRow>
      {status?.status === 'ready' && <Note role="status">{readyText(status)}</Note>}
      {status?.status === 'ready' && status.cachePersisted === false && (
        <Problem>
          This status could not be saved for offline use. Check available disk space and app data permissions.
        </Problem>
      )}
      <Problem>
        {status && status.status !== 'ready' ? (PROBLEMS[status.status] ?? 'The catalog is not available.') : ''}
      </Problem>
    </>
  );
}

/**
 * Partial on purpose: a status without a text here gets the general sentence where the problem is
 * shown, so a new status needs no entry to be reported.
 */
const PROBLEMS: Partial<Record<CatalogStatus['status'], string>> = {
  'configuration-error':
    'The selected private configuration is invalid or unreadable. Choose a valid owner-only file, or clear the selection to use the public catalog.',
  unauthorized: 'Shared catalog access was rejected. Check or replace the client configuration.',
  forbidden: 'This client does not have access to the shared catalog.',
  unavailable: 'The shared catalog could not be reached. Saved searches may still be available offline.',
  'timed-out': 'The shared catalog did not respond in time. Saved searches may still be available offline.',
  'rate-limited': 'The shared catalog is busy. Wait before checking again.',
  'invalid-response': 'The shared catalog returned an unsupported response.',
};

/**
 * Meant for a ready status only. It puts together those sentences for which the status has data.
 */
function readyText(status: CatalogStatus): string {
  // Counts that are absent are shown as 0.
  const { source, recordCount = 0, searchableCount = 0, lastSuccess, fetchedAt, stale } = status;
  const isSaved = source === 'cache';
  // Conditions that don't hold leave false or undefined in the list, which the filter drops before
  // joining. A saved status with 12 records, 9 of them searchable, begins "Offline saved status ·
  // 12 catalog records · 9 searchable videos." A lastSuccess of null then adds that the refresh
  // time is unknown, a number adds the time, and undefined adds nothing.
  return [
    `${isSaved ? 'Offline saved status' : 'Connected'} · ${recordCount.toLocaleString()} catalog records · ${searchableCount.toLocaleString()} searchable videos.`,
    lastSuccess === null && 'Upstream refresh time is unknown.',
    typeof lastSuccess === 'number' && `Last feed refresh: ${dateTimeText(lastSuccess)}.`,
    isSaved && fetchedAt !== undefined && `Status saved: ${dateTimeText(fetchedAt)}.`,
    stale && 'Catalog freshness could not be confirmed.',
  ]
    .filter(Boolean)
    .join(' ');
}
