/*
 * Drives the controller page in a real host page with key presses only, from opening Preferences
 * to stopping the controller again. The steps build on one another: the sign-in must be saved and
 * both files chosen before the start can succeed.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage({ show: 'small', settings: {}, width: 1440, height: 900 });
});
// The page is missing if opening it failed, and closing must not hide that failure.
afterAll(() => host?.close());

test('by keyboard alone the controller gets its sign-in and starts, and Preferences stay open', async () => {
  const { page } = host;
  const { keyboard } = page;
  const says = (text: string) => page.waitForSelector(`dialog ::-p-text(${text})`);
  const goTo = async (name: string) => (await page.waitForSelector(`dialog ::-p-aria([name="${name}"])`))?.focus();
  const focused = () => page.evaluate(() => document.activeElement?.textContent);

  await keyboard.down('Control');
  await keyboard.press('Comma');
  await keyboard.up('Control');
  // Typing has to wait for the focus, or the first letters would be lost.
  await page.waitForSelector('dialog [type=search]:focus');
  await keyboard.type('kj remote');
  await goTo('Host username');
  await keyboard.type('ottoline');
  await keyboard.press('Tab');
  await keyboard.type('elevenchars');
  await keyboard.press('Enter');
  // The password has 11 characters here, one too few, so Enter must save nothing. The exclamation
  // mark makes it 12.
  expect(await page.$('dialog ::-p-text(Sign-in saved.)')).toBeNull();
  await keyboard.type('!');
  await keyboard.press('Enter');
  await says('Sign-in saved. Remote browsers need to sign in again.');

  for (const file of ['Choose TLS Certificate…', 'Choose TLS Private Key…']) {
    await goTo(file);
    await keyboard.press('Enter');
    await says(file.includes('Key') ? 'example.key' : 'example.pem');
  }
  await goTo('Private network address');
  for (const key of ['Space', 'ArrowDown', 'Enter'] as const) await keyboard.press(key);
  await keyboard.press('Tab');
  await keyboard.type(' Sing.Nettlewick.Example');
  // Further presses while the start runs must neither close the dialog nor disturb the result.
  for (let presses = 0; presses < 3; presses += 1) await keyboard.press('Enter');
  await expect.poll(focused).toBe('Controller URL https://sing.nettlewick.example:8444/host/');
  // The browser may take its time: the controller can be stopped meanwhile.
  await page.evaluate(() => void Object.assign(qmr.remoteHostController, { open: () => new Promise(() => {}) }));
  for (const key of ['Tab', 'Enter', 'Tab', 'Enter'] as const) await keyboard.press(key);
  await says('Remote host controller stopped.');
  // The hostname is back as typed, with its space and capitals, although the start used a trimmed,
  // lowercase one.
  expect(await page.$eval('dialog input[maxlength="253"]', (field) => field.value)).toBe(' Sing.Nettlewick.Example');
});
