/*
 * Drives the Preferences dialog in a real page, mostly by keyboard and by the accessible names of
 * its controls. The tests share one host page, and each begins by loading it with its own
 * settings. They then act in the dialog, often with members of qmr replaced so that an answer can
 * be delayed, refused or counted. Results are read from the dialog or from the settings the host
 * has stored.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// When the page could not be opened, host is still undefined and there is nothing to close.
afterAll(() => host?.close());

/**
 * Reads what the host has stored, not the draft in the dialog, so an edit shows up here only after
 * a save.
 */
const saved = () => host.page.evaluate(() => qmr.getSettings().then(({ settings }) => settings));
/**
 * Gives an empty string when no alert is there, so a test can also check that a message has gone.
 */
const alert = () => host.page.$$eval('dialog [role=alert]', (lines) => lines.map((line) => line.textContent).join(''));
/**
 * Waits for the control, because many of them appear only after a search or an answer from the
 * host.
 */
const control = async (name: string) => {
  const found = await host.page.waitForSelector(`dialog ::-p-aria([name="${name}"])`);
  if (!found) throw new Error(`"${name}" isn't there.`);
  return found;
};
const click = async (name: string) => (await control(name)).click();
/** What the control with the focus is called. */
const focused = () =>
  host.page.evaluate(() => {
    const { activeElement: element } = document;
    // A field's own text content isn't its name, so inputs and selects are called by their first
    // label. An aria-label goes before both, and a button without one falls back to its text.
    const label =
      element instanceof HTMLInputElement || element instanceof HTMLSelectElement ? element.labels?.[0] : null;
    return element?.ariaLabel ?? (label ?? element)?.textContent;
  });
/**
 * Sections that a search has hidden don't count, even if their details element is open.
 */
const openSections = () =>
  host.page.$$eval('details[open]:not([hidden]) > summary', (titles) => titles.map((title) => title.textContent));
const closed = () => host.page.waitForFunction(() => !document.querySelector('dialog'));

/**
 * Holds all keys before any is released, then lets go in reverse: for Ctrl+A, Ctrl down, A down, A
 * up, Ctrl up. The modifier thus covers the whole press of the last key.
 */
async function pressTogether(...keys: readonly Parameters<typeof host.page.keyboard.down>[0][]) {
  for (const key of keys) await host.page.keyboard.down(key);
  for (const key of keys.toReversed()) await host.page.keyboard.up(key);
}

/** Tab by Tab to the control with this label. */
async function tabTo(label: string) {
  // The limit makes the test fail with the label's name instead of going round the dialog for
  // ever.
  for (let presses = 0; presses < 30; presses += 1) {
    await host.page.keyboard.press('Tab');
    if ((await focused()) === label) return;
  }
  throw new Error(`Tab doesn't lead to "${label}".`);
}

/**
 * Waits until the search field has the focus, since the tests go on typing without clicking it
 * first.
 */
async function open(settings: SettingsPatch) {
  await host.load({ ...START, settings });
  await pressTogether('ControlLeft', 'Comma');
  await host.page.waitForSelector('dialog [type=search]:focus');
}

test('by keyboard alone a preference is found by a word, changed, saved, and acts at once', async () => {
  const { page } = host;
  await open({});
  await page.keyboard.type('colour');
  expect(await openSections()).toEqual(['Appearance']);
  await tabTo('Accent Color');
  // Space opens the list, ArrowDown goes one choice on and Enter takes it.
  for (const key of ['Space', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key);
  await tabTo('Save preferences');
  await page.keyboard.press('Enter');
  await closed();
  expect(await page.evaluate(() => document.documentElement.dataset.accent)).toBe('pink');
});

test('two edits here and one from the menu all hold, and what changed elsewhere meanwhile stays', async () => {
  const { page } = host;
  await open({});
  await page.keyboard.type('singers fairly');
  await click('Rotate singers fairly');
  await click('Enable singer points');
  // The accent colour is one of the settings an open edit takes over from outside, so the purple
  // must outlast this save.
  await page.evaluate("chooseFromMenu('accent:purple')");
  // This goes past the dialog, whose draft still holds the old limit. A save of the whole draft
  // would overwrite the 7.
  await page.evaluate(() => qmr.saveSettings({ maxFutureRequestsPerSinger: 7 }));
  // The menu's change must have reached the page before the save, or the test would depend on
  // which came first.
  await page.waitForFunction(() => document.documentElement.dataset.accent === 'purple');
  await click('Save preferences');
  await closed();
  expect(await saved()).toMatchObject({
    rotationMode: 'fifo',
    pointsEnabled: false,
    accentColor: 'purple',
    maxFutureRequestsPerSinger: 7,
  });
});

test('a field that cannot be saved is shown, wherever it hides', async () => {
  const { page } = host;
  await open({});
  await page.keyboard.type('days');
  await click('Days a track stays new');
  // Selects the field's content, so that Backspace leaves it empty, which is the value that can't
  // be saved.
  await pressTogether('ControlLeft', 'KeyA');
  await page.keyboard.press('Backspace');
  // The new search closes the section with the faulty field, so the save has to bring it back into
  // view.
  await click('Search preferences');
  await pressTogether('ControlLeft', 'KeyA');
  await page.keyboard.type('font');
  expect(await openSections()).toEqual(['Appearance']);
  await tabTo('Save preferences');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => document.activeElement?.ariaInvalid === 'true');
  // The focus is in the faulty field and its section is the open one, although the search was for
  // "font".
  expect([await focused(), await openSections()]).toEqual(['Days a track stays new', ['Library & Sources']]);
  // No click is needed: the refused save has left the focus in the empty field.
  await page.keyboard.type('14');
  // Who scrolls on with the pointer over the field doesn't change it.
  await (await control('Days a track stays new')).hover();
  await page.mouse.wheel({ deltaY: 100 });
  // The field must keep the focus as well as its value, because the next Enter saves from there.
  await page.waitForSelector('input[type=number]:focus');
  await page.keyboard.press('Enter');
  await closed();
  expect((await saved()).latestTrackDays).toBe(14);
});

test('after a metadata field was inserted, typing goes on behind it', async () => {
  const { page } = host;
  await open({ metadataTemplates: ['by{Title}'] });
  await page.keyboard.type('templates');
  const templates = await control('Filename and folder templates (1-per-line)');
  // With the caret at the very start, an insertion that lands at the end of the text, or a caret
  // that jumps there, shows in the result.
  await templates.evaluate((area) => (area as HTMLTextAreaElement).setSelectionRange(0, 0));
  await (await control('Insert metadata field')).focus();
  for (const key of ['Space', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key);
  // This goes into the templates only if the focus has returned to them, behind the inserted
  // field.
  await page.keyboard.type(' is ');
  await click('Insert metadata field');
  await click('Title');
  await page.keyboard.type('-');
  await (await control('Insert metadata field')).focus();
  // In the closed list.
  await page.keyboard.press('B');
  await page.keyboard.type('!');
  // Step by step: Artist from the keyboard, " is " typed, Title by mouse, "-" typed, Brand by its
  // first letter, "!" typed. The old "by{Title}" is pushed along behind them. The backslashes keep
  // the template literal from filling in the fields itself.
  expect(await templates.evaluate((area) => (area as HTMLTextAreaElement).value)).toBe(
    `\${Artist} is \${Title}-\${Brand}!by{Title}`,
  );
});

test('a list takes one line after the other', async () => {
  const { page } = host;
  await open({ youtubeApprovedChannels: ['@parlour'] });
  await page.keyboard.type('takeout');
  await click('Trusted YouTube channels (1-per-line)');
  await pressTogether('ControlLeft', 'End');
  // Leaves an empty line and a space before the name. Neither may reach the saved list.
  await page.keyboard.type('\n\n @oddkey');
  await click('Save preferences');
  await closed();
  expect((await saved()).youtubeApprovedChannels).toEqual(['@parlour', '@oddkey']);
});

test('a refused save is read where the edits still are, and Escape waits for its end', async () => {
  const { page } = host;
  await open({});
  await page.keyboard.type('banner');
  await (await control('Banner Message')).type('Last orders');
  await page.evaluate(() => {
    // The promise is refused only when the test calls refuse, which leaves time to type and press
    // Escape while the save is under way.
    const refused = new Promise((_, refuse) =>
      Object.assign(globalThis, { refuse: () => refuse(new Error('Not now.')) }),
    );
    Object.assign(qmr, { saveSettings: () => refused });
  });
  await page.keyboard.press('Enter');
  // The disabled submit button is the sign that the save has begun. Keys pressed earlier would
  // still belong to the edit.
  await page.waitForSelector('dialog [type=submit][aria-disabled]');
  // It would go with the dialog.
  await page.keyboard.type(', please');
  // Pressed while the save is pending, this must not close the dialog, or the refusal would have
  // no place to appear.
  await page.keyboard.press('Escape');
  await page.evaluate('refuse()');
  await expect.poll(alert).toBe('Not now.');
  // The text typed before the save is kept, and ", please", typed during it, was not taken.
  expect(await (await control('Banner Message')).evaluate((field) => 'value' in field && field.value)).toBe(
    'Last orders',
  );
  // With the save over, the same key closes the dialog again.
  await page.keyboard.press('Escape');
  await closed();
});

test('Preferences asked for while they are being saved open again', async () => {
  const { page } = host;
  await open({});
  await page.evaluate(() => {
    // The real function is kept, so the delayed save still stores the settings once it is let
    // through.
    const { saveSettings } = qmr;
    const later = Promise.withResolvers<void>();
    Object.assign(globalThis, { answer: later.resolve });
    Object.assign(qmr, { saveSettings: (patch: object) => later.promise.then(() => saveSettings(patch)) });
  });
  await click('Save preferences');
  await page.waitForSelector('dialog [type=submit][aria-disabled]');
  // The request comes while the dialog is still busy, so it has to be remembered until the save
  // has ended.
  await page.evaluate("chooseFromMenu('keybindings')");
  await page.evaluate('answer()');
  await page.waitForSelector('summary:focus');
  expect(await openSections()).toEqual(['Keyboard Shortcuts']);
  // The dialog opened anew must not inherit the busy state of the one that was saved.
  expect(await page.$('dialog [type=submit][aria-disabled]')).toBeNull();
});

test('a key that another action holds is refused by name, and Escape ends only the recording', async () => {
  const { page } = host;
  await open({});
  await pressTogether('ControlLeft', 'Slash');
  await page.waitForSelector('summary:focus');
  expect(await openSections()).toEqual(['Keyboard Shortcuts']);

  await click('Change Ctrl+F for Search Song Library');
  // Another action already holds this combination, so it is refused and the recording goes on.
  await pressTogether('ControlLeft', 'AltLeft', 'KeyR');
  expect(await alert()).toContain('Ctrl+Alt+R: Search Song Library and Toggle Dada Rorav.');
  // Tab isn't recorded as a shortcut. It moves on to the button that cancels, so the keyboard can
  // always leave the recording.
  await page.keyboard.press('Tab');
  expect(await focused()).toBe('Cancel Recording');
  await page.keyboard.press('Escape');
  // Escape has ended the recording but not the dialog, and the focus is back on the button that
  // began it. Enter can therefore start again at once.
  await expect.poll(focused).toBe('Change Ctrl+F for Search Song Library');
  await page.keyboard.press('Enter');
  await page.keyboard.press('F9');
  // The button's name contains its key, so the new name shows that F9 was taken.
  await expect.poll(focused).toBe('Change F9 for Search Song Library');

  await click('Add Shortcut for Stop');
  await page.keyboard.press('F8');
  await click('Save Shortcuts');
  // Asks the host until the save has arrived there, since the click doesn't wait for it.
  await expect
    .poll(() => page.evaluate(() => qmr.getShortcuts().then(({ shortcuts }) => shortcuts.stop)))
    .toEqual(['F8']);
  await page.keyboard.press('Escape');
  await closed();
});

test('what the application tells counts more than its answer to an older question', async () => {
  const { page } = host;
  // Loads the page without opening Preferences, because the replacements below must be in place
  // before the dialog asks its first questions.
  await host.load(START);
  await page.evaluate(() => {
    const track = { id: 'waltz', name: 'Interval Waltz', builtIn: false };
    const playing = {
      tracks: [{ id: 'builtin-zen', name: 'Zen', builtIn: true }, track],
      status: { status: 'playing', trackId: 'waltz', generation: 'one' },
      outputReady: true,
      karaokeActive: false,
      error: '',
    };
    const { getDisplayLogo } = qmr;
    const later = Promise.withResolvers<null>();
    let asked = 0;
    Object.assign(globalThis, { answerOldQuestions: () => later.resolve(null) });
    Object.assign(qmr, {
      // Only the first question waits for the old answer. Later ones go to the real function, so
      // the logo chosen below can be fetched.
      getDisplayLogo: () => (++asked === 1 ? later.promise : getDisplayLogo()),
      // This late answer has no tracks. If it counted, the host's own track would vanish from the
      // dialog.
      getBumpers: () => later.promise.then(() => ({ ...playing, tracks: [] })),
      onBumperState: (tell: (info: object) => void) => {
        // Tells the state just after the subscription has returned, long before the question above
        // is answered.
        setTimeout(tell, 0, playing);
        return () => {};
      },
    });
  });
  await page.evaluate("chooseFromMenu('preferences')");
  await page.waitForSelector('dialog [type=search]:focus');
  await page.keyboard.type('display');
  await click('Choose Logo…');
  await control('Selected singer display logo');
  await page.waitForSelector('dialog ::-p-text(Playing: Interval Waltz)');
  // Now both outdated answers arrive: no logo, and an empty list of tracks.
  await page.evaluate('answerOldQuestions()');

  // Without the built-in music, the host's own takes its place.
  await click('Include Zen (built in)');
  // The logo is still there although the old answer said there was none.
  expect(await page.$('[alt="Selected singer display logo"]')).not.toBeNull();
  await click('Save preferences');
  await closed();
  expect((await saved()).autoBumperTrackId).toBe('waltz');
});

test('file names are previewed as the templates are typed, and applied in batches of which one may fail', async () => {
  const { page } = host;
  const titles = Array.from({ length: 450 }, (_, index) => `Song ${index}`);
  const line = (text: string) => page.waitForSelector(`dialog ::-p-text(${text})`);
  // This template has three parts, while the songs added below are named only "Song 0" to "Song
  // 449".
  await open({ metadataTemplates: ['{DJ Code} - {Artist} - {Title}'] });
  await page.evaluate(`addSongs(${JSON.stringify(titles)})`);
  await page.keyboard.type('dj code');
  await click('Preview filename metadata changes');
  await line('459 matched · 453 with changes');
  // An opening brace without an end makes the template invalid, and any edit makes the shown
  // preview outdated.
  await (await control('Filename and folder templates (1-per-line)')).type('{');
  await line('The templates changed. Run Preview again.');
  await click('Preview filename metadata changes');
  await line('Preview failed: ');
  await page.focus('dialog textarea');
  // Takes the brace away again, so the next preview works with the first template.
  await page.keyboard.press('Backspace');
  await click('Preview filename metadata changes');
  await click('Select changed songs');
  await page.evaluate(() => {
    const sizes: number[] = [];
    Object.assign(globalThis, { sizes });
    Object.assign(qmr, {
      applyFilenameMetadata: async (selected: readonly object[]) => {
        // push returns the new length, so the second call fails after its size was noted. The
        // other batches report all their songs as updated.
        if (sizes.push(selected.length) === 2) throw new Error('The disk is full.');
        return { updated: selected.length, failedIds: [] };
      },
    });
  });
  await click('Apply 453 selected');
  // Of 453 songs, the batches of 200 and 53 went through: 253 updated, and the failed 200 left
  // over. One failure doesn't stop the batches after it.
  await line('253 songs updated. 200 could not be applied. Preview again before retrying. The disk is full.');
  expect(await page.evaluate('sizes')).toEqual([200, 200, 53]);
  // The updated songs leave the preview: 459 − 253 = 206 matched, 453 − 253 = 200 with changes.
  await line('206 matched · 200 with changes');

  await (await control('When no template matches')).select('filename');
  await click('Preview filename metadata changes');
  await click('Select changed songs');
  // With the changed choice not yet saved, songs can be previewed and selected, but Apply stays
  // disabled.
  await page.waitForSelector('::-p-aria([name="Apply 453 selected"][role="button"])[aria-disabled]');
  await control('Apply preview help');
});

test('Enter blacklists what was typed and saves nothing; a second form of a name is refused', async () => {
  const { page } = host;
  await open({ artistBlacklist: ['Ida Pell'] });
  await page.keyboard.type('ban blacklist');
  const artist = await control('Artist to blacklist');
  // The spaces around the name are dropped when it enters the list, as the button's name below
  // shows.
  await artist.type(' Velda Quince ');
  await page.keyboard.press('Enter');
  await control('Remove artist blacklist: Velda Quince');
  // Differs only in case and in the doubled space, which is not enough to make it another artist.
  await artist.type('VELDA  quince');
  await page.keyboard.press('Enter');
  await expect.poll(alert).toBe('Duplicate artist blacklist entry: the artist already occurs in the list.');
  // The refused text is still in the focused field, so it can be selected and cleared without a
  // click.
  await pressTogether('ControlLeft', 'KeyA');
  await page.keyboard.press('Backspace');
  await (await control('Song Title')).type('Fog');
  await page.keyboard.press('Enter');
  // The missing artist is shown as "Unknown Artist" but saved as an empty string.
  await control('Remove song blacklist: Unknown Artist — Fog');
  expect(await alert()).toBe('');
  // Enter has only changed the draft so far. The host's list stays empty until Save.
  expect((await saved()).songBlacklist).toEqual([]);
  await click('Remove artist blacklist: Ida Pell');
  await click('Save preferences');
  await closed();
  expect(await saved()).toMatchObject({
    artistBlacklist: ['Velda Quince'],
    songBlacklist: [{ artist: '', title: 'Fog' }],
  });
});

// Each row gives the search words, the field that is left filled and the step the message asks
// for.
test.each([
  ['ban blacklist', 'Artist to blacklist', 'Choose “Blacklist Artist”'],
  ['ban blacklist', 'Song Artist', 'Enter the song title'],
  ['kj remote', 'New host password', 'Enter a host username'],
  ['kj remote', 'Host username', 'Enter a password of at least 12 characters'],
])('what waits for a button of its own isn’t lost by a save (%s): %s', async (words, label, step) => {
  const { page } = host;
  await open({});
  await page.keyboard.type(words);
  await (await control(label)).type('velda');
  // Hides the field before saving, so the message must also bring it back.
  await click('Search preferences');
  await pressTogether('ControlLeft', 'KeyA');
  await page.keyboard.type('font');
  await click('Save preferences');
  const problem = () =>
    page.$$eval('dialog input[aria-invalid] + span', (lines) => lines.map((line) => line.textContent));
  // Exactly one field is faulty, and its message names the step that was left out.
  await expect.poll(problem).toEqual([`${step} first, or clear this field.`]);
  expect(await focused()).toBe(label);
  await pressTogether('ControlLeft', 'KeyA');
  await page.keyboard.press('Backspace');
  // Clearing the field is enough to remove the message, without another attempt to save.
  expect(await problem()).toEqual([]);
  await click('Save preferences');
  await closed();
});

test('a program of the host’s own takes the place of ours, and a set-up that fails says why', async () => {
  const { page } = host;
  await open({});
  await page.keyboard.type('yt-dlp');
  await page.evaluate(() => {
    // The failure comes as an answer with ok false, not as a thrown error, and its text must still
    // be shown.
    Object.assign(qmr, { prepareMediaDownloader: async () => ({ ok: false, error: 'Check your connection.' }) });
  });
  await click('Prepare yt-dlp');
  await expect.poll(alert).toBe('Check your connection.');
  await (await control('yt-dlp release')).select('nightly');
  await page.waitForSelector('dialog ::-p-text(It uses the yt-dlp that is installed on this computer.)');
  await page.evaluate(async () => {
    // Begins with the real status and replaces only the installation hint, so the dialog gets all
    // the other fields it may read.
    const status = await qmr.mediaToolStatus('nightly');
    Object.assign(qmr, { mediaToolStatus: async () => ({ ...status, installYtDlpWith: '“get yt-dlp”' }) });
  });
  await click('Check Again');
  await page.waitForSelector('dialog ::-p-text(Install yt-dlp with “get yt-dlp”.)');
  await (await control('Custom yt-dlp executable')).type('/opt/yt-dlp');
  // A program of the host's own makes the choice of release pointless, so it is disabled. The
  // nightly chosen before is saved all the same.
  await page.waitForSelector('::-p-aria([name="yt-dlp release"]):disabled');
  await click('Save preferences');
  await closed();
  expect(await saved()).toMatchObject({ ytDlpChannel: 'nightly', ytDlpExecutable: '/opt/yt-dlp' });
});

test('a double-click asks once for the backdrop video', async () => {
  const { page } = host;
  await open({ lyricBackdrop: 'custom', lyricBackdropFile: '/old.mp4' });
  await page.keyboard.type('lyric backdrop');
  await page.evaluate(() => {
    let asked = 0;
    const chosen = Promise.withResolvers<void>();
    const chooseLyricBackdrop = () => {
      // Each question gets a path with its own number, so a second one would show up as
      // /chosen-2.mp4.
      asked += 1;
      const path = `/chosen-${asked}.mp4`;
      return chosen.promise.then(() => path);
    };
    Object.assign(globalThis, { choose: chosen.resolve });
    Object.assign(qmr, { chooseLyricBackdrop });
  });
  await (await control('Choose Backdrop Video…')).click({ count: 2 });
  await page.evaluate('choose()');
  // Once the button is enabled again, the chosen path has arrived. Saving earlier could still
  // store the old file.
  await page.waitForSelector('::-p-aria([name="Choose Backdrop Video…"]):not([aria-disabled])');
  await click('Save preferences');
  await closed();
  expect((await saved()).lyricBackdropFile).toBe('/chosen-1.mp4');
});

test.each([
  ['cache folder', 'Choose cache folder…', 'chooseVideoCacheDirectory'],
  ['shared catalog', 'Choose catalog configuration…', 'chooseSharedCatalogConfiguration'],
])('a double-click asks once: %s', async (words, button, member) => {
  const { page } = host;
  await open({});
  await page.keyboard.type(words);
  await page.evaluate((name) => {
    const asked: string[] = [];
    const ask = () => {
      asked.push(name);
      // Never settles, so the second click surely falls while the first question is open.
      return new Promise(() => {});
    };
    Object.assign(globalThis, { asked });
    Object.assign(qmr, { [name]: ask });
  }, member);
  await (await control(button)).click({ count: 2 });
  // One entry means that the second click asked nothing.
  expect(await page.evaluate('asked')).toEqual([member]);
});
