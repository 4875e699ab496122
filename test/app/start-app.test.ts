import { expect, test } from 'vitest';
import { startApp } from './start-app.ts';

test('the application starts, shows its host window and quits', async () => {
  const app = await startApp({ profile: null, screens: [{ width: 1920, height: 1080 }], args: [] });
  expect(await app.host.title()).toBe('Tarnwick Melvane');
  expect(await app.quit()).toBe(0);
});
