import type { Readable } from 'node:stream';
import type { BridgeDescription } from './bridge.ts';
import type { FileDialogs, MessageBox } from './dialogs.ts';
import type { MenuItem } from './menus.ts';
import type { OutsidePage, OutsidePageOptions } from './outside-page.ts';
import type { Signal } from './signal.ts';

export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface Monitor {
  /** A whole number that stays the same for the same monitor, also after a restart. */
  readonly id: number;
  readonly label: string;
  readonly bounds: Rectangle;
  /** Where a window may stand so that all of it is seen, its frame too. */
  readonly workArea: Rectangle;
  readonly primary: boolean;
}

export interface Monitors {
  /** In a stable order. */
  all(): readonly Monitor[];
  readonly added: Signal<Monitor>;
  readonly removed: Signal<Monitor>;
}

/** Passed to listeners that may refuse what is about to happen. */
export interface Refusable {
  refuse(): void;
}

export interface KeyPress {
  readonly type: 'down' | 'up';
  /** Physical key, as `KeyboardEvent.code`. */
  readonly code: string;
  readonly key: string;
  readonly control: boolean;
  readonly alt: boolean;
  readonly shift: boolean;
  readonly meta: boolean;
}

export interface WindowOptions {
  /** Address below the page root, for example "renderer/index.html". */
  readonly page: string;
  readonly title: string;
  readonly width: number;
  readonly height: number;
  /** Null: in the middle of the primary monitor, and made smaller if it has to. */
  readonly position: { readonly x: number; readonly y: number } | null;
  readonly background: string;
  readonly shown: 'focused' | 'unfocused' | 'hidden';
  readonly zoom: number;
  /** Null: the page gets no way to the main process. */
  readonly bridge: BridgeDescription | null;
  /** "shown": the menu bar stands in the window. "on-alt": it comes when asked for by Alt. */
  readonly menu: 'shown' | 'on-alt' | 'none';
}

/** No picture is larger. The quality goes from 0 to 100. */
export interface PictureSize {
  readonly width: number;
  readonly height: number;
  readonly quality: number;
}

export interface PageWatch {
  /**
   * A JPEG, one at a time. Asked for again and again it costs nothing while the page stands still; while it moves, the
   * picture may be as old as the last question.
   */
  picture(): Promise<Uint8Array>;
  end(): void;
}

/**
 * What ended: the page's process, the whole browser, or only the page's way to the main process. Then the page still
 * stands in its window, but can do nothing any more.
 */
export type PageLoss = 'page' | 'browser' | 'connection';

export interface AppWindow {
  readonly id: number;
  readonly alive: boolean;
  readonly visible: boolean;
  readonly minimised: boolean;
  readonly focused: boolean;
  readonly fullscreen: boolean;
  bounds(): Rectangle;
  contentSize(): { readonly width: number; readonly height: number };

  /** Loads the page of the options; fails when it can't be loaded. Also brings a lost page back. */
  load(): Promise<void>;
  /** Loads the page anew at one of its headings, named as after the "#" of a link. There it also comes back when lost. */
  loadAt(heading: string): Promise<void>;
  /** Without `focus` the keyboard stays where it is. */
  show(focus: boolean): Promise<void>;
  showFullscreen(focus: boolean): Promise<void>;
  hide(): Promise<void>;
  focus(): Promise<void>;
  minimise(): Promise<void>;
  restore(): Promise<void>;
  /** A hidden window goes there when it is shown. */
  setBounds(bounds: Rectangle): Promise<void>;
  /** Asks for it; `enteredFullscreen` and `leftFullscreen` say when it came about. */
  setFullscreen(on: boolean): Promise<void>;
  setZoom(factor: number): Promise<void>;
  /** Ends every sound that the page makes. */
  silence(): Promise<void>;
  /** Pictures of what the page shows, also while it is hidden. To be ended. */
  watch(size: PictureSize): PageWatch;
  /** Asks the listeners of `closeRequested` first. */
  close(): Promise<void>;
  /** Closes without asking. */
  destroy(): Promise<void>;
  /** These keys (`KeyboardEvent.code`) never reach the page from now on; they come as `keyPressed`. */
  setClaimedKeys(codes: readonly string[]): void;

  /** A push on a channel. Order is kept. Skipped when there is no page. */
  send(channel: string, ...values: readonly unknown[]): void;
  /**
   * A push of a large immutable record: the page gets the whole record, but only what changed since the last push on
   * this channel travels, and the parts that stayed the same stay identical in the page.
   */
  sendRecord(channel: string, record: object): void;
  /** The page has got a record on this channel since it was loaded. */
  holdsRecord(channel: string): boolean;

  readonly painted: Signal<void>;
  readonly loaded: Signal<void>;
  readonly loadFailed: Signal<string>;
  /** The window object stays, and `load` brings the page back. */
  readonly pageLost: Signal<PageLoss>;
  readonly shownChanged: Signal<boolean>;
  readonly moved: Signal<void>;
  readonly enteredFullscreen: Signal<void>;
  readonly leftFullscreen: Signal<void>;
  readonly closeRequested: Signal<Refusable>;
  readonly closed: Signal<void>;
  readonly keyPressed: Signal<KeyPress>;
  /** The page's user followed a link that wants a window of its own. Nothing opens by itself. */
  readonly linkFollowed: Signal<string>;
}

/** Who speaks: known to the platform, never told by the page. Always the main frame. */
export interface Sender {
  readonly window: AppWindow;
  /** Another number after each load of the window's page. */
  readonly page: number;
}

export interface Messages {
  /** One handler a channel. What it returns is the reply; what it throws reaches the page as the bare sentence. */
  handle(channel: string, handler: (sender: Sender, ...values: readonly unknown[]) => unknown): void;
  /** One-way messages. */
  receive(channel: string, listener: (sender: Sender, ...values: readonly unknown[]) => void): void;
}

export interface MediaRequest {
  /** What follows the route, encoded as in the address: "ID" of "qmr-media://play/ID". */
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  /** Aborted when the page gives up. */
  readonly signal: AbortSignal;
}

export interface MediaResponse {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Readable | Uint8Array | null;
}

export type ServeMedia = (request: MediaRequest) => Promise<MediaResponse>;

export interface Clipboard {
  writeText(text: string): Promise<void>;
  writePng(picture: Uint8Array): Promise<void>;
  readText(): Promise<string>;
}

export interface DrawnPicture {
  readonly jpeg: Uint8Array;
  readonly width: number;
  readonly height: number;
}

/** The one place in which pictures are read and made. */
export interface Pictures {
  /**
   * Draws it anew as a JPEG that fits the given size, never larger than it was. The quality goes from 0 to 100. Null: it
   * is no picture that could be read.
   */
  redraw(
    picture: Uint8Array,
    wanted: { readonly width: number; readonly height: number; readonly quality: number },
  ): Promise<DrawnPicture | null>;
}

/** Each fails with a sentence when the system can't do it. */
export interface SystemPrograms {
  openFile(path: string): Promise<void>;
  openFolder(path: string): Promise<void>;
  openAddress(webAddress: string): Promise<void>;
  revealFile(path: string): Promise<void>;
  /** The user can bring it back from there. */
  moveToTrash(path: string): Promise<void>;
  startDetached(program: string, args: readonly string[]): Promise<void>;
}

export interface ColourScheme {
  readonly prefersDark: boolean;
  readonly changed: Signal<boolean>;
}

/** The running desktop: it exists once the browser stands. */
export interface Desktop {
  createWindow(options: WindowOptions): Promise<AppWindow>;
  windows(): readonly AppWindow[];
  readonly messages: Messages;
  /** Answers the pages' requests for "qmr-media://ROUTE/…". */
  serveMedia(route: string, serve: ServeMedia): void;
  readonly monitors: Monitors;
  readonly colourScheme: ColourScheme;
  readonly clipboard: Clipboard;
  readonly pictures: Pictures;
  readonly programs: SystemPrograms;
  readonly files: FileDialogs;
  /** A page that isn't ours, in a browser of its own. */
  openOutsidePage(options: OutsidePageOptions): Promise<OutsidePage>;
  /** Modal to the window, or free-standing in a small window of its own. Answers the index of the button. */
  showMessage(parent: AppWindow | null, box: MessageBox): Promise<number>;
  /** Every dialog that is open in a window ends as if the user had given up, and so does each that wants to open later. */
  cancelDialogs(): void;
  /** The application's menu, shown in each window as its options say. */
  setMenu(items: readonly MenuItem[]): void;
  /** At the pointer, or at the focused control when it was asked for from the keyboard. */
  popUpMenu(window: AppWindow, items: readonly MenuItem[]): Promise<void>;
  /** Asks the listeners of `closeRequested` of each window. False: one of them refused. */
  closeWindows(): Promise<boolean>;
  /** Ends the browser and all that the runtime holds open. */
  close(): Promise<void>;
}
