/*
 * Checks that an error thrown while a module runs in a worker thread rejects on the calling side
 * as a real `Refusal`, with its message, added property and cause intact.
 */
import { mkdtempDisposableSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { Refusal } from '../shared/refusal.ts';
import { runInThread } from './run-in-thread.ts';

/**
 * The module is written to a temporary folder, so it imports by absolute URL; a relative path
 * would be looked up from there.
 */
const MODULE = `
import { Refusal } from '${new URL('../shared/refusal.ts', import.meta.url)}';
throw Object.assign(new Refusal('Not today.', { cause: new Error('Rain.') }), { path: '/stage' });
`;

test('a refusal comes out of its thread as one, with all that it carries', async () => {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-thread-'));
  const file = join(folder.path, 'module.ts');
  writeFileSync(file, MODULE);
  const refused = await runInThread(pathToFileURL(file), null).catch((error: unknown) => error);
  expect(refused).toBeInstanceOf(Refusal);
  expect(refused).toMatchObject({ message: 'Not today.', path: '/stage', cause: { message: 'Rain.' } });
});
