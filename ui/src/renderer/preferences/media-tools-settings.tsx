/*
 * Shows which media programs the host has found, lets the user choose the yt-dlp release or a
 * custom executable, and starts downloads and installations. `useMediaToolStatus` fetches the
 * status for the drafted release, and the rows are chosen from it. The setup buttons go through
 * `setUp`, which runs one piece of work, reports it in the shared message area and then asks for
 * the status again. The release and executable are only drafted, but setup acts at once.
 */
import { useCallback, useEffect, useState } from 'react';
import type { MediaToolResult, MediaToolStatus } from '../../../../src/bridges/media-tools.ts';
import { isYtDlpChannel } from '../../../../src/shared/yt-dlp-channel.ts';
import { Note, Problem, Spinner } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { TextPreference } from './draft-rows.tsx';
import styles from './media-tools-settings.module.css';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow, SelectRow } from './rows.tsx';

/**
 * Takes the place of a rejected call, so the user reads this sentence instead of the raw error.
 */
const FAILED: MediaToolResult = { ok: false, error: 'Setup failed. Check the connection and try again.' };

/** The outside programs that read, convert and download media, and what is missing of them. */
export function MediaToolsSettings() {
  const { bridge } = useHost();
  const { draft, change } = usePreferences();
  const { ytDlpChannel: channel, ytDlpExecutable } = draft;
  const { status, isUnreadable, checkAgain } = useMediaToolStatus();
  const { busy, message, hasFailed, run, forget } = useAction();
  const [doing, setDoing] = useState('');
  // An empty path means that the release chosen above applies. With a custom executable the
  // release select is disabled and the notes on the managed build disappear.
  const isManaged = ytDlpExecutable === '';

  // Work can fail by rejecting or by answering `ok: false`. Both end as a thrown error, since that
  // is how `run` learns of a failure; otherwise `done` would be shown.
  const setUp = async (text: string, done: string, work: () => Promise<MediaToolResult>) => {
    setDoing(text);
    await run(async () => {
      const result = await work().catch(() => FAILED);
      if (!result.ok) throw new Error(result.error || 'Setup failed.');
    }, done);
    // Reached after a failure too, so the rows show what is really there after a partly finished
    // setup.
    checkAgain();
  };
  return (
    <>
      <SelectRow
        label="yt-dlp release"
        value={channel}
        disabled={busy || !isManaged}
        onChange={({ target: { value } }) => {
          // Narrows the select's string to a known release. `forget` then drops the last setup
          // message, which was about the release chosen before.
          if (!isYtDlpChannel(value)) return;
          change({ ytDlpChannel: value });
          forget();
        }}
      >
        <option value="stable">Stable</option>
        <option value="nightly">Nightly</option>
      </SelectRow>
      {isManaged && status?.ytDlpVersion && (
        <div className={styles.version}>
          <Note>{`${status.ytDlpVersion} ${status.ytDlpReady ? 'ready' : 'downloads on first use'}`}</Note>
          {!status.ytDlpReady && (
            <SteadyButton
              disabled={busy}
              onClick={() =>
                setUp('Downloading and verifying yt-dlp…', 'yt-dlp is ready.', () =>
                  bridge.prepareMediaDownloader(channel),
                )
              }
            >
              Prepare yt-dlp
            </SteadyButton>
          )}
        </div>
      )}
      {isManaged && status?.ytDlpVersion === null && (
        <Note>
          {status.installYtDlpWith === null
            ? 'Melvane doesn’t bring this release. It uses the yt-dlp that is installed on this computer.'
            : `Melvane doesn’t bring this release. Install yt-dlp with ${status.installYtDlpWith}.`}
        </Note>
      )}
      <ButtonRow>
        {status && <Note>{toolsText(status)}</Note>}
        {status?.installWith && (
          <SteadyButton
            disabled={busy}
            onClick={() => setUp('Installing FFmpeg…', 'FFmpeg and FFprobe are ready.', bridge.installFfmpeg)}
          >
            {`Install with ${status.installWith}`}
          </SteadyButton>
        )}
        <SteadyButton disabled={busy} onClick={checkAgain}>
          Check Again
        </SteadyButton>
      </ButtonRow>
      <div className={styles.message}>
        <Note role="status">
          {busy && <Spinner />}
          {busy ? doing : !hasFailed && message}
        </Note>
        <Problem>{hasFailed ? message : isUnreadable ? 'Could not check media tools.' : ''}</Problem>
      </div>
      <TextPreference
        of="ytDlpExecutable"
        label="Custom yt-dlp executable"
        placeholder={status?.ytDlpVersion ? 'Leave blank to use the managed build' : ''}
        spellCheck={false}
      />
    </>
  );
}

function toolsText({ ffmpeg, ffprobe, installWith }: MediaToolStatus): string {
  const found = `${ffmpeg ? 'FFmpeg found' : 'FFmpeg missing'} · ${ffprobe ? 'FFprobe found' : 'FFprobe missing'}`;
  // Advice is added only if something is missing and there is no installer to offer. With FFmpeg
  // alone found and `installWith` null, the text is "FFmpeg found · FFprobe missing. Install
  // FFmpeg using your system package manager."
  if (installWith || (ffmpeg && ffprobe)) return found;
  return `${found}. Install FFmpeg using your system package manager.`;
}

/** Asked anew for each release, and when the host wants it. What was known stays until the answer comes. */
function useMediaToolStatus() {
  const { bridge } = useHost();
  const { ytDlpChannel } = usePreferences().draft;
  // The channel is stored with its status, so an answer can be matched to the release it was asked
  // for.
  const [known, setKnown] = useState<{ readonly channel: string; readonly status: MediaToolStatus } | null>(null);
  const [isUnreadable, setIsUnreadable] = useState(false);
  const [check, setCheck] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each further check asks again.
  useEffect(() => {
    // Belongs to this run of the effect. The cleanup sets it to false, so a slow answer for an
    // earlier release or check can't overwrite a later one.
    let isNewest = true;
    bridge.mediaToolStatus(ytDlpChannel).then(
      (status) => {
        if (!isNewest) return;
        setKnown({ channel: ytDlpChannel, status });
        setIsUnreadable(false);
      },
      () => isNewest && setIsUnreadable(true),
    );
    return () => {
      isNewest = false;
    };
  }, [bridge, ytDlpChannel, check]);
  const checkAgain = useCallback(() => setCheck((count) => count + 1), []);
  // After a switch from stable to nightly, the known channel no longer matches and `status` is
  // null until nightly is answered. A repeated check of the same release keeps the old status
  // meanwhile, and also if that check fails; then `isUnreadable` is true beside it until a check
  // succeeds.
  return { status: known?.channel === ytDlpChannel ? known.status : null, isUnreadable, checkAgain };
}
