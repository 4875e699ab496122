/*
 * Turns the download status into a stack of notices: the cache batch, the running job, recent
 * failures, a folder to review, a failed action and a failed status. `DownloadNotices` holds all
 * the state: what was put away, and the sentence of the last action that went wrong. The parts
 * below it only draw what they are given and report presses through callbacks. Those go through
 * `act` to the bridge, and what changes there comes back as a new status.
 */
import { useState } from 'react';
import type {
  FailedVideo,
  VideoBatch,
  VideoDownload,
  VideoDownloadStatus,
} from '../../../../src/bridges/youtube-downloads.ts';
import { Button } from '../../components/button.tsx';
import { HostNotice } from '../../components/notice.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { Summary } from '../../components/summary.tsx';
import { useHost } from '../host/host.ts';
import { useTold } from '../host/told.ts';
import styles from './download-notices.module.css';

/**
 * Only the newest are kept, taken from the end of the list: of seven failures, the third to the
 * seventh.
 */
const SHOWN_FAILURES = 5;
/**
 * In these phases the job has a progress bar and a cancel button and can't be dismissed. While it
 * is cancelling, the button stays but is disabled.
 */
const RUNNING: readonly VideoDownload['phase'][] = ['preparing', 'downloading', 'verifying', 'cancelling'];
/**
 * The same rule for a batch: it can be stopped but not put away, and while it is stopping the
 * button is disabled.
 */
const BATCH_RUNS: readonly VideoBatch['phase'][] = ['planning', 'caching', 'stopping'];

/** What the host has put away. Each stands for one event, so that the next one shows again. */
interface Dismissed {
  readonly job?: string;
  readonly bulk?: number;
  readonly review?: string;
  /**
   * The shown failures as JSON, because the list as a whole has no id.
   */
  readonly failures?: string;
  /**
   * The failure value itself, compared by identity, so a new error object shows again even with
   * the same text.
   */
  readonly trouble?: unknown;
}

/** Follows the videos that are downloaded, whatever view is open. The first notice stands lowest. */
export function DownloadNotices() {
  // These functions, like `stopBulk` below, are called apart from their object, so they can't rely
  // on `this`.
  const { status: ask, onStatus: hear, ...downloads } = useHost().bridge.youtubeDownloads;
  // Until a status has come, only the notices for a failed action or a failed status can show.
  const { value: status, failure } = useTold(ask, hear);
  const [dismissed, setDismissed] = useState<Dismissed>({});
  const [problem, setProblem] = useState('');
  // Merges into what was put away before, so that closing one notice doesn't bring back another.
  // Each kind remembers one key, and a later one replaces it.
  const dismiss = (what: Dismissed) => () => setDismissed((before) => ({ ...before, ...what }));
  // Makes a press handler. It clears the last problem first, so an old sentence doesn't outlive a
  // new try. When the promise rejects, the given sentence is shown and the reason is dropped.
  const act = (action: () => Promise<unknown>, failedText: string) => () => {
    setProblem('');
    action().catch(() => setProblem(failedText));
  };
  const retry = (versionId: string) => act(() => downloads.start(versionId), 'Could not retry the download.');

  const failures = status?.failures.slice(-SHOWN_FAILURES) ?? [];
  // Covers ids, titles and messages of the shown entries. Once v1 is dismissed, a list of v1 and
  // v2 has another key and shows.
  const failuresKey = JSON.stringify(failures);
  const { bulk = null, cleanupReview: review = null } = status ?? {};
  return (
    <>
      {bulk && bulk.id !== dismissed.bulk && (
        <BatchNotice
          bulk={bulk}
          onDismiss={dismiss({ bulk: bulk.id })}
          onStop={act(downloads.stopBulk, 'Could not stop the cache batch.')}
          onRestart={
            status?.bulkAvailable
              ? act(async () => {
                  // A batch that may not run answers false without rejecting, so it needs its own
                  // sentence. `act` has already cleared the problem by then, so this one stays.
                  const hasBegun = await downloads.startBulk();
                  if (!hasBegun) setProblem('Enable automatic caching in Preferences to run this batch.');
                }, 'Could not restart the cache batch.')
              : null
          }
        />
      )}
      {status && (
        <RunningNotice
          status={status}
          dismissedJob={dismissed.job}
          onDismiss={(job) => dismiss({ job })()}
          onCancel={(id, failedText) => act(() => downloads.cancel(id), failedText)()}
        />
      )}
      {failures.length > 0 && failuresKey !== dismissed.failures && (
        <FailureNotice
          failures={failures}
          onDismiss={dismiss({ failures: failuresKey })}
          onRetry={(id) => retry(id)()}
        />
      )}
      {review && review.id !== dismissed.review && (
        <HostNotice
          tone="warning"
          title="Review Temporary Download Files"
          message={review.message}
          onDismiss={dismiss({ review: review.id })}
        >
          <Button
            tone="link"
            onClick={act(() => downloads.viewCleanupDirectory(review.id), 'Could not open the download folder.')}
          >
            View Cache Directory
          </Button>
        </HostNotice>
      )}
      {problem && <HostNotice tone="error" message={problem} onDismiss={() => setProblem('')} />}
      {Boolean(failure) && failure !== dismissed.trouble && (
        <HostNotice
          tone="warning"
          message="Video download status is temporarily unavailable."
          onDismiss={dismiss({ trouble: failure })}
        />
      )}
    </>
  );
}

interface BatchNoticeProps {
  readonly bulk: VideoBatch;
  readonly onDismiss: () => void;
  readonly onStop: () => void;
  /** Null: the preferences name nothing to download. */
  readonly onRestart: (() => void) | null;
}

function BatchNotice({ bulk, onDismiss, onStop, onRestart }: BatchNoticeProps) {
  // With 32 selected, 3 processed, 1 saved and 0 reused the first line reads "3 of 32 checked · 1
  // saved · 0 reused". Each line is left out while it would hold only zeros: the first when
  // nothing is selected, the second when its three counts sum to 0.
  const { phase, message, selected, processed, saved, reused, failed, skipped, unresolved } = bulk;
  const isRunning = BATCH_RUNS.includes(phase);
  return (
    <HostNotice
      tone={phase === 'failed' ? 'error' : 'info'}
      title="Karaoke Nerds Cache"
      message={message}
      {...(!isRunning && { onDismiss })}
    >
      {selected > 0 && (
        <p className={styles.counts}>{`${processed} of ${selected} checked · ${saved} saved · ${reused} reused`}</p>
      )}
      {failed + skipped + unresolved > 0 && (
        <p className={styles.counts}>{`${failed} failed · ${skipped} skipped · ${unresolved} without dates`}</p>
      )}
      {isRunning && (
        <SteadyButton className={styles.action} disabled={phase === 'stopping'} onClick={onStop}>
          Stop batch
        </SteadyButton>
      )}
      {!isRunning && onRestart && (
        <SteadyButton className={styles.action} onClick={onRestart}>
          Run again
        </SteadyButton>
      )}
    </HostNotice>
  );
}

interface RunningNoticeProps {
  readonly status: VideoDownloadStatus;
  readonly dismissedJob: string | undefined;
  readonly onDismiss: (job: string) => void;
  /**
   * Takes a job id for the running download and a version id for a waiting one.
   */
  readonly onCancel: (id: string, failedText: string) => void;
}

function RunningNotice({ status, dismissedJob, onDismiss, onCancel }: RunningNoticeProps) {
  // `waiting.count` may exceed the length of `waiting.next`: the heading can say 7 videos while
  // the list offers only one to cancel.
  const { preparing, waiting, failures } = status;
  // A failed download has its place among the failures.
  const isTold = status.job?.phase === 'failed' && failures.length > 0;
  // A job counts as absent once it was put away or is told as a failure. A failed job without any
  // entry in `failures` stays here and turns the notice into an error.
  const job = status.job?.id === dismissedJob || isTold ? null : status.job;
  // Putting a job away doesn't hide the notice while yt-dlp is being prepared or other videos
  // wait.
  if (!preparing && waiting.count === 0 && !job) return null;
  // The null check also lets the markup read the job's fields. A null percent leaves the bar
  // without a value, which browsers show as indeterminate.
  const isRunning = job !== null && RUNNING.includes(job.phase);
  return (
    <HostNotice
      tone={job?.phase === 'failed' ? 'error' : 'info'}
      title={preparing || isRunning ? 'Preparing Video' : 'Video Downloads'}
      message={preparing ? 'Preparing yt-dlp…' : (job?.message ?? '')}
      {...(job && !isRunning && { onDismiss: () => onDismiss(job.id) })}
    >
      {isRunning && (
        <>
          <progress
            className={styles.progress}
            aria-label="Video download"
            max={100}
            {...(job.percent !== null && { value: job.percent })}
          />
          <SteadyButton
            className={styles.action}
            disabled={job.phase === 'cancelling'}
            onClick={() => onCancel(job.id, 'Could not cancel the video download.')}
          >
            Cancel download
          </SteadyButton>
        </>
      )}
      {waiting.count > 0 && (
        <details className={styles.more}>
          <Summary>{waiting.count === 1 ? '1 video waiting' : `${waiting.count} videos waiting`}</Summary>
          <ul>
            {waiting.next.map(({ versionId, title }) => (
              <li key={versionId}>
                <VideoTitle title={title} />
                <Button
                  tone="link"
                  aria-label={`Cancel download for ${title}`}
                  onClick={() => onCancel(versionId, 'Could not cancel the waiting download.')}
                >
                  Cancel download
                </Button>
              </li>
            ))}
          </ul>
        </details>
      )}
    </HostNotice>
  );
}

/** Some are as long as a story. */
function VideoTitle({ title }: { readonly title: string }) {
  // `bdi` keeps a title written from right to left from reordering the text after it. The tooltip
  // holds the whole title where the styles cut it.
  return (
    <bdi className={styles.title} title={title}>
      {title}
    </bdi>
  );
}

interface FailureNoticeProps {
  readonly failures: readonly FailedVideo[];
  readonly onDismiss: () => void;
  /**
   * Wants the version id, since a retry starts a new download of that version.
   */
  readonly onRetry: (versionId: string) => void;
}

function FailureNotice({ failures, onDismiss, onRetry }: FailureNoticeProps) {
  // No second entry means there is exactly one failure, which is told in full with its own retry.
  // Two or more are told as a number, with the list folded away. The caller must not pass an empty
  // list, which would read as 0 downloads. Version ids are the list keys, so they must differ.
  const [only, another] = failures;
  const textOf = ({ title, message }: FailedVideo) => (
    <>
      <VideoTitle title={title || 'Video'} />
      {` · ${message}`}
    </>
  );
  return (
    <HostNotice
      tone="error"
      title="Video Download Failed"
      message={only && !another ? textOf(only) : `${failures.length} recent downloads could not finish.`}
      onDismiss={onDismiss}
    >
      {only && !another ? (
        <Button tone="link" onClick={() => onRetry(only.versionId)}>
          Retry download
        </Button>
      ) : (
        <details className={styles.more}>
          <Summary>View failed downloads</Summary>
          <ul>
            {failures.map((failed) => (
              <li key={failed.versionId}>
                <p>{textOf(failed)}</p>
                <Button
                  tone="link"
                  aria-label={`Retry download for ${failed.title || 'video'}`}
                  onClick={() => onRetry(failed.versionId)}
                >
                  Retry download
                </Button>
              </li>
            ))}
          </ul>
        </details>
      )}
    </HostNotice>
  );
}
