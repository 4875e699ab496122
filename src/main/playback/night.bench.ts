import { availableParallelism } from 'node:os';
import type { Report } from '../../../tools/bench.ts';
import { faultsOfNights } from './night.fixture.ts';

const NIGHTS = 500;

export const onlyWhenNamed = true;

/** Many more nights than the test plays: for whoever changes how the show goes on by itself. */
export default async function (report: Report): Promise<void> {
  const seeds = Array.from({ length: NIGHTS }, (_, index) => index + 1);
  const faults = await faultsOfNights(seeds, availableParallelism());
  for (const fault of faults) console.log(`${fault}\n`);
  report('nights that went wrong', faults.length, `of ${NIGHTS}`, null);
}
