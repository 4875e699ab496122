// Sees to what the application, or with --tests its tests, need besides the npm packages: programs, the built pages and the built command-line tool.
import { programsAreReady } from './programs.ts';

if (programsAreReady(process.argv.includes('--tests'))) {
  const [{ default: buildPages }, { default: buildCommandLineTool }] = await Promise.all([
    import('./pages.ts'),
    import('./command-line-tool.ts'),
  ]);
  await Promise.all([buildPages(), buildCommandLineTool()]);
} else {
  process.exitCode = 1;
}
