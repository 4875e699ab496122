import type { FileFilter } from '../../platform/dialogs.ts';
import type { Desktop } from '../../platform/platform.ts';
import type { Running } from '../running.ts';

interface Asking extends Pick<Running, 'hostWindow' | 'shuttingDown'> {
  readonly desktop: Pick<Desktop, 'files'>;
}

/** Lets the host choose a file. Null: he chose none, or the application is closing. */
export async function chooseFile(
  running: Asking,
  title: string,
  filters: readonly FileFilter[],
  button = 'Choose',
): Promise<string | null> {
  const { desktop, hostWindow } = running;
  if (!hostWindow || running.shuttingDown) return null;
  const path = await desktop.files.openFile(hostWindow, { title, button, startAt: null, filters });
  return running.shuttingDown ? null : path;
}
