/*
 * Turns what the host does with a singer into commands, each with the sentence that reports its
 * success. Most go straight through `sendCommand`; adding and renaming go through `succeeds`,
 * because their callers need to know whether it worked.
 */
import type { Singer } from '../../../../src/domain/show/state.ts';
import type { Host } from '../host/host.ts';
import { accepted } from './newcomers.ts';

/** In the list of all singers, where it is changed whether they can sing. */
export function showSinger({ state, openView }: Host, singerId: string): void {
  state.change({ soughtSingerId: singerId });
  openView('singers');
}

/** Zero minutes: the singer is back. */
export function changeSingerAvailability({ sendCommand }: Host, singerId: string, minutes: number): Promise<void> {
  return sendCommand(
    { type: 'setSingerAvailability', singerId, minutes },
    minutes === 0
      ? 'Singer returned to the rotation.'
      : `Singer unavailable for ${minutes} minutes. Existing requests stay saved.`,
  );
}

/**
 * Has no end of its own, unlike an absence in minutes: `changeSingerAvailability` with 0 brings
 * the singer back.
 */
export function putSingerOnHold({ sendCommand }: Host, singerId: string): Promise<void> {
  return sendCommand(
    { type: 'holdSinger', singerId },
    'Singer on hold. Choose Return now to make their requests eligible.',
  );
}

/** True: the singer is in the show. */
export function addSinger(host: Host, written: string): Promise<boolean> {
  // The trimmed name is both what is added and what the message shows.
  const name = written.trim();
  // The singers as they are before the action begins; none while no show has come.
  const seen = host.state.current.show?.singers ?? [];
  return succeeds(host, () => host.addNewcomer(name, seen), `${name} added.`);
}

/** True: the singer has the new name. */
export function renameSinger(host: Host, singerId: string, name: string): Promise<boolean> {
  const rename = async () =>
    accepted(await host.bridge.command({ type: 'renameSinger', singerId, name }), 'Could not rename singer');
  return succeeds(host, rename, 'Singer renamed.');
}

/** Once the host has agreed. */
export async function removeSinger({ confirm, sendCommand }: Host, { id, name }: Singer): Promise<void> {
  const question = `Remove ${name} from this show? Their history, playlists and points will be kept, and their remote access will end.`;
  // Without consent no command is sent, and the promise still fulfils.
  if (!(await confirm(question, 'Remove'))) return;
  await sendCommand({ type: 'removeSinger', singerId: id }, 'Singer removed from this show.');
}

/**
 * Tells by a flag whether `work` came through, since nothing is read from what `runAction`
 * returns.
 */
async function succeeds({ runAction }: Host, work: () => Promise<unknown>, successText: string): Promise<boolean> {
  let ok = false;
  await runAction(async () => {
    await work();
    // Reached only if `work` didn't reject; otherwise the answer stays false.
    ok = true;
  }, successText);
  return ok;
}
