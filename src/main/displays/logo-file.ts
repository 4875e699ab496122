/*
 * Reads a picture of limited size, recognises PNG and JPEG by their first bytes rather than by the
 * file's name, and turns it into a data URL; saving and loading share this check.
 */
import { readSmallFile } from '../../machine/read-file.ts';
import { replaceFile } from '../../machine/replace-file.ts';
import { Refusal } from '../../shared/refusal.ts';

const MAX_LOGO_BYTES = 2 * 1024 * 1024;
const PNG_START = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);

/** Copies the chosen picture to the logo's file and gives it as a data URL. */
export async function saveLogo(source: string, destination: string): Promise<string> {
  const bytes = await readSmallFile(source, MAX_LOGO_BYTES).catch((error: unknown) => {
    // A refusal from reading gets the logo's own wording; other errors pass unchanged.
    throw error instanceof Refusal ? unsuitable() : error;
  });
  // Comes before the file is replaced, so a picture of another type leaves the former logo
  // untouched.
  const address = logoDataUrl(bytes);
  await replaceFile(destination, bytes);
  return address;
}

/** Null: there is no logo that could be shown. */
export async function loadLogo(path: string): Promise<string | null> {
  try {
    return logoDataUrl(await readSmallFile(path, MAX_LOGO_BYTES));
  } catch {
    return null;
  }
}

function logoDataUrl(bytes: Buffer): string {
  // A file shorter than the signature yields a shorter slice, which equals neither.
  const type = bytes.subarray(0, 8).equals(PNG_START)
    ? 'image/png'
    : bytes.subarray(0, 3).equals(JPEG_START)
      ? 'image/jpeg'
      : null;
  if (!type) throw unsuitable();
  return `data:${type};base64,${bytes.toString('base64')}`;
}

function unsuitable(): Refusal {
  return new Refusal('Choose a PNG or JPEG image up to 2 MB.');
}
