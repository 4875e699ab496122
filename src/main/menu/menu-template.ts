/*
 * Describes the whole application menu as a function of its inputs. `applicationMenu` joins the
 * inputs, the item makers and `fileEnabled` into one `Build`, hands it to a function per menu, and
 * wraps the label and items that come back into top-level submenus. Nothing is remembered or
 * performed here: a choice goes out through `dispatch`, and a new mark or a greyed item appears
 * when the caller builds again with changed inputs.
 */
import type { WorkspaceMenuContext } from '../../bridges/shell.ts';
import { HOST_PANELS } from '../../domain/settings/host-layout.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { KARAOKE_PAIR_IMPORT_LABEL } from '../../domain/settings/shortcuts.ts';
import { ACCENT_COLORS, APPEARANCE_FONTS } from '../../domain/settings/vocabularies.ts';
import type { MenuItem } from '../../platform/menus.ts';
import { MELVANE_PRODUCT_NAME, MELVANE_PUBLISHER_NAME } from '../../shared/product-names.ts';
import type { LiveQueueMenuContext } from '../rooms/internet-room.ts';
import { liveQueueMenu } from './live-queue-menu.ts';
import {
  type DispatchMenuAction,
  grouped,
  itemMakers,
  type QueueDisplayAction,
  standard,
  submenu,
} from './menu-items.ts';

/** What isn't there has no place in the menu. */
export interface MenuCapabilities {
  readonly internetRoom: boolean;
  readonly releaseNotes: boolean;
}

export interface MenuInputs {
  readonly settings: Settings;
  readonly platform: NodeJS.Platform;
  readonly context: WorkspaceMenuContext;
  readonly singerDisplayVisible: boolean;
  readonly liveQueue: LiveQueueMenuContext;
  /**
   * `canMove` counts only together with `visible`; `canPage` is taken as it comes, without a look
   * at `visible`.
   */
  readonly queueDisplay: { readonly visible: boolean; readonly canMove: boolean; readonly canPage: boolean };
  readonly capabilities: MenuCapabilities;
}

export const INITIAL_WORKSPACE_MENU_CONTEXT: WorkspaceMenuContext = {
  busy: false,
  modal: false,
  videoImportBlocked: false,
  canPlay: false,
  canStop: false,
  performanceActive: false,
  canSeek: false,
};

/**
 * To add an item: its label, the id of its action, and when it can be chosen, in one of the menus below. A new id is a
 * `MainAction`, done in `menu-actions.ts`, or a `HostAction`, done by the host window. An item may depend on anything in
 * `MenuInputs`: the menu follows all of it.
 */
export function applicationMenu(inputs: MenuInputs, dispatch: DispatchMenuAction): readonly MenuItem[] {
  // `fileEnabled` is false as soon as `busy` or `modal` is set, and is worked out once so that the
  // menus agree on it. The three parts share one object, so a new input must not be called `item`,
  // `radio`, `checkbox` or `zoom`: the later spread would replace it.
  const build = { ...inputs, ...itemMakers(dispatch), fileEnabled: !inputs.context.busy && !inputs.context.modal };
  const menus = [
    ...(inputs.platform === 'darwin' ? [applicationItems(build)] : []),
    fileMenu(build),
    editMenu(build),
    viewMenu(build, dispatch),
    playbackMenu(build),
    windowMenu(build),
    helpMenu(build),
  ];
  return menus.map(([label, items]) => submenu(label, true, items));
}

type Build = MenuInputs & ReturnType<typeof itemMakers> & { readonly fileEnabled: boolean };
type Menu = readonly [label: string, items: readonly MenuItem[]];

/**
 * For macOS alone, where it comes first. It holds quit, which "File" leaves out on that platform,
 * and offers the same `about` and `preferences` actions as "Help" and "Edit" do.
 */
function applicationItems({ item, context }: Build): Menu {
  return [
    MELVANE_PRODUCT_NAME,
    grouped(
      [item(`About ${MELVANE_PRODUCT_NAME}`, 'about', !context.modal)],
      [item('Preferences…', 'preferences', true)],
      standard('services'),
      standard('hide', 'hide-others', 'show-all'),
      standard('quit'),
    ),
  ];
}

function fileMenu({ item, fileEnabled, context, platform }: Build): Menu {
  // A block on video import reaches the first two items but not the karaoke pairs: with
  // `videoImportBlocked` set and the host idle, `canImport` is false and `fileEnabled` true.
  const canImport = fileEnabled && !context.videoImportBlocked;
  return [
    'File',
    grouped(
      [
        item('Import Video…', 'importVideo', canImport),
        item('Import Folder…', 'importDirectory', canImport),
        item(`${KARAOKE_PAIR_IMPORT_LABEL}…`, 'importCdg', fileEnabled),
      ],
      [item('Save Session As…', 'backupShow', fileEnabled), item('Load Session…', 'restoreShow', fileEnabled)],
      [
        item('Import Configuration…', 'importConfiguration', fileEnabled),
        item('Export Current Configuration…', 'exportConfiguration', fileEnabled),
      ],
      platform === 'darwin' ? [] : standard('quit'),
    ),
  ];
}

/**
 * "Preferences…" stays open whatever the host is doing, while "Find Song" follows `fileEnabled`.
 * The editing roles get no state from here, since a standard item carries just its role.
 */
function editMenu({ item, fileEnabled }: Build): Menu {
  return [
    'Edit',
    grouped(standard('undo', 'redo'), standard('cut', 'copy', 'paste', 'select-all'), [
      item('Find Song', 'search', fileEnabled),
      item('Preferences…', 'preferences', true),
    ]),
  ];
}

/**
 * `dispatch` comes beside the `Build` because `liveQueueMenu` takes the function itself and not
 * the makers made from it. The four submenus for looks close while `busy` and stay open under
 * `modal`; the live queue does the reverse.
 */
function viewMenu(build: Build, dispatch: DispatchMenuAction): Menu {
  const { item, radio, zoom, settings, context, liveQueue, capabilities, platform } = build;
  const { appearance, accentColor, fontFamily, layout } = settings;
  // The label of an accent color is made from its id: "blue" would read "Blue" and send
  // `accent:blue`.
  const capitalised = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);
  return [
    'View',
    grouped(
      [
        submenu(
          'Appearance',
          !context.busy,
          grouped(
            [item('Appearance Settings…', 'appearance', true)],
            [
              radio('Follow System', 'appearance:system', appearance === 'system'),
              radio('Night', 'appearance:night', appearance === 'night'),
              radio('Day', 'appearance:day', appearance === 'day'),
            ],
          ),
        ),
        submenu(
          'Choose Accent Color',
          !context.busy,
          ACCENT_COLORS.map((color) => radio(capitalised(color), `accent:${color}`, accentColor === color)),
        ),
        submenu(
          'Font',
          !context.busy,
          APPEARANCE_FONTS.map(({ id, label }) => radio(label, `font:${id}`, fontFamily === id)),
        ),
        submenu('Layout', !context.busy, [
          radio('Standard', 'layoutStandard', layout === 'standard'),
          radio('Wider Singer Rotation', 'layoutRotation', layout === 'rotation'),
          radio('Wide Song Library', 'layoutLibrary', layout === 'library'),
        ]),
      ],
      capabilities.internetRoom
        ? [submenu('Dada Rorav', !context.modal, liveQueueMenu(liveQueue, dispatch, 'view'))]
        : [],
      [
        zoom('Zoom In', 'zoomIn', 'Equal', platform),
        zoom('Zoom Out', 'zoomOut', 'Minus', platform),
        zoom('Reset Zoom', 'resetZoom', 'Digit0', platform),
      ],
    ),
  ];
}

/**
 * "Stop" asks for `canStop` alone, so a performance can be ended even when `fileEnabled` is false.
 * The others need both: with `canSeek` and `busy` true, seeking is greyed.
 */
function playbackMenu({ item, fileEnabled, context }: Build): Menu {
  const { canPlay, canStop, performanceActive, canSeek } = context;
  return [
    'Playback',
    grouped(
      [
        item('Play / Pause', 'playPause', fileEnabled && canPlay),
        item('Stop', 'stop', canStop),
        item('Restart Current Song', 'previous', fileEnabled && performanceActive),
        item('Skip Song…', 'skip', fileEnabled && performanceActive),
      ],
      [
        item('Rewind 10 Seconds', 'seekBackward', fileEnabled && canSeek),
        item('Forward 10 Seconds', 'seekForward', fileEnabled && canSeek),
      ],
    ),
  ];
}

/**
 * The items inside "Panels" say true because the submenu itself already follows `fileEnabled`. The
 * ticks are read from `settings.hostVisiblePanels`, so a toggle shows once the settings have
 * changed and the menu is built again.
 */
function windowMenu(build: Build): Menu {
  const { item, checkbox, settings, fileEnabled, singerDisplayVisible } = build;
  return [
    'Window',
    grouped(
      standard('minimise', 'close'),
      [
        item('Show Host Window', 'showHostWindow', true),
        item('Toggle Host Full Screen', 'toggleHostFullscreen', true),
        submenu(
          'Panels',
          fileEnabled,
          grouped(
            [item('Choose Visible Panels…', 'chooseVisiblePanels', true)],
            HOST_PANELS.map(({ id, label }) =>
              checkbox(label, { type: 'togglePanel', id }, settings.hostVisiblePanels[id]),
            ),
            [
              item('Reset Visible Panels', 'resetVisiblePanels', true),
              item('Save Current View…', 'saveWorkspaceView', true),
            ],
          ),
        ),
      ],
      [
        item('Open Singer Display', 'singerDisplay', fileEnabled),
        item('Toggle Singer Display Full Screen', 'toggleFullscreen', fileEnabled && singerDisplayVisible),
        queueDisplayMenu(build),
      ],
    ),
  ];
}

function queueDisplayMenu({ item, fileEnabled, queueDisplay }: Build): MenuItem {
  const { visible, canMove, canPage } = queueDisplay;
  // Adds `fileEnabled` to the item's own condition, so the calls below state only what is special
  // to them. With a visible display that can't move, "Toggle Full Screen" can be chosen and "Move
  // to Display…" can't.
  const choose = (label: string, action: QueueDisplayAction, enabled: boolean) =>
    item(label, { type: 'queueDisplay', action }, fileEnabled && enabled);
  return submenu(
    'Queue Display',
    fileEnabled,
    grouped(
      [
        choose('Open Queue Display', 'open', true),
        choose('Move to Display…', 'move', visible && canMove),
        choose('Toggle Full Screen', 'toggleFullscreen', visible),
      ],
      [choose('Previous Page', 'previousPage', canPage), choose('Next Page', 'nextPage', canPage)],
    ),
  );
}

/**
 * "What's New" is spread into its group, so without release notes the group shrinks to the update
 * check and the lines around it stay. The update check and both "About" items wait for `modal` to
 * end, but not for `busy`.
 */
function helpMenu({ item, context, capabilities }: Build): Menu {
  return [
    'Help',
    grouped(
      [item('Documentation', 'documentation', true), item('Keyboard Shortcuts', 'keybindings', true)],
      [
        ...(capabilities.releaseNotes ? [item("What's New", 'whatsNew', true)] : []),
        item('Check for Updates', 'checkDesktopUpdate', !context.modal),
      ],
      [
        item('About', 'about', !context.modal),
        item(`About ${MELVANE_PUBLISHER_NAME}`, 'aboutPublisher', !context.modal),
      ],
    ),
  ];
}
