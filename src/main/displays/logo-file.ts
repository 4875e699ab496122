import { randomUUID } from 'node:crypto';
import { open, rename, rm, writeFile } from 'node:fs/promises';
import { Refusal } from '../../shared/refusal.ts';

const MAX_LOGO_BYTES = 2 * 1024 * 1024;
const PNG_START = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);

/** Copies the chosen picture to the logo's file and gives it as a data URL. */
export async function saveLogo(source: string, destination: string): Promise<string> {
  const bytes = await readAtMost(source, MAX_LOGO_BYTES + 1);
  const address = logoDataUrl(bytes);
  const temporary = `${destination}.${randomUUID()}.tmp`;
  try {
    await writeFile(temporary, bytes, { flag: 'wx', flush: true });
    await rename(temporary, destination);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
  return address;
}

/** Null: there is no logo that could be shown. */
export async function loadLogo(path: string): Promise<string | null> {
  try {
    return logoDataUrl(await readAtMost(path, MAX_LOGO_BYTES + 1));
  } catch {
    return null;
  }
}

function logoDataUrl(bytes: Buffer): string {
  const type = bytes.subarray(0, 8).equals(PNG_START)
    ? 'image/png'
    : bytes.subarray(0, 3).equals(JPEG_START)
      ? 'image/jpeg'
      : null;
  if (!type || bytes.length > MAX_LOGO_BYTES) throw unsuitable();
  return `data:${type};base64,${bytes.toString('base64')}`;
}

async function readAtMost(path: string, limit: number): Promise<Buffer> {
  await using file = await open(path);
  // What isn't a plain file may never end.
  if (!(await file.stat()).isFile()) throw unsuitable();
  const bytes = Buffer.alloc(limit);
  let length = 0;
  while (length < limit) {
    const { bytesRead } = await file.read(bytes, length, limit - length);
    if (bytesRead === 0) break;
    length += bytesRead;
  }
  return bytes.subarray(0, length);
}

function unsuitable(): Refusal {
  return new Refusal('Choose a PNG or JPEG image up to 2 MB.');
}
