/*
 * Opens a local network room in a real page as a host would, from the form to the closed room. It
 * checks that the invitation's code can be read off the screen in several looks and sizes, that
 * the form keeps its content, and that the keyboard focus always has somewhere to go on.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readQrCodeOfPng } from '../../../../test/fixtures/read-qr-code.ts';
import { type HostPageOptions, type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;
/**
 * 28 times 8 characters and 7 more make 231, within the 253 that the hostname field takes.
 */
const LONG_NAME = `${'karaoke.'.repeat(28)}example`;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
afterAll(() => host?.close());

const click = (text: string, count = 1) => host.page.locator(`::-p-text(${text})`).click({ count });
const says = (text: string) => host.page.waitForSelector(`main ::-p-text(${text})`);
/**
 * The label comes before the text, because the remove buttons share one text and differ by the
 * singer's name in their label.
 */
const focused = () =>
  host.page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);

/**
 * Fills in the form but doesn't send it. Each file name is awaited before the next press, since
 * the file buttons are disabled while a choice is under way.
 */
async function prepare(hostname: string, start: Partial<HostPageOptions>): Promise<void> {
  await host.load({ ...START, ...start });
  await click('Dada Rorav');
  await click('Local Network Room');
  await host.page.select('main select', 'wireless');
  await host.page.type('main input[maxlength="253"]', hostname);
  await click('Choose TLS Certificate…');
  await says('example.pem');
  await click('Choose TLS Private Key…');
  await says('example.key');
}

test.each([
  ['of a long link by day', LONG_NAME, { settings: { appearance: 'day', hostZoom: 100 } }],
  ['of a long link by night, on a small screen', LONG_NAME, { settings: { appearance: 'night', hostZoom: 80 } }],
  ['in a small window', 'sing.nettlewick.example', { width: 850, height: 668 }],
] as const)('a phone reads the code off the screen %s', async (_, hostname, start) => {
  await prepare(hostname, start);
  await click('Open Room');
  await says('Revoke Invitation');
  const link = await host.page.$eval('main input[readonly]', (field) => field.value);
  expect(link).toContain(`https://${hostname}:8443/singer/#invite=`);
  // The code is decoded from a picture of the page, so it must be visible, large enough and of
  // enough contrast. Polling allows for the time it takes to be drawn.
  await expect.poll(async () => readQrCodeOfPng(await host.page.screenshot())).toBe(link);
});

test('what was filled in stays while the host looks elsewhere, and the keyboard goes on from step to step', async () => {
  const { page } = host;
  // The capitals and the space at the end are deliberate: the link below must come out in lower
  // case and without the space.
  await prepare('Sing.Nettlewick.Example ', {});
  await click('Singers');
  await click('Dada Rorav');
  await says('example.key');
  await page.focus('main form[aria-label^=Local] button[type=submit]');
  await page.keyboard.press('Enter');
  // The second press comes at once, and the room must still be open afterwards.
  await page.keyboard.press('Enter');
  await says('Connected Singers');
  expect(await page.$eval('main input[readonly]', (field) => field.value)).toContain(
    'https://sing.nettlewick.example:',
  );
  expect(await focused()).toBe('Copy Link');

  await page.focus('main li button');
  await page.keyboard.press('Enter');
  // The pressed button went with its row, and the focus has moved to that of another singer.
  await expect.poll(focused).toBe('Remove Access of Ines Vaara-Lindqvist');
  await click('Close Room', 2);
  await says('Private network address');
  // The files were dropped when the room opened, so the form lacks them again and can't be sent,
  // not even by the second click.
  expect(await page.$eval('main form[aria-label^=Local] button[type=submit]', (button) => button.ariaDisabled)).toBe(
    'true',
  );
});
