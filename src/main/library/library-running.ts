/*
 * Narrows the running application to what the library works with, so that a test can provide an
 * object with these members alone.
 */
import type { ApplicationFacts } from '../../platform/application.ts';
import type { Desktop } from '../../platform/platform.ts';
import type { Running } from '../running.ts';

/** What the library uses of the running application. */
export type LibraryRunning = Pick<
  Running,
  | 'profileFolder'
  | 'store'
  | 'state'
  | 'settings'
  | 'hostWindow'
  | 'shuttingDown'
  | 'apply'
  | 'install'
  | 'broadcast'
  | 'tellHost'
  | 'reportFault'
> & {
  /**
   * Narrowed apart from the others, because Pick can only take a member whole.
   */
  readonly application: { readonly facts: Pick<ApplicationFacts, 'resourcesFolder'> };
  readonly desktop: Pick<Desktop, 'files' | 'programs' | 'showMessage'>;
};
