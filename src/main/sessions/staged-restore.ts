import { randomUUID } from 'node:crypto';
import { mkdir, realpath, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { makeOwnFolder } from '../../machine/own-folder.ts';
import { rename } from '../../machine/rename.ts';
import { runInThread } from '../../machine/run-in-thread.ts';
import { Refusal } from '../../shared/refusal.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { isPrivateFolder } from '../store/host-database.ts';
import type { ShowSnapshotSummary } from '../store/show-inspection.ts';
import { assertStandaloneShowFile } from '../store/show-snapshot.ts';
import type { ShowFiles, StagedShow } from './stage-show.ts';

/** A checked show in the profile folder, ready to take the place of the current one. */
export interface StagedRestore {
  readonly summary: ShowSnapshotSummary;
  /**
   * `keepCurrent` ends all changes of the current show and saves it under this name, `closeCurrent` closes it. When this
   * fails, the current show stands as it was.
   */
  install(keepCurrent: (path: string) => Promise<void>, closeCurrent: () => void): Promise<void>;
  discard(): Promise<void>;
}

/** Fails when the chosen file can't be loaded. It is only read, and the current show goes on. */
export async function stageRestore(chosen: string, profileFolder: string): Promise<StagedRestore> {
  const profile = await realpath(profileFolder);
  const folder = await makeOwnFolder(profile, '.qmr-restore-');
  const current = join(profile, 'show.sqlite');
  const staged = join(folder.path, 'show.sqlite');
  const discard = async () => {
    if (await folder.isThere()) await rm(folder.path, { recursive: true, force: true });
  };

  const files: ShowFiles = { chosen, current, staged };
  const check = runInThread<StagedShow>(new URL('./stage-show-worker.ts', import.meta.url), files);
  const { summary, fingerprint } = await check.catch(async (failure: unknown) => {
    await discard().catch(() => {});
    throw failure;
  });
  const refuseChange = async () => {
    await assertStandaloneShowFile(staged);
    if (!(await folder.isThere()) || (await fingerprintMedia(staged, null)).fingerprint !== fingerprint) {
      throw new Refusal('The staged backup changed after review.');
    }
  };

  return {
    summary,
    discard,
    async install(keepCurrent, closeCurrent) {
      const kept = join(profile, 'show-restore-backups');
      await mkdir(kept, { recursive: true, mode: 0o700 });
      if (!(await isPrivateFolder(kept))) throw new Refusal('The show restore backup directory must be private.');
      await refuseChange();
      const time = new Date().toISOString().replaceAll(':', '-');
      await keepCurrent(join(kept, `show-before-restore-${time}-${randomUUID()}.sqlite`));
      closeCurrent();
      // Another program that has the show open leaves its log beside it, which would then belong to the new one.
      await assertStandaloneShowFile(current);
      await refuseChange();
      await rename(staged, current);
    },
  };
}
