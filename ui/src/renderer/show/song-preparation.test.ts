import { expect, test } from 'vitest';
import type { StreamingSource } from '../../../../src/domain/songs/library-version.ts';
import {
  type DownloadStatus,
  NO_PREPARATIONS,
  type ProviderPreparationStatus,
  preparationStatusOf,
} from './song-preparation.ts';

const NOTHING: DownloadStatus = {
  queue: { activeVersionId: null, failures: [] },
  cachedVersionIds: [],
  readyVersionIds: [],
};
const YOUTUBE: StreamingSource = { provider: 'youtube', videoId: 'umbrellas17' };
const KARAFUN: StreamingSource = { provider: 'karafun', catalog: 'catalog', songId: '88214' };

const labelOf = (
  source: StreamingSource | undefined,
  downloads: Partial<DownloadStatus> | null,
  phase?: ProviderPreparationStatus['phase'],
) => {
  const version = { id: 'song', title: 'Fog', artist: '', rating: 'clean', ...(source && { source }) } as const;
  const karafun = phase ? [{ versionId: 'song', phase }] : [];
  const status = preparationStatusOf(version, downloads && { ...NOTHING, ...downloads }, {
    ...NO_PREPARATIONS,
    karafun,
  });
  return status && `${status.failed ? '! ' : ''}${status.label}`;
};

test.each([
  [undefined, {}, undefined, null],
  [YOUTUBE, null, undefined, 'Waiting for download…'],
  [YOUTUBE, { queue: { activeVersionId: 'song', failures: [] } }, undefined, 'Downloading song…'],
  [
    YOUTUBE,
    { queue: { activeVersionId: 'song', failures: [{ versionId: 'song' }] } },
    undefined,
    '! Download failed · retry from the queue menu',
  ],
  [YOUTUBE, { cachedVersionIds: ['song'] }, undefined, null],
  [KARAFUN, { cachedVersionIds: ['song'] }, undefined, 'Preparing song…'],
  [KARAFUN, null, 'authorizing', 'Checking account…'],
  [KARAFUN, null, 'downloading', 'Downloading song…'],
  [KARAFUN, null, 'failed', '! Preparation failed · retry from the queue menu'],
  // Before the downloads have told of themselves the provider is believed, afterwards only the file.
  [KARAFUN, null, 'ready', null],
  [KARAFUN, {}, 'ready', 'Preparing song…'],
  [KARAFUN, { readyVersionIds: ['song'] }, 'failed', null],
] as const)('%j with %j and the provider at "%s": %s', (source, downloads, phase, expected) => {
  expect(labelOf(source, downloads, phase)).toBe(expected);
});
