/*
 * Finds a newer release, downloads it and hands over the checked file. `check` fetches the signed
 * manifest, picks the artifact for this system and issues a frozen record, which the other methods
 * demand back. `download` fills the cache, and `prepareInstall` looks the file up there again
 * right before use, also for `applyAppImageUpdate`. The methods share the current mode, the
 * running automatic checks, the issued records and the clean-up begun at creation.
 */
import { createPublicKey } from 'node:crypto';
import type { DesktopUpdateMode } from '../../domain/settings/vocabularies.ts';
import { askService, ServiceError } from '../../machine/ask-service.ts';
import { ArtifactCache } from './artifact-cache.ts';
import { asUpdateError, DesktopUpdateError, throwIfCancelled } from './desktop-update-error.ts';
import {
  type ArtifactKind,
  isNewer,
  isReleaseArchitecture,
  isReleasePlatform,
  isReleaseVersion,
  kindsOf,
  type Product,
  type ReleaseArtifact,
} from './release.ts';
import { type ReleaseManifest, readSignedManifest } from './release-manifest.ts';
import { replaceAppImage } from './replace-app-image.ts';

const LONGEST_CHECK_MS = 15_000;
/**
 * A longer manifest isn't accepted and ends as a `manifest` error.
 */
const LARGEST_MANIFEST_BYTES = 64 * 1024;

export interface UpdaterOptions {
  readonly product: Product;
  readonly runningVersion: string;
  readonly cacheFolder: string;
  readonly mode: DesktopUpdateMode;
  /** The only kind that counts; null: the best one that there is. */
  readonly kind: ArtifactKind | null;
  readonly platform: string;
  readonly arch: string;
  /** Such as "https://releases.example". */
  readonly releaseOrigin: string;
  /** As PEM. */
  readonly releaseKey: string;
}

/**
 * Counts by identity: a copy with the same fields is refused.
 */
export interface DesktopUpdate {
  readonly product: Product;
  readonly version: string;
  readonly artifact: ReleaseArtifact;
}

export type UpdateCheck =
  | { readonly status: 'disabled' | 'current'; readonly update: null }
  | { readonly status: 'available' | 'downloaded'; readonly update: DesktopUpdate };

/** Takes only records that its own `check` gave out. Every failure is a `DesktopUpdateError`. */
export interface Updater {
  /** Ends the automatic checks that run. */
  setMode(mode: DesktopUpdateMode): void;
  /**
   * `manual` checks run even in mode `off`, and a change of mode doesn't end them.
   */
  check(manual: boolean, signal: AbortSignal): Promise<UpdateCheck>;
  /** Gives the path of the checked file. What is there already isn't fetched again. */
  download(update: DesktopUpdate, signal: AbortSignal): Promise<string>;
  /** Checks the downloaded file again and gives its path. */
  prepareInstall(update: DesktopUpdate, signal: AbortSignal): Promise<string>;
  /**
   * `appImage` must equal the APPIMAGE variable of this process; any other path fails with
   * `installation`.
   */
  applyAppImageUpdate(update: DesktopUpdate, appImage: string, signal: AbortSignal): Promise<void>;
}

/** The maker's release service. It never asks the user anything and never runs what it has downloaded. */
export function createDesktopUpdater(options: UpdaterOptions): Updater {
  const { product, runningVersion, kind, platform, arch, releaseOrigin } = options;
  // Fails at creation, so that the methods below can rely on a known platform and architecture and
  // on a comparable version.
  if (!isReleasePlatform(platform) || !isReleaseArchitecture(arch) || !isReleaseVersion(runningVersion)) {
    throw new DesktopUpdateError('configuration');
  }
  const key = createPublicKey(options.releaseKey);
  const releases = `${releaseOrigin}/${product}`;
  const cache = new ArtifactCache(options.cacheFolder);
  // Starts at once without holding up the caller. A failure is swallowed, as leftovers are no
  // reason to refuse updates.
  const cleaned = cache.removeUnfinished().catch(() => {});
  // Weak, so a record that nobody holds any more can be forgotten.
  const issued = new WeakSet<DesktopUpdate>();
  const automaticChecks = new Set<AbortController>();
  let { mode } = options;

  const requireIssued = (update: DesktopUpdate) => {
    if (!issued.has(update)) throw new DesktopUpdateError('manifest');
  };

  const fetchManifest = async (signal: AbortSignal): Promise<ReleaseManifest> => {
    try {
      // `await using` releases the reply on every way out, also when reading it fails.
      await using reply = await askService({
        address: `${releases}/updates/${platform}-${arch}.json`,
        method: 'GET',
        headers: { accept: 'application/json', 'cache-control': 'no-cache' },
        body: null,
        longestMs: LONGEST_CHECK_MS,
        longestSilenceMs: null,
        signal,
        redirects: null,
      });
      if (reply.status !== 200) throw new DesktopUpdateError('unavailable');
      return readSignedManifest(await reply.json({ types: null, largest: LARGEST_MANIFEST_BYTES }), product, key);
    } catch (error) {
      // Comes first, because an aborted request also lands here as an error and would otherwise be
      // reported as `unavailable`.
      throwIfCancelled(signal);
      const reason = error instanceof ServiceError ? error.reason : null;
      // Running out of time counts as cancelled too, although no signal was aborted.
      if (reason === 'too-long') throw new DesktopUpdateError('cancelled', error);
      // `length` and `text` concern what the answer contains, so they blame the manifest; other
      // failures count as the service being out of reach.
      throw asUpdateError(error, reason === 'length' || reason === 'text' ? 'manifest' : 'unavailable');
    }
  };

  const findUpdate = async (signal: AbortSignal): Promise<DesktopUpdate | null> => {
    const { version, artifacts } = await fetchManifest(signal);
    // The same or an older version counts as no update, so a manifest can't lead back to an
    // earlier release.
    if (!isNewer(version, runningVersion)) return null;
    const builds = artifacts.filter((one) => one.platform === platform && one.arch === arch);
    // A fixed kind has no substitute. Without one, the order of `kindsOf` decides and the first
    // kind with a build wins.
    for (const wanted of kind ? [kind] : kindsOf(platform)) {
      const artifact = builds.find((one) => one.kind === wanted);
      if (!artifact) continue;
      const update = Object.freeze({ product, version, artifact });
      issued.add(update);
      return update;
    }
    // A newer version without a fitting build ends here, and `check` reports it as `current`.
    return null;
  };

  const updater: Updater = {
    setMode(next) {
      // Setting the same mode again must not end a check that is running.
      if (next === mode) return;
      mode = next;
      for (const check of automaticChecks) check.abort();
    },
    async check(manual, signal) {
      if (mode === 'off' && !manual) return { status: 'disabled', update: null };
      const automatic = new AbortController();
      if (!manual) automaticChecks.add(automatic);
      // A manual check gets a controller too, but it isn't in the set, so nobody aborts it and
      // only the caller's signal counts.
      const ends = AbortSignal.any([signal, automatic.signal]);
      try {
        const update = await findUpdate(ends);
        if (!update) return { status: 'current', update: null };
        // Reads the mode only now, so a manual check follows a change made while the manifest was
        // on its way.
        if (mode !== 'download' && mode !== 'install') return { status: 'available', update };
        await updater.download(update, ends);
        return { status: 'downloaded', update };
      } finally {
        automaticChecks.delete(automatic);
      }
    },
    async download(update, signal) {
      requireIssued(update);
      const { artifact, version } = update;
      try {
        // The clean-up removes unfinished downloads; waiting for it keeps it from taking away the
        // one begun below.
        await cleaned;
        const cached = await cache.find(artifact, signal);
        if (cached !== null) return cached;
        await cache.download(artifact, `${releases}/v${version}/${artifact.file}`, signal);
      } catch (error) {
        throw asUpdateError(error, 'cache');
      }
      // The path comes from a new look into the cache, so a fresh download passes the same check
      // as an old one.
      return updater.prepareInstall(update, signal);
    },
    async prepareInstall(update, signal) {
      requireIssued(update);
      try {
        const path = await cache.find(update.artifact, signal);
        // Nothing is fetched from here: without a usable file the caller has to download again.
        if (path === null) throw new DesktopUpdateError('artifact');
        return path;
      } catch (error) {
        throw asUpdateError(error, 'cache');
      }
    },
    async applyAppImageUpdate(update, appImage, signal) {
      const { artifact } = update;
      // Stays outside the `try`, so its errors aren't turned into `installation`.
      const downloaded = await updater.prepareInstall(update, signal);
      const isRunning = platform === 'linux' && artifact.kind === 'appimage' && appImage === process.env.APPIMAGE;
      try {
        if (!isRunning) throw new DesktopUpdateError('installation');
        await replaceAppImage(appImage, downloaded, artifact, signal);
      } catch (error) {
        throw asUpdateError(error, 'installation');
      }
    },
  };
  return updater;
}
