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

/** What is known of a file that nobody has named a digest for. */
export interface ExpectedContent {
  /** Such as "video/mp4"; null: any. */
  readonly types: readonly string[] | null;
  /** In bytes. */
  readonly largest: number;
  /** `total`: null when the service doesn't say. */
  arriving(received: number, total: number | null): void;
}

/** Downloads to a new private file. False: it isn't what it should be. Whatever has arrived is the caller's to remove. */
export async function downloadProvenFile(
  path: string,
  { bytes, sha256 }: ProvenContent,
  question: ProvenDownload,
): Promise<boolean> {
  const isRight = (length: number | null) => length === null || length === bytes;
  const content = await download(path, { types: null, largest: bytes, arriving() {} }, question, isRight);
  return content?.bytes === bytes && content.sha256 === sha256;
}

/** The same for content that isn't known before, and tells what it is. */
export async function downloadNewFile(
  path: string,
  expected: ExpectedContent,
  question: ProvenDownload,
): Promise<ProvenContent> {
  const content = await download(path, expected, question, () => true);
  if (!content) throw new ServiceError('type');
  return content;
}

/** Null: its headers say already that it is something else. */
async function download(
  path: string,
  { types, largest, arriving }: ExpectedContent,
  question: ProvenDownload,
  isRight: (length: number | null) => boolean,
): Promise<ProvenContent | null> {
  await using file = await open(path, 'wx', 0o600);
  await using reply = await askService({
    ...question,
    method: 'GET',
    headers: { accept: types?.join(', ') ?? 'application/octet-stream', 'accept-encoding': 'identity' },
    body: null,
  });
  if (reply.status !== 200) throw new ServiceError('status', reply.status);
  const encoding = reply.headers.get('content-encoding') || 'identity';
  const length = reply.headers.get('content-length');
  const total = length === null ? null : Number(length);
  if (encoding.toLowerCase() !== 'identity' || !isRight(total)) return null;
  const hash = createHash('sha256');
  let bytes = 0;
  arriving(bytes, total);
  await reply.read({ types, largest }, async (part) => {
    hash.update(part);
    bytes += part.length;
    await file.writeFile(part);
    arriving(bytes, total);
  });
  await file.sync();
  return { bytes, sha256: hash.digest('hex') };
}
