import { chmod, lstat, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { downloadProvenFile } from '../../machine/download-proven-file.ts';
import { identityOf, sameIdentity } from '../../machine/file-identity.ts';
import { makeOwnFolder, removeLeftFolders } from '../../machine/own-folder.ts';
import { isOwn } from '../../machine/private-file.ts';
import { rename } from '../../machine/rename.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { YtDlpChannel } from '../../shared/yt-dlp-channel.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import { openManagedTools } from './managed-tools-folder.ts';
import type { PinnedYtDlp } from './pinned-yt-dlp.ts';

export interface ManagedYtDlpOptions {
  /** The best one first. */
  readonly places: readonly string[];
  /** Null: there is none for this computer. */
  readonly build: (channel: YtDlpChannel) => PinnedYtDlp | null;
  readonly check: CheckSongFile;
  /** A download that has sent nothing for so long has ended. */
  readonly longestSilenceMs: number;
}

/** A slow line may take its time: only silence ends a download. */
const LONGEST_DOWNLOAD_MS = 12 * 60 * 60 * 1000;
const NO_FOLDER =
  'Could not create or write the managed tools folder in your app profile. Check its permissions and free space.';
const NOT_PREPARED = 'Could not prepare the verified yt-dlp build. Check your connection and try again in Preferences.';

/** Builds of yt-dlp that we fetch, and prove before each use: downloaded code never runs unchecked. */
export class ManagedYtDlp {
  readonly #options: ManagedYtDlpOptions;
  readonly #preparing = new Map<YtDlpChannel, Promise<string>>();
  readonly #quitting = new AbortController();

  constructor(options: ManagedYtDlpOptions) {
    this.#options = options;
  }

  /** Call it once, at the start: a download that was killed has left what had arrived. */
  removeUnfinished(): void {
    const [ours = ''] = this.#options.places;
    removeLeftFolders(ours);
  }

  /** Never fails: what can't be looked at isn't ready. `version`: null when there is no build for this computer. */
  async status(channel: YtDlpChannel): Promise<{ readonly version: string | null; readonly ready: boolean }> {
    const build = this.#options.build(channel);
    if (build === null) return { version: null, ready: false };
    const folder = await openManagedTools(this.#options.places, false).catch(() => null);
    const ready = folder !== null && (await this.#isRight(join(folder, build.file), build));
    return { version: build.version, ready };
  }

  /** The path of the proven build, to be run at once. Whoever asks meanwhile shares the download. */
  prepare(channel: YtDlpChannel): Promise<string> {
    const running = this.#preparing.get(channel);
    if (running) return running;
    const preparing = this.#prepare(channel).finally(() => this.#preparing.delete(channel));
    this.#preparing.set(channel, preparing);
    return preparing;
  }

  async shutdown(): Promise<void> {
    this.#quitting.abort();
    await Promise.allSettled(this.#preparing.values());
  }

  async #prepare(channel: YtDlpChannel): Promise<string> {
    const build = this.#options.build(channel);
    if (build === null) {
      throw new Refusal('Managed yt-dlp is unavailable for this operating system and architecture.');
    }
    const folder = await openManagedTools(this.#options.places, true).catch((cause: unknown) => {
      throw cause instanceof Refusal ? cause : new Refusal(NO_FOLDER, { cause });
    });
    const path = join(folder, build.file);
    if (await this.#isRight(path, build)) return path;
    try {
      await this.#install(folder, path, build);
      return path;
    } catch (cause) {
      throw new Refusal(NOT_PREPARED, { cause });
    }
  }

  async #install(folder: string, path: string, build: PinnedYtDlp): Promise<void> {
    const staging = await makeOwnFolder(folder, '.qmr-download-');
    const staged = join(staging.path, 'binary');
    try {
      await this.#download(staged, build);
      if (!(await staging.isThere())) throw new Error('The download is gone.');
      await rename(staged, path);
    } finally {
      if (await staging.isThere().catch(() => false)) {
        await rm(staging.path, { recursive: true, force: true }).catch(() => {});
      }
    }
  }

  async #download(path: string, build: PinnedYtDlp): Promise<void> {
    const isRight = await downloadProvenFile(path, build, {
      address: build.address,
      longestMs: LONGEST_DOWNLOAD_MS,
      longestSilenceMs: this.#options.longestSilenceMs,
      signal: this.#quitting.signal,
      redirects: {
        most: 1,
        approve: ({ origin }, status) => (status === 302 || status === 307) && build.assetOrigins.includes(origin),
      },
    });
    if (!isRight) throw new Error('This is another build.');
    if (process.platform !== 'win32') await chmod(path, 0o700);
  }

  /** It is the very build, and nobody else could change it before it runs. */
  async #isRight(path: string, { bytes, sha256 }: PinnedYtDlp): Promise<boolean> {
    try {
      const found = await lstat(path, { bigint: true });
      const isRunnable = process.platform === 'win32' || (found.mode & 0o100n) !== 0n;
      if (!found.isFile() || Number(found.size) !== bytes || !isOwn(found) || !isRunnable) return false;
      const { fingerprint, identity } = await this.#options.check(path, this.#quitting.signal);
      return fingerprint === sha256 && sameIdentity(identity, identityOf(found));
    } catch {
      return false;
    }
  }
}
