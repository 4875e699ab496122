import { lstat, mkdir, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { errorCode } from '../../../../shared/failure.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import { mediaPathKey } from '../../../store/media-path-key.ts';

/** What a video's place on the disk hangs on. */
export interface WantedVideo {
  readonly videoId: string;
  readonly title: string;
  readonly artist: string;
  /** Null: no catalog knows its brand. */
  readonly brandSlug: string | null;
}

const MOST = 80;
/** Windows opens devices by these names, whatever stands behind a dot. */
const DEVICE = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i;
const UNSAFE = 'Unsafe download directory.';

/** The text as a part of a path that every system and drive takes. */
function pathPart(text: string, otherwise: string): string {
  const withoutEnd = (part: string) => part.replace(/[. ]+$/, '') || otherwise;
  const plain = withoutEnd(
    text
      .normalize('NFC')
      .replace(/[<>:"/\\|?*]|[^ -~\u0080-\uffff]/g, '_')
      .trim(),
  );
  let part = '';
  for (const character of DEVICE.test(plain) ? `_${plain}` : plain) {
    if (part.length + character.length > MOST || Buffer.byteLength(part + character) > MOST) break;
    part += character;
  }
  return withoutEnd(part);
}

/** Its folder, made where needed. Gives the real path, as the drive spells it, and refuses one that a link leads to. */
export async function makeVideoFolder(root: string, { artist, brandSlug }: WantedVideo): Promise<string> {
  const kind = brandSlug ? ['karaokenerds', 'Brands', pathPart(brandSlug, 'Unknown Brand')] : ['youtube'];
  await mkdir(root, { recursive: true });
  if (!(await lstat(root)).isDirectory()) throw new Refusal(UNSAFE);
  let folder = await realpath(root);
  for (const part of [...kind, pathPart(artist, 'Unknown Artist')]) {
    const next = join(folder, part);
    await mkdir(next).catch((error: unknown) => {
      if (errorCode(error) !== 'EEXIST') throw error;
    });
    folder = await realpath(next);
    if (mediaPathKey(folder) !== mediaPathKey(next) || !(await lstat(folder)).isDirectory()) throw new Refusal(UNSAFE);
  }
  return folder;
}

/** The second one is for when something else has the first. */
export function videoNames({ videoId, title, artist }: WantedVideo): readonly [string, string] {
  const name = `${pathPart(artist, 'Unknown Artist')} - ${pathPart(title, 'Untitled')}`;
  return [`${name}.mp4`, `${name} [${videoId}].mp4`];
}
