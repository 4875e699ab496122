import type { UnsavedExport } from '../../bridges/exports.ts';
import type { SessionBackupResult } from '../../bridges/sessions.ts';
import { ExportJobs } from './export-jobs.ts';

export interface SessionBackupPorts {
  /** The host's name for the new file; null: he gave up, or it is too late. */
  choose(): Promise<string | null>;
  /** Copies the show into a new file. */
  snapshot(path: string): Promise<void>;
  reportFault(error: unknown): void;
}

/** The whole show, saved as a file that can be loaded again. */
export class SessionBackup {
  readonly #ports: SessionBackupPorts;
  readonly #jobs: ExportJobs<{ readonly status: 'saved' }>;

  constructor(ports: SessionBackupPorts) {
    this.#ports = ports;
    this.#jobs = new ExportJobs(ports.reportFault);
  }

  /** A session is being saved, or what it left over isn't cleared away yet. */
  get underWay(): boolean {
    return this.#jobs.busy || this.#jobs.leftover !== null;
  }

  async start(): Promise<SessionBackupResult> {
    const end = await this.#jobs.run(async (): Promise<SessionBackupResult | UnsavedExport> => {
      if (this.#jobs.leftover) return this.#jobs.leftover;
      const path = await this.#ports.choose();
      if (path === null) return { status: 'cancelled' };
      return this.#jobs.save(() => this.#ports.snapshot(path), { status: 'saved' });
    });
    return told(end);
  }

  async retryCleanup(): Promise<SessionBackupResult> {
    return told(await this.#jobs.retryCleanup());
  }

  shutdown(): Promise<boolean> {
    return this.#jobs.shutdown();
  }
}

/** The page has one sentence for all that keeps a session from being saved. */
function told(end: SessionBackupResult | UnsavedExport): SessionBackupResult {
  if (end.status === 'cleanup-needed') return end;
  return { status: end.status === 'busy' || end.status === 'already-exists' ? 'failed' : end.status };
}

/** However the host wrote the ending. */
export function sessionSavePath(path: string): string {
  return `${path.replace(/(\.json)?\.zsn$/i, '').replace(/\.json$/i, '')}.json.zsn`;
}
