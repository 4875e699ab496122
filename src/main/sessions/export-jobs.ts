/*
 * Runs export jobs one at a time and turns their failures into statuses that a window can show. A
 * job started through run calls save for the writing; if a temporary folder could not be removed,
 * save remembers it until retryCleanup or shutdown gets rid of it. writeNewTextExport is the
 * writer beneath, and it throws instead of returning a status.
 */
import { writeFile } from 'node:fs/promises';
import type { UnsavedExport } from '../../bridges/exports.ts';
import { CleanupNeeded, createNewFile, placeOfNewFile } from '../../machine/create-new-file.ts';
import { errorCode } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';

const BUSY = { status: 'busy' } as const;
const FAILED = { status: 'failed' } as const;

/** One job at a time. Nothing more is written while a temporary folder of the last file is left. */
export class ExportJobs<Saved extends { readonly status: 'saved' }> {
  readonly #reportFault: (error: unknown) => void;
  #job: Promise<unknown> | null = null;
  #isStopping = false;
  /**
   * Keeps the answer that was due as well, to give it once the cleanup succeeds. run and save do
   * not look at this; callers learn of it through the getter.
   */
  #leftover: { readonly cleanup: CleanupNeeded; readonly saved: Saved } | null = null;

  constructor(reportFault: (error: unknown) => void) {
    this.#reportFault = reportFault;
  }

  get busy(): boolean {
    return this.#job !== null || this.#isStopping;
  }

  get leftover(): { readonly status: 'cleanup-needed'; readonly published: boolean } | null {
    return this.#leftover && { status: 'cleanup-needed', published: this.#leftover.cleanup.published };
  }

  async run<Result>(work: () => Promise<Result>): Promise<Result | typeof BUSY | typeof FAILED> {
    // Nothing is queued: a second call is turned away at once and its work never begins.
    if (this.busy) return BUSY;
    const job = work();
    this.#job = job;
    try {
      return await job;
    } catch (error) {
      this.#reportFault(error);
      return FAILED;
    } finally {
      this.#job = null;
    }
  }

  /** Only within a job. `saved` is the answer when all went well. */
  async save(write: () => Promise<void>, saved: Saved): Promise<Saved | UnsavedExport> {
    try {
      await write();
      return saved;
    } catch (error) {
      // An existing file and a Refusal are ordinary outcomes and are not reported as faults.
      if (errorCode(error) === 'EEXIST') return { status: 'already-exists' };
      if (error instanceof Refusal) return FAILED;
      this.#reportFault(error);
      if (!(error instanceof CleanupNeeded)) return FAILED;
      this.#leftover = { cleanup: error, saved };
      return { status: 'cleanup-needed', published: error.published };
    }
  }

  retryCleanup(): Promise<Saved | UnsavedExport> {
    return this.run(() => this.#cleanUp());
  }

  async #cleanUp(): Promise<Saved | UnsavedExport> {
    if (this.#leftover === null) return { status: 'cancelled' };
    const { cleanup, saved } = this.#leftover;
    try {
      await cleanup.retryCleanup();
    } catch (error) {
      this.#reportFault(error);
      return { status: 'cleanup-needed', published: cleanup.published };
    }
    this.#leftover = null;
    // A published file is in place, so the answer is the one that was due. Otherwise only remains
    // were removed and nothing was saved.
    return cleanup.published ? saved : FAILED;
  }

  /** For good. False: a temporary folder is still left. */
  async shutdown(): Promise<boolean> {
    // Set before waiting, so that no new job slips in. The cleanup is then called directly, since
    // run would now answer busy.
    this.#isStopping = true;
    await this.#job?.catch(() => {});
    // With nothing left over the status is cancelled, which counts as done.
    return (await this.#cleanUp()).status !== 'cleanup-needed';
  }
}

/** Writes a new file that only its owner can read, whole or not at all. It replaces nothing. */
export async function writeNewTextExport(path: string, text: string | Uint8Array | Iterable<string>): Promise<void> {
  const place = await placeOfNewFile(path);
  if (place === null) throw new Refusal('Choose an absolute filename.');
  // The text goes to a temporary file first. The flag wx makes the write fail if that file already
  // exists.
  await createNewFile(place, { folder: '.qmr-export-', name: 'export.tmp', companions: [] }, (unfinished) =>
    writeFile(unfinished, text, { flag: 'wx', mode: 0o600 }),
  );
}
