import { readPrivateFile } from '../../machine/read-file.ts';
import { isSecretText } from './stingray.ts';

const LARGEST_FILE = 1026;

/** The key in a file that belongs to the host alone. Null: it holds none, perhaps an account's name and password. */
export async function readSunflyKey(path: string): Promise<string | null> {
  const content = await readPrivateFile(path, LARGEST_FILE).catch(() => null);
  const key = content?.toString().replace(/\r?\n$/, '') ?? '';
  const [name = ''] = key.split(':', 1);
  const isLogin = name.length < key.length && name.includes('@');
  return isSecretText(key, 1024) && !/^[{[]/.test(key) && !isLogin ? key : null;
}
