import type { Host } from '../host.ts';

/** Zero minutes: the singer is back. */
export function changeSingerAvailability({ sendCommand }: Host, singerId: string, minutes: number): Promise<void> {
  return sendCommand(
    { type: 'setSingerAvailability', singerId, minutes },
    minutes === 0
      ? 'Singer returned to the rotation.'
      : `Singer unavailable for ${minutes} minutes. Existing requests stay saved.`,
  );
}

export function putSingerOnHold({ sendCommand }: Host, singerId: string): Promise<void> {
  return sendCommand(
    { type: 'holdSinger', singerId },
    'Singer on hold. Choose Return now to make their requests eligible.',
  );
}

/** True: the singer is in the show, so the field can be emptied. */
export async function addSinger({ bridge, runAction }: Host, written: string): Promise<boolean> {
  const name = written.trim();
  if (name === '') return false;
  let added = false;
  await runAction(async () => {
    const reply = await bridge.command({ type: 'addSinger', singer: { id: crypto.randomUUID(), name } });
    added = reply.ok;
    return reply;
  }, `${name} added.`);
  return added;
}
