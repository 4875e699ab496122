import { hash } from 'node:crypto';
import { readUnchangedFile } from '../../machine/read-file.ts';
import { answerOrders } from '../../machine/ready-thread.ts';
import { KitError, type KitTrouble } from './kit-error.ts';
import { type Kit, readKit } from './read-kit.ts';

/** A recording, and the digests of the very file that it was read from. */
export interface ReadKit {
  readonly kit: Kit;
  readonly md5: string;
  readonly fingerprint: string;
}

export interface KitOrder {
  readonly path: string;
  /** In bytes. */
  readonly largest: number;
}

export type KitAnswer = ReadKit | { readonly trouble: KitTrouble };

async function answer({ path, largest }: KitOrder, tellRead: (isWhole: boolean) => void): Promise<KitAnswer> {
  const file = await readUnchangedFile(path, largest, () => tellRead(false));
  tellRead(true);
  try {
    return { kit: readKit(file), md5: hash('md5', file), fingerprint: hash('sha256', file) };
  } catch (error) {
    if (error instanceof KitError) return { trouble: error.trouble };
    throw error;
  }
}

answerOrders(answer, (given) => ('kit' in given ? given.kit.stems.map(({ data }) => data.buffer) : []));
