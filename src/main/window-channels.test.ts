/*
 * Sends one library question through the real message desk before and after the show is closed, to
 * pin down which refusal the page gets.
 */
import { expect, test } from 'vitest';
import { library } from '../bridges/library.ts';
import { createMessageDesk } from '../platform/messages.ts';
import type { Desktop, Sender } from '../platform/platform.ts';
import { libraryAnswers } from './library/library-channels.ts';
import { runningTrial } from './running.fixture.ts';
import { createWindowChannels } from './window-channels.ts';

test('what a page asks after the show was closed is refused, and no fault', async () => {
  const { running, parts, services, close } = runningTrial();
  const messages = createMessageDesk();
  parts.desktop = { messages } as Partial<Desktop> as Desktop;
  createWindowChannels(running, services).answer('host', library, libraryAnswers(running, services));
  const host = { window: running.hostWindow } as Sender;
  const ask = () => messages.answer(host, library.getLibraryMediaEntries.channel, []);
  // This first answer shows that the sender passes the window check, so the refusal after `close`
  // can't come from there.
  expect(await ask()).toEqual([]);
  close();
  // The sentence of a fault would be empty.
  await expect(ask()).rejects.toThrow('The application is closing.');
});
