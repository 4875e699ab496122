import { isRecord } from '../shared/record.ts';
import type { DevtoolsSession } from './devtools.ts';

/** Presses or releases a key in the page for which it was meant. `value` comes from the page that caught it. */
export async function passKeyOn(session: DevtoolsSession, value: unknown): Promise<void> {
  const { type, key, code, keyCode, modifiers } = isRecord(value) ? value : {};
  const name = String(key);
  // Control and Meta make a command of a letter.
  const writes = name.length === 1 && (Number(modifiers) & 6) === 0;
  await session.send('Input.dispatchKeyEvent', {
    type: type === 'keyup' ? 'keyUp' : writes ? 'keyDown' : 'rawKeyDown',
    ...(writes && type !== 'keyup' ? { text: name } : {}),
    key: name,
    code: String(code),
    windowsVirtualKeyCode: Number(keyCode),
    modifiers: Number(modifiers),
  });
}
