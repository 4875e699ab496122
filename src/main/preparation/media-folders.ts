import { mkdirSync } from 'node:fs';
import { lstat, mkdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import { cachePlace } from '../../machine/cache-place.ts';
import { isOwnAndPrivate } from '../../machine/private-file.ts';
import { APPLICATION_NAME } from '../../shared/product-names.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';

/** Services whose recordings belong to an account. */
export type Subscription = Exclude<StreamingSource['provider'], 'youtube'>;

/** Where songs from elsewhere are kept. Read anew for each song: the host may choose another folder at any time. */
export interface MediaFolders {
  /** The host's folder of videos. */
  videos(): string;
  /** Where a service's recordings stay beyond this run. Nothing is made or checked. */
  kept(service: Subscription): string;
  /** Where they go now. Refuses a folder that others could read. */
  subscription(service: Subscription): Promise<string>;
  /** For what isn't kept beyond this run. Made when it is first needed. */
  temporary(): string;
  /** Something lies in the temporary folder. */
  readonly hasTemporary: boolean;
  /** With all that is in it, as far as nobody holds it open. */
  removeTemporary(): Promise<void>;
}

const NOT_PRIVATE = 'Choose a private cache folder for subscription media.';

export function createMediaFolders(running: Running): MediaFolders {
  let hasTemporary = false;
  const temporaryPlace = () => cachePlace(running.application.facts.cacheFolder, 'media', running.profileFolder);
  const videos = () =>
    running.settings.karaokeNerdsCacheDirectory || join(running.application.facts.videosFolder, APPLICATION_NAME);
  const temporary = () => {
    const place = temporaryPlace();
    mkdirSync(place, { recursive: true, mode: 0o700 });
    hasTemporary = true;
    return place;
  };

  const isFolderChosen = () => running.settings.karaokeNerdsCacheDirectory !== '';
  const kept = (service: Subscription) =>
    isFolderChosen() ? join(videos(), 'Provider Cache', service) : join(running.profileFolder, `${service}-cache`);

  return {
    videos,
    kept,
    async subscription(service) {
      if (!running.settings.retainRemoteMedia) return join(temporary(), service);
      const folder = kept(service);
      if (!isFolderChosen()) return folder;
      const shared = dirname(folder);
      await mkdir(shared, { recursive: true, mode: 0o700 });
      const status = await lstat(shared, { bigint: true });
      if (!status.isDirectory() || !isOwnAndPrivate(status)) throw new Refusal(NOT_PRIVATE);
      return folder;
    },
    temporary,
    get hasTemporary() {
      return hasTemporary;
    },
    async removeTemporary() {
      hasTemporary = false;
      await rm(temporaryPlace(), { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
    },
  };
}
