import type { AppWindow } from './platform.ts';

/**
 * The layer in which the platform draws menus, boxes and file dialogs inside a window. Its script runs in a JavaScript
 * world of its own beside the page's: it shares the document, but the page can't reach its functions or its messages.
 */
export interface SystemLayer {
  /** Rejects when the window's page is lost or closes before it has answered. */
  ask(window: AppWindow, kind: string, question: unknown): Promise<unknown>;
  tell(window: AppWindow, kind: string, value: unknown): void;
  /** Questions and news from the layer of any window. */
  handle(kind: string, handler: (window: AppWindow, value: unknown) => unknown): void;
}

/** The same connection, as the layer's script in the window sees it: the global `systemLayer` of its world. */
export interface SystemLayerConnection {
  ask(kind: string, question: unknown): Promise<unknown>;
  tell(kind: string, value: unknown): void;
  handle(kind: string, handler: (value: unknown) => unknown): void;
}
