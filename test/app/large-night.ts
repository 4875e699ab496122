import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import type { Settings } from '../../src/domain/settings/settings.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import { Store } from '../../src/main/store/store.ts';
import { makeSong } from './karaoke-night.ts';

export interface LargeNight {
  readonly state: ShowState;
  /** How long the songs are. */
  readonly seconds: number;
  readonly settings: Partial<Settings>;
}

/** A profile in which every song of the library is the same video, so that any of them can be played. */
export function prepareLargeNight(profile: string, { state, seconds, settings }: LargeNight): void {
  const path = join(profile, 'song.mp4');
  makeSong(path, { id: 'a', seconds });
  const fingerprint = createHash('sha256').update(readFileSync(path)).digest('hex');
  const store = new Store(join(profile, 'show.sqlite'));
  store.save(
    state,
    state.versions.map(({ id }) => ({ id, path, fingerprint })),
  );
  store.close();
  writeFileSync(
    join(profile, 'settings.json'),
    JSON.stringify({ ...DEFAULT_SETTINGS, hostSetupPending: false, ...settings }),
  );
}
