/*
 * Assembles a `Running` for tests in a temporary folder: store, preferences, shortcuts and
 * services are built by the same functions as in the application, while the window, menu and
 * display are stubs. The parts are filled in after `createRunning` and `createServices`, which
 * works because both look them up late. The show is installed last, since that already calls a
 * service. Whoever opens a trial has to call `close()`, or the database stays open and the folder
 * remains.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInitialState } from '../domain/show/initial-state.ts';
import type { Application } from '../platform/application.ts';
import type { AppWindow } from '../platform/platform.ts';
import { readDeployment } from './deployment.ts';
import { createDiagnosticLog } from './diagnostic-log.ts';
import { fingerprintMedia } from './media/fingerprint-media.ts';
import { openKeyboardShortcuts } from './preferences/keyboard-shortcuts.ts';
import { openPreferences } from './preferences/preferences.ts';
import type { Running } from './running.ts';
import { createRunning, noParts, type RunningParts } from './running-parts.ts';
import { createServices, type Services } from './services.ts';
import { createAvailabilityDeadline } from './show/availability-deadline.ts';
import { createHostView } from './show/host-view-of-show.ts';
import { createShowChanges } from './show/show-changes.ts';
import { Store } from './store/store.ts';

/** The main process around a real show and real preferences, without a desktop: the host window only listens. */
export interface RunningTrial {
  readonly running: Running;
  /**
   * The record behind `running`: a part that a test replaces here holds from the next access.
   */
  readonly parts: RunningParts;
  /** Put in what the test needs in the place of the real ones. */
  readonly services: Services;
  /** What the host window was told, by channel. */
  readonly told: { readonly channel: string; readonly values: readonly unknown[] }[];
  close(): void;
}

export function runningTrial(): RunningTrial {
  const folder = mkdtempSync(join(tmpdir(), 'melvane-running-'));
  const parts = noParts();
  const told: { channel: string; values: readonly unknown[] }[] = [];
  // Serves both ways of sending, so `told` keeps one common order for plain messages and records.
  const listen = (channel: string, ...values: readonly unknown[]) => void told.push({ channel, values });

  const facts = { videosFolder: join(folder, 'videos'), cacheFolder: join(folder, 'cache') };
  // Has `facts` and nothing else; the cast hides that any other member is undefined.
  const application = { facts } as Partial<Application> as Application;
  const running = createRunning(application, folder, parts);
  const services = createServices(running, { check: fingerprintMedia, prepare() {} });
  parts.services = services;
  // There is none.
  parts.deployment = readDeployment(folder);
  // A test stages what it needs.
  services.showAutomation.suspendStaging();
  parts.diagnostics = createDiagnosticLog(folder);
  parts.shortcuts = openKeyboardShortcuts(join(folder, 'keybindings.json'));
  parts.preferences = openPreferences(join(folder, 'settings.json'), false, false);
  parts.store = new Store(join(folder, 'show.sqlite'));
  parts.changes = createShowChanges(running, services, createAvailabilityDeadline(running), createHostView());
  parts.publishDisplay = () => {};
  parts.menu = { refresh() {}, rebuild() {}, setContext() {} };
  const window = {
    send: listen,
    sendRecord: listen,
    // Answers yes for every record, as if the page already held it.
    holdsRecord: () => true,
    show: async () => {},
    bounds: () => ({ x: 0, y: 0, width: 1440, height: 900 }),
  } as Partial<AppWindow> as AppWindow;
  // A test that touches `fullscreen` fails on the null; it has to put in its own.
  parts.host = { window, fullscreen: null as never, zoom() {}, loadPage: async () => {} };
  // Needs `parts.services`, as installing lets the show automation observe. It also moves
  // `showResetKey` from 0 to 1, so a test starts at 1.
  running.installShowState(createInitialState('show', 'epoch'));
  return {
    running,
    parts,
    services,
    told,
    close() {
      // Set first, so that a change of settings still waiting in the queue does nothing. The store
      // is closed before its folder is removed.
      parts.shuttingDown = true;
      services.showAutomation.shutdown();
      parts.store?.close();
      rmSync(folder, { recursive: true });
    },
  };
}
