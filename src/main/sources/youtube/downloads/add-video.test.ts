/*
 * Runs `addVideo` against a fresh running trial for each case and reads the added version back
 * from the state. Both songs must be accepted, so a bad brand code costs the brand facts but not
 * the song.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type RunningTrial, runningTrial } from '../../../running.fixture.ts';
import { addVideo } from './add-video.ts';

let trial: RunningTrial;
beforeEach(() => {
  trial = runningTrial();
});
afterEach(() => trial.close());

const VIDEO = { url: 'umbrellas17', title: 'Umbrellas', artist: 'Lo', brandSlug: 'oddkey' };

test.each([
  ['keeps its brand', { brandCode: 'ODD', brandName: 'Oddkey' }, { djCode: 'ODD', fields: ['Oddkey'] }],
  ['comes without a brand that can’t be one', { brandCode: '../ODD' }, {}],
])('a song of the community catalog %s', (_, facts, { djCode, fields }: { djCode?: string; fields?: string[] }) => {
  const { running } = trial;
  expect(addVideo(running, { ...VIDEO, ...facts, discoveryOrigin: 'karaokenerds' })).toMatchObject({ ok: true });
  const added = running.state.versions.at(-1);
  expect(added).toMatchObject({ title: 'Umbrellas', source: { brandSlug: 'oddkey' }, discoveryOrigin: 'karaokenerds' });
  // In the second case both entries must be undefined, since `../ODD` may leave neither a code nor
  // a field behind.
  expect([added?.djCode, added?.metadataFields?.map(({ value }) => value)]).toEqual([djCode, fields]);
});
