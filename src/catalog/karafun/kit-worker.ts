import { readUnchangedFile } from '../../machine/read-file.ts';
import { answerOrders } from '../../machine/ready-thread.ts';
import { KitError, type KitTrouble } from './kit-error.ts';
import { type Kit, LARGEST_KIT_BYTES, readKit } from './read-kit.ts';

export type KitAnswer = Kit | { readonly trouble: KitTrouble };

answerOrders(async (path: string): Promise<KitAnswer> => {
  const file = await readUnchangedFile(path, LARGEST_KIT_BYTES);
  try {
    return readKit(file);
  } catch (error) {
    if (error instanceof KitError) return { trouble: error.trouble };
    throw error;
  }
});
