import { appendFileSync, lstatSync, renameSync } from 'node:fs';
import { join } from 'node:path';

const LARGEST_LOG = 1024 * 1024;

export type DiagnosticEvent =
  | 'startup'
  | 'startup-failed'
  | 'show-reports-open-failed'
  | 'show-reports-write-failed'
  | 'renderer-exited'
  | 'configuration-failed'
  | 'media-error'
  | 'media-tool-prepare-failed'
  | 'room-online'
  | 'room-start-failed'
  | 'room-ended';

export interface DiagnosticLog {
  readonly path: string;
  /** Never fails: an event that can't be written is lost. */
  record(event: DiagnosticEvent): void;
}

/** What happened and when, in words that are safe to pass on: no messages, no paths, nobody's data. */
export function createDiagnosticLog(profileFolder: string): DiagnosticLog {
  const path = join(profileFolder, 'melvane.log');
  return {
    path,
    record(event) {
      const line = `${JSON.stringify({ time: new Date().toISOString(), event })}\n`;
      try {
        const present = lstatSync(path, { throwIfNoEntry: false });
        if (present && !present.isFile()) return;
        if (present && present.size + Buffer.byteLength(line) > LARGEST_LOG) renameSync(path, `${path}.1`);
        appendFileSync(path, line, { mode: 0o600 });
      } catch {
        // The code that records a failure must not meet another one.
      }
    },
  };
}
