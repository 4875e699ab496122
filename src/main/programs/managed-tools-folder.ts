import { lstat, mkdir, realpath } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { isOwn, WRITABLE_BY_OTHERS } from '../../machine/private-file.ts';
import { Refusal } from '../../shared/refusal.ts';

const OWNER_ONLY = 0o700;
const STICKY = 0o1000n;
const CHECK = 'Choose a custom yt-dlp executable or check your app data permissions.';

/** Other users could put programs of their own into the profile. */
class SharedProfile extends Refusal {
  constructor() {
    super(`The app data path must resolve to a directory protected from other users. ${CHECK}`);
  }
}

/** Where the programs lie that we run for the host, the best place first. */
export function managedToolsPlaces(profileFolder: string): readonly string[] {
  const uid = process.platform === 'linux' ? process.getuid?.() : undefined;
  return [
    join(profileFolder, 'managed-tools'),
    ...(uid === undefined
      ? []
      : [join(homedir(), '.cache', 'melvane-managed-tools'), join(tmpdir(), `melvane-managed-tools-${uid}`)]),
  ];
}

/** The first of the places that nobody else can change, without links on its way. Only `create` makes it. */
export async function openManagedTools([first = '', ...others]: readonly string[], create: boolean): Promise<string> {
  try {
    return await openPlace(first, create);
  } catch (error) {
    if (!(error instanceof SharedProfile)) throw error;
    for (const place of others) {
      const folder = await openPlace(place, create).catch(() => null);
      if (folder !== null) return folder;
    }
    throw error;
  }
}

async function openPlace(place: string, create: boolean): Promise<string> {
  const parent = dirname(place);
  if (!isAbsolute(place)) throw new Refusal('The managed tools folder is unavailable.');
  if (create) await mkdir(parent, { recursive: true, mode: OWNER_ONLY });
  const realParent = await realpath(parent);
  if (process.getuid) await requireTrusted(realParent, BigInt(process.getuid()));
  else if (realParent.toLowerCase() !== resolve(parent).toLowerCase()) {
    throw new Refusal('The managed tools folder is unavailable.');
  }
  const folder = join(realParent, basename(place));
  if (create) await mkdir(folder, { recursive: true, mode: OWNER_ONLY });
  const found = await lstat(folder, { bigint: true });
  if (!found.isDirectory() || !isOwn(found) || (await realpath(folder)) !== folder) {
    throw new Refusal(`The managed tools folder must be a private directory in your app profile. ${CHECK}`);
  }
  return folder;
}

/** Whoever can change a folder above could put another one in the place of ours. */
async function requireTrusted(profile: string, uid: bigint): Promise<void> {
  for (let folder = profile; ; folder = dirname(folder)) {
    const found = await lstat(folder, { bigint: true });
    const isShared = (found.mode & WRITABLE_BY_OTHERS) !== 0n && !(found.uid === 0n && (found.mode & STICKY) !== 0n);
    if (!found.isDirectory() || (found.uid !== uid && found.uid !== 0n) || isShared) throw new SharedProfile();
    if (dirname(folder) === folder) return;
  }
}
