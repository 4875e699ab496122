/*
 * Puts together the update state for this run from settings, deployment and platform. An updater
 * needs a packaged build, a kind that can be told, a release origin and a key. A packaged build
 * that lacks one of these gets null, as does a run where making the updater throws. An unpackaged
 * run still gets an object, which reports itself as unavailable.
 */
import { join } from 'node:path';
import { desktopUpdates } from '../../bridges/desktop-updates.ts';
import type { Running } from '../running.ts';
import { MelvaneDesktopUpdates } from './melvane-desktop-updates.ts';
import { removeOldCopies } from './replace-app-image.ts';
import { installedWindows, melvaneUpdateKind } from './update-kind.ts';
import { createDesktopUpdater, type Updater } from './updater.ts';

/** Null: nobody has said where the releases of this build lie, or they can't be told apart from it. */
export function openUpdates(running: Running): MelvaneDesktopUpdates | null {
  const { settings, reportFault } = running;
  // The AppImage runtime sets this variable to the path of the file that was started.
  const appImage = (process.platform === 'linux' && process.env.APPIMAGE) || null;
  let updater: Updater | null;
  try {
    updater = createUpdater(running, appImage);
  } catch (error) {
    reportFault(error);
    return null;
  }
  if (updater === null && running.application.facts.packaged) return null;
  // Runs on in the background: a failure is reported, and the updater works without it.
  if (updater && appImage) removeOldCopies(appImage).catch(reportFault);
  return new MelvaneDesktopUpdates({
    updater,
    mode: settings.desktopUpdateMode,
    appImage,
    publish(snapshot) {
      // During a shutdown the host isn't told any more, though the object still keeps its latest
      // snapshot.
      if (!running.shuttingDown) running.tellHost(desktopUpdates.onDesktopUpdate, snapshot);
    },
    reportFault,
  });
}

function createUpdater(running: Running, appImage: string | null): Updater | null {
  const { packaged, version, resourcesFolder } = running.application.facts;
  const { releaseOrigin, releaseKey } = running.deployment;
  const kind = melvaneUpdateKind(process.platform, appImage, installedWindows(resourcesFolder));
  if (!packaged || !kind || !releaseOrigin || !releaseKey) return null;
  return createDesktopUpdater({
    product: 'melvane',
    runningVersion: version,
    cacheFolder: join(running.profileFolder, 'desktop-updates'),
    mode: running.settings.desktopUpdateMode,
    kind,
    platform: process.platform,
    arch: process.arch,
    releaseOrigin,
    releaseKey,
  });
}
