import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';

/** The host chooses the file that gives this computer access to the relay. Without a choice all stays as it was. */
export async function chooseConnectionFile(
  running: Running,
  { internetRoom: { client }, localShowPresence }: Uses<'internetRoom' | 'localShowPresence'>,
): Promise<void> {
  const { hostWindow, desktop } = running;
  if (running.shuttingDown || !hostWindow || !client?.status().canImportConnection) {
    throw new Refusal('Connection file installation is unavailable.');
  }
  const file = await desktop.files.openFile(hostWindow, {
    title: 'Choose private internet-session connection file',
    button: 'Choose',
    startAt: null,
    filters: [{ name: 'Connection JSON', extensions: ['json'] }],
  });
  if (file === null || running.shuttingDown) return;
  await client.importConnection(file);
  // From now on this computer is another one to the relay.
  localShowPresence.stopShow();
}
