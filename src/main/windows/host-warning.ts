import type { MessageBox } from '../../platform/dialogs.ts';
import type { Running } from '../running.ts';

/** A box that only tells. The caller goes on at once. */
export function warnHost(running: Running, message: string, detail: string): void {
  if (running.shuttingDown || !running.hostWindow) return;
  running.askHost(warning(message, detail)).catch(running.reportFault);
}

export function warning(message: string, detail: string): MessageBox {
  return { kind: 'warning', picture: null, title: '', message, detail, buttons: ['OK'], default: 0, cancel: 0 };
}
