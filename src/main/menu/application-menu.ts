import { isDeepStrictEqual } from 'node:util';
import type { WorkspaceMenuContext } from '../../bridges/shell.ts';
import { queueOnSingerDisplay } from '../displays/queue-view.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { DispatchMenuAction } from './menu-items.ts';
import {
  applicationMenu,
  INITIAL_WORKSPACE_MENU_CONTEXT,
  type MenuCapabilities,
  type MenuInputs,
} from './menu-template.ts';

/** The menu follows the show and the preferences; it is built anew only when something that it is made of changed. */
export interface ApplicationMenu {
  refresh(): void;
  /** Also when nothing changed. */
  rebuild(): void;
  /** What the host window last said of itself. */
  setContext(context: WorkspaceMenuContext): void;
}

export function createApplicationMenu(
  running: Running,
  services: Uses<'internetRoom' | 'queueDisplay' | 'underWay'>,
  releasePage: string | null,
  dispatch: DispatchMenuAction,
): ApplicationMenu {
  let context = INITIAL_WORKSPACE_MENU_CONTEXT;
  let madeOf: MenuInputs | null = null;

  const inputs = (): MenuInputs => {
    const { queueDisplay, internetRoom } = services;
    const { visible, canMove } = queueDisplay;
    return {
      settings: running.settings,
      platform: process.platform,
      context,
      singerDisplayVisible: running.singerDisplay?.visible ?? false,
      liveQueue: internetRoom.menuContext(),
      queueDisplay: {
        visible,
        canMove,
        canPage: visible || (running.displayReady && queueOnSingerDisplay(running, services)),
      },
      capabilities: capabilitiesOf(services, releasePage),
    };
  };

  /** The window moves a mark at once. It goes back to what is stored, and follows when the choice has been saved. */
  const choose: DispatchMenuAction = (action) => {
    dispatch(action);
    menu.rebuild();
  };

  const menu: ApplicationMenu = {
    refresh() {
      const next = inputs();
      if (madeOf && isSame(next, madeOf)) return;
      madeOf = next;
      running.desktop.setMenu(applicationMenu(next, choose));
    },
    rebuild() {
      madeOf = null;
      menu.refresh();
    },
    setContext(next) {
      context = next;
      menu.refresh();
    },
  };
  return menu;
}

/** The preferences are a long record that is replaced, never changed. */
function isSame({ settings, ...others }: MenuInputs, { settings: lastSettings, ...lastOthers }: MenuInputs): boolean {
  return settings === lastSettings && isDeepStrictEqual(others, lastOthers);
}

function capabilitiesOf(services: Uses<'internetRoom'>, releasePage: string | null): MenuCapabilities {
  return {
    internetRoom: services.internetRoom.client !== null,
    releaseNotes: releasePage !== null,
  };
}
