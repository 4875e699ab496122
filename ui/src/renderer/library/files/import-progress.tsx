/*
 * Shows the import job from the host state: its heading and counts, the file in work while it is
 * active, and the list of file results. Progress flows down as a prop, and the cancel button only
 * sends a request through the bridge, so its effect appears when new progress arrives. Without a
 * job it draws nothing, or a problem if the status could not be read.
 */
import { useState } from 'react';
import type { ImportJobProgress, ImportPhase } from '../../../../../src/bridges/library.ts';
import { formatByteSize } from '../../../components/byte-size.ts';
import { classNames } from '../../../components/class-names.ts';
import { Problem, Spinner } from '../../../components/signs.tsx';
import { SteadyButton } from '../../../components/steady-button.tsx';
import { Tooltip } from '../../../components/tooltip.tsx';
import { useHost, useHostState } from '../../host/host.ts';
import { useAction } from '../../host/use-action.ts';
import { isImportActivePhase } from '../import-texts.ts';
import styles from './import-progress.module.css';
import { ImportResults } from './import-results.tsx';

/** How far the import is, or how the last one ended. Each place where it stands turns the pages of its results by itself. */
export function ImportProgress() {
  const progress = useHostState((state) => state.importProgress);
  const failed = useHostState((state) => state.importStatusFailed);
  // The job id as key gives another import a new panel, so the cancel error, the last file name
  // and the results page of the former one do not carry over. Known progress also takes precedence
  // over a failed status.
  if (progress) return <ImportProgressPanel key={progress.jobId} progress={progress} />;
  return failed && <Problem>Import status is unavailable.</Problem>;
}

/**
 * Scanning and hashing share a heading, so it stays the same when the import passes from one to
 * the other.
 */
const HEADINGS: Readonly<Record<ImportPhase, string>> = {
  scanning: 'Import in progress',
  hashing: 'Import in progress',
  cancelling: 'Cancelling import…',
  completed: 'Import complete',
  cancelled: 'Import cancelled',
  failed: 'Import stopped',
};

function ImportProgressPanel({ progress }: { readonly progress: ImportJobProgress }) {
  const { bridge } = useHost();
  const { busy: cancelAsked, message: error, run } = useAction();
  const { jobId, phase, discovered, processed } = progress;
  const active = isImportActivePhase(phase);
  const counts = countsOf(progress);

  const cancel = () =>
    run(async () => {
      // Cancelling can fail in two ways: a rejected call gets a wording of its own, and a false
      // reply means that the job was already over. Both are thrown so that run can show them.
      const isCancelled = await bridge.imports.cancel(jobId).catch(() => {
        throw new Error('Could not cancel the import.');
      });
      if (!isCancelled) throw new Error('The import has already finished.');
    }, '');
  return (
    <section className={styles.panel} aria-label="Import progress">
      <header className={classNames(!active && styles.ended)}>
        {active && <Spinner />}
        <h3>{HEADINGS[phase]}</h3>
        {phase === 'completed' && discovered === 0 && <p>No supported karaoke files were found.</p>}
        <p role="status" title={active ? undefined : counts}>
          {counts}
        </p>
      </header>
      {active && (
        <div className={styles.cancel}>
          <SteadyButton disabled={cancelAsked || phase === 'cancelling'} onClick={cancel}>
            Cancel import
          </SteadyButton>
        </div>
      )}
      {active && (
        <>
          <FileInWork progress={progress} />
          <p className={styles.hint}>
            Folder totals grow as files are discovered. Large or cloud-only files may take time to download and
            fingerprint. Playback controls remain available.
          </p>
        </>
      )}
      {phase === 'cancelled' && (
        <p>Files not yet discovered were not processed. Songs already imported remain in the library.</p>
      )}
      {phase === 'failed' && (
        <p>The import stopped before all files could be processed. Songs already imported remain in the library.</p>
      )}
      <Problem>{error}</Problem>
      <ImportResults jobId={jobId} processed={processed} />
    </section>
  );
}

/**
 * Gives a line such as "3 processed · 2 imported · 1 duplicate · 0 failed · 1 folder scanned".
 * Processed, imported, duplicates and failed are told even at zero.
 */
function countsOf(progress: ImportJobProgress): string {
  const { processed, imported, duplicates, failed, directoriesScanned, skippedUnsupported } = progress;
  // Pairs of a count and its wording, singular at exactly one; pairs with a count of zero are left
  // out below.
  const others = [
    [progress.cancelled, 'cancelled'],
    [progress.needsReview, progress.needsReview === 1 ? 'needs metadata review' : 'need metadata review'],
    [directoriesScanned, directoriesScanned === 1 ? 'folder scanned' : 'folders scanned'],
    [skippedUnsupported, skippedUnsupported === 1 ? 'other file skipped' : 'other files skipped'],
  ] as const;
  return [
    `${processed} processed · ${imported} imported`,
    `${duplicates} ${duplicates === 1 ? 'duplicate' : 'duplicates'} · ${failed} failed`,
    ...others.filter(([count]) => count > 0).map(([count, what]) => `${count} ${what}`),
  ].join(' · ');
}

function FileInWork({ progress: { phase, current } }: { readonly progress: ImportJobProgress }) {
  // Between two files there is none for a moment: the last one stays, or the names would flicker.
  const [shown, setShown] = useState(current);
  // React allows a component to set its own state while rendering and renders it again at once.
  // The comparison ends this: on the second pass both are the same object.
  if (current && current !== shown) setShown(current);
  // Before the first file is known, an empty box with the same class stands where the file line
  // will be.
  if (!shown) return <div className={styles.file} />;

  const { name, bytesRead, bytesTotal, retry, converting } = shown;
  // Without a total, the progress element gets no value and the browser shows it as indeterminate.
  const measured = bytesTotal > 0;
  // Converting takes precedence over the phase: a file being converted during the scan is labelled
  // Converting.
  const unmeasuredLabel = `${converting ? 'Converting' : phase === 'scanning' ? 'Scanning' : 'Preparing'} ${name}`;
  // With a total, both sizes are told; otherwise only what has been read so far.
  const size = measured ? `${formatByteSize(bytesRead)} / ${formatByteSize(bytesTotal)}` : formatByteSize(bytesRead);
  // The bar is capped at its maximum: 120 bytes read of 100 still gives 100, as a file may grow
  // while it is read.
  return (
    <>
      <div className={styles.file}>
        <Tooltip text={name}>
          <span className={styles.name} dir="auto">
            {name}
          </span>
        </Tooltip>
        <progress
          aria-label={measured ? `Hashing ${name}` : unmeasuredLabel}
          {...(measured && { value: Math.min(bytesRead, bytesTotal), max: bytesTotal })}
        />
        <span className={styles.size}>
          {converting ? 'Converting paired lyrics and audio' : phase === 'scanning' ? '' : size}
        </span>
      </div>
      {retry && <p>{`File changed while reading. Retrying ${retry} of 2 with a full check.`}</p>}
    </>
  );
}
