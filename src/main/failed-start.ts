import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ApplicationLife } from '../platform/application-life.ts';
import { isWithoutMonitor } from '../platform/browser.ts';
import { reasonOf, sentenceOf } from '../shared/failure.ts';
import { APPLICATION_NAME } from '../shared/product-names.ts';
import type { FirstSteps } from './first-steps.ts';
import { startApplicationDesktop } from './start-desktop.ts';

/**
 * Shows why the application can't start, and resolves when the user has read it. Where no browser came up, another is
 * started for it, with a profile that can't be what is broken.
 */
export async function showFailedStart({ application, desktop }: FirstSteps, error: unknown): Promise<void> {
  // Where that fails too, the error box finds another way.
  if (!isWithoutMonitor()) await desktop.catch(() => startSpareDesktop(application)).catch(() => {});
  await application.showErrorBox(`Unable to start ${APPLICATION_NAME}`, sentenceOf(error) || reasonOf(error));
}

async function startSpareDesktop(application: ApplicationLife): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'melvane-start-'));
  // By then the browser has ended.
  process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  await startApplicationDesktop(application, folder, () => {});
}
