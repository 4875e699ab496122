import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { askService, ServiceError, type ServiceQuestion } from './ask-service.ts';

/** What a file must be to be used. */
export interface ProvenContent {
  readonly bytes: number;
  /** In lower-case hexadecimal digits. */
  readonly sha256: string;
}

export type ProvenDownload = Pick<
  ServiceQuestion,
  'address' | 'longestMs' | 'longestSilenceMs' | 'signal' | 'redirects'
>;

/** Downloads to a new private file. False: it isn't what it should be. Whatever has arrived is the caller's to remove. */
export async function downloadProvenFile(
  path: string,
  { bytes, sha256 }: ProvenContent,
  question: ProvenDownload,
): Promise<boolean> {
  await using file = await open(path, 'wx', 0o600);
  await using reply = await askService({
    ...question,
    method: 'GET',
    headers: { accept: 'application/octet-stream', 'accept-encoding': 'identity' },
    body: null,
  });
  if (reply.status !== 200) throw new ServiceError('status', reply.status);
  const encoding = reply.headers.get('content-encoding') || 'identity';
  const length = reply.headers.get('content-length');
  if (encoding.toLowerCase() !== 'identity' || (length !== null && Number(length) !== bytes)) return false;
  const hash = createHash('sha256');
  let received = 0;
  await reply.read({ types: null, largest: bytes }, async (part) => {
    hash.update(part);
    received += part.length;
    await file.writeFile(part);
  });
  await file.sync();
  return received === bytes && hash.digest('hex') === sha256;
}
