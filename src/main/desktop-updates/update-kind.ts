import { lstatSync } from 'node:fs';
import { join } from 'node:path';
import type { ArtifactKind } from './release.ts';

/** The installer for Windows leaves an empty file beside the resources. */
export function installedWindows(resourcesFolder: string): boolean {
  try {
    const mark = lstatSync(join(resourcesFolder, 'qmr-melvane-installed'));
    return mark.isFile() && mark.size === 0;
  } catch {
    return false;
  }
}

/** What this build is replaced by; null: there are no releases for this system. */
export function melvaneUpdateKind(
  platform: NodeJS.Platform,
  appImage: string | null,
  installed: boolean,
): ArtifactKind | null {
  if (platform === 'win32') return installed ? 'nsis' : 'zip';
  if (platform === 'darwin') return 'pkg';
  if (platform === 'linux') return appImage ? 'appimage' : 'deb';
  return null;
}
