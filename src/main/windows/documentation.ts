/*
 * Opens the help window at the first request and uses it again for later ones. A request passes
 * through `openFirst` while no living window is known: create, load, remember in `opened`, show.
 * Later requests load the wanted topic into that window and bring it forward. `opening` stands for
 * a first opening under way, and a request that finds it set waits before it looks at `opened`.
 */
import type { AppWindow } from '../../platform/platform.ts';
import type { Running } from '../running.ts';

/** The window with the help pages. There is only one. */
export interface Documentation {
  /** `guide`: a topic or one of its headings, such as "import-jobs/bring-in-songs"; null: where the reader was. */
  open(guide: string | null): Promise<void>;
}

export function createDocumentation(running: Running): Documentation {
  let opened: AppWindow | null = null;
  let opening: Promise<void> | null = null;

  const openFirst = async (guide: string | null) => {
    const { application, reportFault } = running;
    let window: AppWindow | null = null;
    try {
      window = await createHelpWindow(running);
      await (guide === null ? window.load() : window.loadAt(guide));
      // The reader can close the window while its page loads. Then `opened` isn't set, and nothing
      // is shown or reported.
      if (!window.alive) return;
      opened = window;
      await window.show(true);
    } catch (error) {
      // The reader may have closed it, or the application.
      if (running.shuttingDown || window?.alive === false) return;
      reportFault(error);
      // The window is still hidden if loading failed, so nobody could close it by hand. It is null
      // if creating it failed.
      await window?.destroy();
      await application.showErrorBox(
        'Documentation unavailable',
        'Melvane could not open its bundled documentation. Reinstall the current version and try again.',
      );
    }
  };

  return {
    async open(guide) {
      if (opening) await opening;
      if (!opened?.alive) {
        // `openFirst` deals with a failed load itself, and `finally` clears `opening` either way,
        // so the next request can try again.
        opening = openFirst(guide).finally(() => {
          opening = null;
        });
        return opening;
      }
      if (guide !== null) await opened.loadAt(guide);
      await opened.show(true);
    },
  };
}

async function createHelpWindow({ desktop, reportFault }: Running): Promise<AppWindow> {
  const window = await desktop.createWindow({
    page: 'help/index.html',
    title: 'Melvane Documentation',
    width: 1000,
    height: 760,
    position: null,
    background: desktop.colourScheme.prefersDark ? '#090e18' : '#fdfef8',
    shown: 'hidden',
    zoom: 1,
    bridge: null,
    menu: 'none',
  });
  window.pageLost.subscribe((loss) => {
    // Only a lost connection is answered by loading again in the same window.
    (loss === 'connection' ? window.load() : window.destroy()).catch(reportFault);
  });
  return window;
}
