import { enableCompileCache } from 'node:module';
import { resolve } from 'node:path';

// Before anything else is read: the next start then needs a good part of a second less.
enableCompileCache(resolve(import.meta.dirname, '../../build/compile-cache'));
const { takeFirstSteps } = await import('./first-steps.ts');
const firstSteps = await takeFirstSteps();
const { launch } = await import('./launch.ts');
await launch(firstSteps);
