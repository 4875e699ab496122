/*
 * Follows a playlist from its making to a file and back into the application for another singer,
 * once with the mouse and once with the keyboard. Both runs share the same steps; the hands they
 * are given decide how buttons are pressed and lists are chosen from. What the window says is
 * checked after each stage, and at the end the stored collections are compared as a whole.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { find, goTo, keyboard, mouse } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

/**
 * Each run has its own, or the second would find the exported file of the first and be refused.
 */
let home = '';
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'melvane-playlists-'));
  vi.stubEnv('HOME', home);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

/**
 * One row for each playlist: its name, its singer or null, then its songs in order, such as "Sea
 * Shanties", "Ana", "b".
 */
const playlists = (host: Page) =>
  host.evaluate(async () => {
    const { playlists, items } = await qmr.getCollections();
    return playlists.map(({ id, name, singerId }) => {
      const songs = items.filter(({ playlistId }) => playlistId === id);
      return [name, singerId, ...songs.map(({ versionId }) => versionId)];
    });
  });

test.each([
  ['mouse', mouse],
  ['keyboard', keyboard],
] as const)(
  'by %s: a singer’s playlist is made, filled, saved to a file, and read from it for another singer',
  async (_, hands) => {
    const profile = join(home, 'profile');
    const songs = ['a', 'b'].map((id) => ({ id, seconds: 1 }));
    prepareNight(profile, {
      songs,
      requests: [
        ['Ana', 'a'],
        ['Ben', 'b'],
      ],
      settings: {},
    });
    const { host, quit, kill } = await startApp({ profile, screens: [{ width: 1280, height: 800 }] });
    onTestFinished(kill);
    const says = (text: string) => host.waitForSelector(`main ::-p-text(${text})`);
    /** What has no role of its own. */
    const open = async (text: string) => {
      // These texts have no role that the hands could look for, so the keyboard walks to them with
      // Tab and opens them with Enter.
      if (hands === mouse) return host.locator(`main ::-p-text(${text})`).click();
      await goTo(host, text, 'Tab');
      await host.keyboard.press('Enter');
    };

    await hands.press(host, 'Playlists');
    await open('Create a playlist');
    await hands.choose(host, 'Singer', 'Ana');
    await hands.goInto(host, 'New playlist name');
    await host.keyboard.type('Sea Shanties');
    await hands.press(host, 'Create playlist');
    await says('This playlist has no available songs.');

    await host.type('[aria-label="Search library"]', 'song b');
    // The arrow key must wait for the new result, or it could land in the list from before the
    // search and select another song.
    await host.waitForSelector('main ::-p-text(1 result)');
    await host.keyboard.press('ArrowDown');
    await host.waitForSelector('[aria-label=Songs] [role=option]:focus');
    await hands.press(host, 'Playlists');
    await open('Sea Shanties');
    await hands.press(host, 'Add selected song');
    await says('1 song');

    await hands.press(host, 'Export Playlist…');
    // Given without an extension, it is written as shanties.json.
    await nameFile(host, join(home, 'shanties'));
    await says('Exported 1 song.');
    const written = readFileSync(join(home, 'shanties.json'), 'utf8');
    await hands.press(host, 'Export Playlist…');
    await nameFile(host, join(home, 'shanties.json'));
    // The dialog's own consent to replacing isn't enough: the application still refuses, and the
    // file must keep its content.
    await hands.press(host, 'Replace');
    await says('That file already exists. Choose a new filename.');
    expect(readFileSync(join(home, 'shanties.json'), 'utf8')).toBe(written);

    await hands.press(host, 'Import Playlist…');
    await hands.chooseFile(host, 'shanties.json', 'Preview');
    await says('1 exact match. 0 will be skipped.');
    await hands.choose(host, 'Destination singer', 'Ben');
    await hands.press(host, 'Import matched songs');
    await says('Added 1 song. 0 skipped.');
    // The import makes a second playlist with the same name for Ben and leaves Ana's as it was. KJ
    // Picks belongs to no singer and is there without the test's doing.
    expect(await playlists(host)).toEqual([
      ['KJ Picks', null],
      ['Sea Shanties', 'Ana', 'b'],
      ['Sea Shanties', 'Ben', 'b'],
    ]);
    expect(await quit()).toBe(0);
  },
);

/** In the dialog that asks for the new file's name. */
async function nameFile(host: Page, path: string): Promise<void> {
  // The button shows that the dialog is open. Selecting everything first makes the typed path
  // replace a name that may already stand there.
  await find(host, 'Export', 'button');
  await host.keyboard.down('Control');
  await host.keyboard.press('a');
  await host.keyboard.up('Control');
  await host.keyboard.type(path);
  await host.keyboard.press('Enter');
}
