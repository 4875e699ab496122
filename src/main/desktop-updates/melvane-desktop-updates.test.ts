/*
 * Runs MelvaneDesktopUpdates against a mocked updater, without network, files or threads. The
 * tests cover a change of mode during a download, the recovery after a failed check, and what
 * happens on quit for different kinds of artifacts. Each case builds its own instance, so no state
 * passes from one to the next.
 */
import { expect, test, vi } from 'vitest';
import type { DesktopUpdateMode } from '../../domain/settings/vocabularies.ts';
import { MelvaneDesktopUpdates } from './melvane-desktop-updates.ts';
import type { ArtifactKind } from './release.ts';
import type { DesktopUpdate, Updater } from './updater.ts';

const PATH = '/cache/update';

/**
 * In mode 'install' the mocked check says that the file is already downloaded, otherwise that it
 * is available. So `download()` does nothing in the 'install' rows of the table below, and the
 * 'notify' rows need it.
 */
function build(kind: ArtifactKind, mode: DesktopUpdateMode, appImage: string | null) {
  const artifact = { platform: 'linux', arch: 'x64', kind, file: 'update', bytes: 1, sha256: '' } as const;
  const update: DesktopUpdate = { product: 'melvane', version: '2.0.0', artifact };
  const updater = {
    setMode: vi.fn(),
    check: vi.fn<Updater['check']>(async () => ({ status: mode === 'install' ? 'downloaded' : 'available', update })),
    download: vi.fn<Updater['download']>(async () => PATH),
    prepareInstall: vi.fn<Updater['prepareInstall']>(async () => PATH),
    applyAppImageUpdate: vi.fn<Updater['applyAppImageUpdate']>(async () => {}),
  };
  const reportFault = vi.fn();
  const updates = new MelvaneDesktopUpdates({ updater, mode, appImage, publish() {}, reportFault });
  return { updater, updates, reportFault };
}

test('another mode forgets what was found, and the late end of a download does not count', async () => {
  const { updater, updates, reportFault } = build('appimage', 'notify', '/a.appimage');
  // Settled by hand further down, so the mode can change while the download still runs.
  const arrived = Promise.withResolvers<string>();
  updater.download.mockReturnValue(arrived.promise);
  await updates.check(false);
  // This runs up to its first await at once, so the download is already the current job when
  // `check(true)` asks.
  const upgrade = updates.requestUpgrade();
  // Whoever asks meanwhile waits for the same.
  const check = updates.check(true);
  expect(updates.status).toEqual({ phase: 'checking', version: '2.0.0' });
  updates.setMode('download');
  expect(updates.status).toEqual({ phase: 'idle' });
  arrived.resolve(PATH);
  expect([await upgrade, await check]).toEqual([false, { phase: 'idle' }]);
  // One call of the mocked check shows that the second request only joined the download. The empty
  // list shows that an aborted job isn't reported as a fault.
  expect([updates.canApplyOnQuit, updater.check.mock.calls.length, reportFault.mock.calls]).toEqual([false, 1, []]);
});

test('a failure is said once, and the next check starts over', async () => {
  const { updater, updates } = build('deb', 'off', null);
  // Mode 'off' stops the automatic check before it reaches the updater; the manual ones below
  // still go through.
  expect(await updates.check(false)).toEqual({ phase: 'idle' });
  updater.check.mockRejectedValueOnce(new Error('broken'));
  expect(await updates.check(true)).toMatchObject({ phase: 'error' });
  expect(await updates.check(true)).toEqual({ phase: 'available', version: '2.0.0', installable: true });
});

// An AppImage in mode 'notify' stays as it is unless the upgrade was requested. A ZIP isn't
// installable, so nothing happens on quit even in mode 'install' with a request.
test.each<[ArtifactKind, DesktopUpdateMode, boolean, readonly string[]]>([
  ['appimage', 'notify', false, []],
  ['appimage', 'install', false, ['replaced']],
  ['appimage', 'notify', true, ['replaced', 'starts again']],
  ['deb', 'install', true, ['opened']],
  ['nsis', 'install', false, ['opened']],
  ['nsis', 'install', true, ['opened silently']],
  ['zip', 'install', true, []],
])('%s in mode "%s", upgrade now: %s', async (kind, mode, upgradeNow, expected) => {
  const { updater, updates } = build(kind, mode, kind === 'appimage' ? '/a.appimage' : null);
  await updates.check(false);
  await updates.download();
  if (upgradeNow) await updates.requestUpgrade();
  const done: string[] = [];
  updater.applyAppImageUpdate.mockImplementation(async () => void done.push('replaced'));
  await updates.applyOnQuit({
    openInstaller: async (_, silently) => void done.push(silently ? 'opened silently' : 'opened'),
    relaunchAppImage: () => void done.push('starts again'),
  });
  expect(done).toEqual(expected);
});
