// Sees to what the application, or with --tests its tests, need besides the npm packages: programs and built pages.
import { programsAreReady } from './programs.ts';

if (programsAreReady(process.argv.includes('--tests'))) {
  const { default: buildPages } = await import('./pages.ts');
  await buildPages();
} else {
  process.exitCode = 1;
}
