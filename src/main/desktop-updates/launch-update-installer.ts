import type { SystemPrograms } from '../../platform/platform.ts';

/** `silentRestart`: the installer for Windows asks nothing and starts the application again. */
export async function launchUpdateInstaller(
  programs: Pick<SystemPrograms, 'openFile' | 'startDetached'>,
  path: string,
  silentRestart: boolean,
): Promise<void> {
  if (silentRestart && process.platform === 'win32') {
    try {
      return await programs.startDetached(path, ['/S', '--updated', '--force-run']);
    } catch {
      // Then it asks the host, as after a double-click.
    }
  }
  await programs.openFile(path);
}
