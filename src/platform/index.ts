/*
 * Starts the page server, the windows and the watchers in the order in which they depend on each
 * other, then joins them into the one Desktop object that the application works with. Dialogs,
 * menus and message boxes talk to the pages through the layer of the windows; the clipboard and
 * the pictures get a function that fetches a page. While the desktop is open, a timer keeps the
 * monitors and the windows up to date.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ApplicationLife } from './application-life.ts';
import { framesLieOutside, isWithoutMonitor } from './browser.ts';
import { browserFolderOf } from './browser-profile.ts';
import { createClipboard } from './clipboard.ts';
import { watchColourScheme } from './colour-scheme.ts';
import { ignoreGone } from './devtools.ts';
import { createWindowDialogs } from './dialogs-asking.ts';
import { reportFault } from './faults.ts';
import { createFileDialogs } from './files-dialog.ts';
import { createMenus } from './menus-windows.ts';
import { createMessageBoxes } from './message-box.ts';
import { createMessageDesk } from './messages.ts';
import { centreOnPrimary, watchMonitors } from './monitors.ts';
import { createOutsidePages } from './outside-page.ts';
import { type StartPage, startPageServer } from './page-server.ts';
import { createPictures } from './pictures.ts';
import type { Desktop, Rectangle } from './platform.ts';
import { createSystemPrograms } from './programs.ts';
import { createWindows } from './windows.ts';

/** The browser doesn't say when the user moves a window or plugs in a monitor. */
const LOOK_AGAIN_MS = 250;

/** Title and colour are those of the first window until a page fills it. */
export interface DesktopOptions extends StartPage {
  /** The browser has its own profile in it. */
  readonly profileFolder: string;
  readonly pagesFolder: string;
  /** Called as soon as the browser's process runs: it needs most of the time. */
  readonly comingUp: () => void;
}

export async function startDesktop(
  application: Pick<ApplicationLife, 'facts' | 'quit' | 'attachDesktop'>,
  options: DesktopOptions,
): Promise<Desktop> {
  if (isWithoutMonitor()) console.log('There is no monitor: the windows are open, but nobody sees them.');
  const { pagesFolder, profileFolder } = options;
  const server = await startPageServer(pagesFolder);
  const messages = createMessageDesk();
  const layerFile = join(pagesFolder, 'system.js');
  const icon = readFileSync(join(application.facts.resourcesFolder, 'branding/app.svg'), 'base64');
  const windows = createWindows({
    server,
    messages,
    browserFolder: browserFolderOf(profileFolder, application.facts.cacheFolder),
    startPage: options,
    comingUp: options.comingUp,
    icon: `data:image/svg+xml;base64,${icon}`,
    // Unlike the icon, which is read once, this file is read again at each call, so a later call
    // gets what is on disk by then.
    layerScript: () => readFileSync(layerFile, 'utf8'),
  });
  const monitors = watchMonitors(framesLieOutside());
  // Without a first page the caller gets no Desktop, and so no close(): the server must be closed
  // here before the error goes on.
  const firstPage = await windows.somePage().catch(async (error: unknown) => {
    await server.close();
    throw error;
  });
  // Both must end before the desktop is built: centre() reads monitors.all(), which this first
  // refresh fills.
  const [colourScheme] = await Promise.all([
    watchColourScheme(firstPage, windows.factsChanged),
    monitors.refresh(firstPage),
  ]);

  // Without a living page the monitors keep their last state, but the windows are still observed.
  const look = async () => {
    const page = windows.livingPage();
    // First: when a monitor is unplugged the system moves its windows, which isn't the user's wish.
    if (page) await monitors.refresh(page).catch(ignoreGone);
    await windows.observe();
  };
  const observer = setInterval(() => look().catch(reportFault), LOOK_AGAIN_MS);

  const centre = (size: Pick<Rectangle, 'width' | 'height'>) => centreOnPrimary(monitors.all(), size);
  // A window without a position gets the centred place, spread last so that it wins over the
  // caller's fields. With a position the options pass unchanged.
  const createWindow: Desktop['createWindow'] = (options) => {
    const place = options.position ? null : centre(options);
    return windows.create(place ? { ...options, ...place, position: place } : options);
  };
  const { layer } = windows;
  const outsidePages = createOutsidePages(profileFolder, application.facts.cacheFolder);
  const dialogs = createWindowDialogs(layer);
  const clipboard = createClipboard(windows.somePage);
  const showMessage = createMessageBoxes(layer, dialogs, createWindow, centre);
  const menus = createMenus(layer, {
    windows: windows.all,
    // A window whose options are unknown or name no menu counts as having none.
    menuOf: (window) => windows.optionsOf(window)?.menu ?? 'none',
    quit: application.quit,
    readClipboard: clipboard.readText,
  });
  const desktop: Desktop = {
    ...menus,
    createWindow,
    windows: windows.all,
    messages,
    serveMedia: server.serveMedia,
    monitors,
    colourScheme,
    clipboard,
    pictures: createPictures(windows.somePage),
    programs: createSystemPrograms(),
    files: createFileDialogs(layer, dialogs),
    openOutsidePage: outsidePages.open,
    showMessage,
    cancelDialogs: dialogs.cancelAll,
    // Asks one window after the other and stops at the first that stays alive; those closed before
    // it stay closed.
    async closeWindows() {
      for (const window of windows.all()) {
        await window.close();
        if (window.alive) return false;
      }
      return true;
    },
    // The timer stops first, so that no new look starts while the windows go. The server goes
    // last, because the pages load from it.
    async close() {
      clearInterval(observer);
      await Promise.all([outsidePages.closeAll(), windows.close()]);
      await server.close();
    },
  };
  application.attachDesktop(desktop);
  return desktop;
}
