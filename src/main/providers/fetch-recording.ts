import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { ServiceError, type ServiceFailure } from '../../machine/ask-service.ts';
import { downloadNewFile, type ProvenContent } from '../../machine/download-proven-file.ts';
import { makeOwnFolder } from '../../machine/own-folder.ts';
import { Refusal } from '../../shared/refusal.ts';
import { NoConnection } from '../preparation/preparation-queue.ts';
import type { Bringing } from './account-songs.ts';

/** A slow line may take its time. */
const LONGEST_SILENCE_MS = 60_000;

/** Where a recording lies, and what it may be. */
export interface RecordingPlace {
  readonly address: URL;
  /** Such as "video/mp4"; null: any. */
  readonly types: readonly string[] | null;
  /** In bytes. Null: the service hasn't said. */
  readonly size: number | null;
  readonly largest: number;
  readonly mostRedirects: number;
  /** Whether the service has recordings there. */
  approve(address: URL): boolean;
  /** What the host reads when it doesn't come. `hasBegun`: a part of it had. */
  sentenceOf(trouble: ServiceFailure | 'elsewhere', hasBegun: boolean): string;
}

/** Fetches a recording out of sight. `keep` proves it and puts it in its place; what is left behind goes. */
export async function fetchRecording<Kept>(
  { folder, signal, report }: Pick<Bringing<unknown, unknown>, 'folder' | 'signal' | 'report'>,
  { address, types, size, largest, mostRedirects, approve, sentenceOf }: RecordingPlace,
  keep: (path: string, content: ProvenContent) => Promise<Kept>,
): Promise<Kept> {
  if (!approve(address)) throw new Refusal(sentenceOf('elsewhere', false));
  let hasBegun = false;
  let isElsewhere = false;
  const arriving = (received: number, total: number | null) => {
    hasBegun = true;
    report({ phase: 'downloading', received, total: total ?? size });
  };
  const follow = (next: URL) => {
    isElsewhere = !approve(next);
    return !isElsewhere;
  };
  const question = {
    address: address.href,
    longestMs: null,
    longestSilenceMs: LONGEST_SILENCE_MS,
    signal,
    redirects: { most: mostRedirects, approve: follow },
  };
  const staging = await makeOwnFolder(folder, '.qmr-recording-');
  const path = join(staging.path, 'recording');
  try {
    const content = await downloadNewFile(path, { types, largest, arriving }, question).catch((cause: unknown) => {
      signal.throwIfAborted();
      if (!(cause instanceof ServiceError)) throw cause;
      const sentence = sentenceOf(isElsewhere ? 'elsewhere' : cause.reason, hasBegun);
      const isLost = cause.reason === 'unreachable' && !hasBegun;
      throw isLost ? new NoConnection(sentence, { cause }) : new Refusal(sentence, { cause });
    });
    return await keep(path, content);
  } finally {
    await rm(staging.path, { recursive: true, force: true });
  }
}
