import { enableCompileCache } from 'node:module';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { takeMoreFileThreads } from '../machine/file-threads.ts';
import { findCacheFolder } from '../machine/system-folders.ts';

takeMoreFileThreads();
// Before anything else is read: the next start then needs a good part of a second less.
const { env, platform } = process;
const folder = env.MELVANE_RESOURCES
  ? // Where a delivered application lies, its user can't write.
    join(findCacheFolder(platform, env, homedir()), 'tarnwick-melvane')
  : resolve(import.meta.dirname, '../../build');
enableCompileCache(join(folder, 'compile-cache'));
const { takeFirstSteps } = await import('./first-steps.ts');
const firstSteps = await takeFirstSteps();
const { launch } = await import('./launch.ts');
await launch(firstSteps);
