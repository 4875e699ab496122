import { expect, test } from 'vitest';
import type { OutsidePageOptions } from '../../../platform/outside-page.ts';
import { signInOnPage } from './sign-in-page.ts';

const PLACES = {
  webOrigin: 'https://www.songs.example',
  apiOrigin: 'https://api.songs.example',
  signingConstant: 'constant',
  mediaDomains: ['songs.example', 'a.example', 'b.example'],
};

test('the page sends its login, in whatever language, and nothing else to anybody', async () => {
  let options: OutsidePageOptions | null = null;
  const openOutsidePage = async (given: OutsidePageOptions) => {
    options = given;
    throw new Error('Nothing more is wanted of it.');
  };
  await expect(signInOnPage({ openOutsidePage }, PLACES, null, new AbortController().signal)).rejects.toThrow();
  const isSent = (address: string) =>
    options?.judge({ method: 'POST', address, kind: 'Document', isWholePage: true, headers: {} });
  expect(
    [
      'https://www.songs.example/my/loginv.html',
      'https://www.songs.example/my/loginv.html?lang=en',
      'https://www.songs.example/my/loginv.html/other',
      'https://elsewhere.example/my/loginv.html',
      'http://www.songs.example/my/loginv.html',
    ].map(isSent),
  ).toEqual([true, true, false, false, false]);
});
