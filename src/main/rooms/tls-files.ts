import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import { READ_WITHOUT_WAITING } from '../../machine/read-file.ts';
import type { FileFilter } from '../../platform/dialogs.ts';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import { chooseFile } from '../windows/choose-file.ts';

const LARGEST = 128 * 1024;

export interface TlsFile {
  readonly path: string;
  /** Its name, as the host reads it. */
  readonly label: string;
}

export interface TlsPaths {
  readonly certificate: string;
  readonly privateKey: string;
}

/** Null: the host chose none, or is gone. The file isn't read yet. */
export async function chooseTlsFile(
  running: Running,
  title: string,
  filters: readonly FileFilter[],
): Promise<TlsFile | null> {
  const path = await chooseFile(running, title, filters);
  if (path === null) return null;
  const label = basename(path);
  if (label.length > 255 || label.includes('\\') || hasControlCharacters(label)) {
    throw new Refusal('Invalid selected file.');
  }
  return { path, label };
}

/** Reads both files for `use` alone: when that has ended, nothing of them is left in memory. */
export async function withTlsFiles<Result>(
  { certificate, privateKey }: TlsPaths,
  use: (content: { readonly cert: Buffer; readonly key: Buffer }) => Promise<Result>,
): Promise<Result> {
  const secrets: Buffer[] = [];
  const read = async (path: string) => {
    const bytes = await readSelected(path);
    secrets.push(bytes);
    return bytes;
  };
  try {
    return await use({ cert: await read(certificate), key: await read(privateKey) });
  } finally {
    for (const secret of secrets) secret.fill(0);
  }
}

/** Into one buffer, of which no copy is left. */
async function readSelected(path: string): Promise<Buffer> {
  await using file = await open(path, READ_WITHOUT_WAITING);
  const found = await file.stat();
  if (!found.isFile() || found.size < 1 || found.size > LARGEST) {
    throw new Refusal('Selected TLS file is not a supported size.');
  }
  const bytes = Buffer.alloc(found.size);
  const { bytesRead } = await file.read(bytes, 0, bytes.length, 0);
  if (bytesRead === bytes.length) return bytes;
  bytes.fill(0);
  throw new Refusal('Selected TLS file could not be read.');
}
