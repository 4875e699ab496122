/*
 * Sums the bytes that `readPage` holds for the built singer page, which must lie in
 * `build/remote-pages` before the test runs.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { singerPage } from './lan-transport.ts';
import { readPage } from './remote-page.ts';

test('a whole venue can load the phones’ page at the same time: it weighs at most 400 KB', () => {
  const files = readPage(singerPage(join(import.meta.dirname, '../../../../build/remote-pages')));
  // The page itself stands at two paths.
  const weight = new Set(files.values()).values().reduce((sum, { body }) => sum + body.length, 0);
  // An almost empty build would pass the upper limit alone.
  expect(weight).toBeGreaterThan(100_000);
  expect(weight).toBeLessThanOrEqual(400_000);
});
