/*
 * Plays four seeded nights at once, one for each mix of troubles and hands.
 */
import { expect, test } from 'vitest';
import { faultsOfNights } from './night.fixture.ts';

test('a night goes on without the host, whatever hands and services do', async () => {
  const faults = await faultsOfNights([1, 2, 12, 27], 4);
  expect(faults.join('\n\n')).toBe('');
});
