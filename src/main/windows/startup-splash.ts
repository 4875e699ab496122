/*
 * Shows a small window in the middle of the primary monitor while the host window is prepared. It
 * ends in one of two ways: the application dismisses it, or the user closes it or follows its quit
 * link, which quits the application. `dismissing` tells the two apart. The website's link leads to
 * the browser, and `giveWayTo` then leaves the focus there.
 */
import { resolveMelvaneTheme } from '../../domain/settings/workspace.ts';
import type { AppWindow, Rectangle } from '../../platform/platform.ts';
import { MELVANE_PRODUCT_NAME } from '../../shared/product-names.ts';
import type { Running } from '../running.ts';

const WIDTH = 620;
const HEIGHT = 360;
/**
 * For both sides together, so at least 16 remain on each side of a splash that had to shrink.
 */
const MARGIN = 32;
/** Where the page's quit link leads. */
const QUIT_ADDRESS = 'about:blank#quit-melvane-startup';

/** What the host sees until the host window is ready. */
export interface StartupSplash {
  focus(): void;
  /** Shows the host window and goes. */
  giveWayTo(hostWindow: AppWindow): Promise<void>;
  dismiss(): void;
}

export async function openSplash(
  { application, desktop, settings, reportFault }: Running,
  website: string | null,
): Promise<StartupSplash> {
  const theme = resolveMelvaneTheme(settings.appearance, desktop.colourScheme.prefersDark);
  const monitors = desktop.monitors.all();
  // Without a primary monitor the first one is taken, and without any the bounds rest on an
  // assumed area.
  const { width, height, ...position } = splashBounds(
    (monitors.find(({ primary }) => primary) ?? monitors[0])?.workArea,
  );
  // A null website adds no parameter at all.
  const about = new URLSearchParams({ theme, ...(website && { website }) });
  const window = await desktop.createWindow({
    page: `splash/index.html?${about}`,
    title: MELVANE_PRODUCT_NAME,
    width,
    height,
    position,
    background: theme === 'night' ? '#090E18' : '#FDFEF8',
    shown: 'focused',
    zoom: 1,
    bridge: null,
    menu: 'none',
  });
  let dismissing = false;
  let websiteOpened = false;

  const dismiss = () => {
    if (dismissing) return;
    // Set before the window is destroyed, because its `closed` event would otherwise quit the
    // application.
    dismissing = true;
    // It may be on its way out already.
    window.destroy().catch(() => {});
  };

  window.linkFollowed.subscribe((address) => {
    if (address === QUIT_ADDRESS) return application.quit();
    // Links to anywhere else are ignored.
    if (address !== website) return;
    // Set before the browser has answered, so that a handover in the meantime already leaves the
    // focus alone. A failure takes it back.
    websiteOpened = true;
    desktop.programs.openAddress(address).catch((error: unknown) => {
      websiteOpened = false;
      reportFault(error);
    });
  });
  window.closed.subscribe(() => {
    if (!dismissing) application.quit();
  });
  // A splash without its page is of no use, but the start goes on: it is dismissed, which doesn't
  // quit.
  window.pageLost.subscribe(dismiss);
  window.load().catch(dismiss);

  return {
    focus: () => void window.focus().catch(reportFault),
    async giveWayTo(hostWindow) {
      // The host may have gone to another program in the meantime, and is left there.
      const isElsewhere = websiteOpened || (window.alive && window.visible && !window.focused);
      // The host window comes first, so that there is no moment without a window.
      await hostWindow.show(!isElsewhere);
      dismiss();
    },
    dismiss,
  };
}

/**
 * In the middle of the work area, at most 620 by 360. In an area of 1920 by 1040 at 0, 0 it keeps
 * its full size and lies at x = 650, y = 340.
 */
function splashBounds(workArea: Rectangle | undefined): Rectangle {
  // Just large enough for the full size, which then lies at 16, 16.
  const area = workArea ?? { x: 0, y: 0, width: WIDTH + MARGIN, height: HEIGHT + MARGIN };
  // At least 1, even where the area is narrower than the margin.
  const width = Math.max(1, Math.min(WIDTH, area.width - MARGIN));
  const height = Math.max(1, Math.min(HEIGHT, area.height - MARGIN));
  return {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round((area.height - height) / 2),
    width,
    height,
  };
}
