import type { IncomingMessage } from 'node:http';

/**
 * All that a request brings. What is longer isn't read any further, and can still be answered. Once all has arrived, the
 * connection waits for the answer as long as it takes.
 */
export async function readRequestBody(
  request: IncomingMessage,
  mostBytes: number,
): Promise<Buffer | 'too-long' | 'broken-off'> {
  if (Number(request.headers['content-length'] ?? 0) > mostBytes) return 'too-long';
  const chunks: Buffer[] = [];
  let length = 0;
  try {
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      length += chunk.length;
      if (length > mostBytes) return 'too-long';
      chunks.push(chunk);
    }
  } catch {
    return 'broken-off';
  }
  request.socket.setTimeout(0);
  return Buffer.concat(chunks);
}
