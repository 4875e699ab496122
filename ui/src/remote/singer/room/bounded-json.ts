/** Reads what a service on the internet sent: nothing but JSON in valid UTF-8, and never more than the given bytes. */
export async function readBoundedJson(reply: Response, mostBytes: number): Promise<unknown> {
  const { body, headers } = reply;
  if (!body) throw new Error('The reply is empty.');
  const reader = body.getReader();
  try {
    if (!/^application\/json(?:\s*;|$)/i.test(headers.get('Content-Type') ?? '')) throw new Error('That is no JSON.');
    if (Number(headers.get('Content-Length')) > mostBytes) throw new Error('The reply is too long.');
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(await readBytes(reader, mostBytes)));
  } finally {
    await reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}

async function readBytes(reader: ReadableStreamDefaultReader<Uint8Array>, mostBytes: number): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    length += part.value.length;
    if (length > mostBytes) throw new Error('The reply is too long.');
    chunks.push(part.value);
  }
  const bytes = new Uint8Array(length);
  let place = 0;
  for (const chunk of chunks) {
    bytes.set(chunk, place);
    place += chunk.length;
  }
  return bytes;
}

/** Its connection is free again without the rest. */
export function discard(reply: Response): void {
  reply.body?.cancel().catch(() => {});
}
