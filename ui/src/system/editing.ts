import type { EditCommand } from '../../../src/shared/drawn-menu.ts';
import { connection } from './connection.ts';

/** Works in the focused field like its own keys: the field's undo history and its events stay right. */
export async function edit(command: EditCommand): Promise<void> {
  // It would mark the field that had the focus last.
  if (command === 'selectAll' && !document.activeElement?.matches('input, textarea')) return;
  if (command !== 'paste') {
    document.execCommand(command);
    return;
  }
  const text = await connection.ask('clipboard-text', null);
  if (typeof text === 'string' && text !== '') document.execCommand('insertText', false, text);
}
