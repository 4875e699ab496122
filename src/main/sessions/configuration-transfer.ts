/*
 * Exports the set-up of a host to a file and imports one in two halves. The import checks the
 * chosen file in a thread, saves its text as a pending file in the profile folder and restarts;
 * mergePending applies it at the next start, before menu and windows exist. A single promise keeps
 * transfers from overlapping and is what shutdown waits for. Failures on the way end as a sentence
 * in a message box, except when the app is shutting down.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { layAside } from '../../machine/lay-aside.ts';
import { runInThread } from '../../machine/run-in-thread.ts';
import type { FileFilter, MessageBox } from '../../platform/dialogs.ts';
import { errorCode, isSystemTrouble } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import { hasBumper } from '../bumpers/bumper-list.ts';
import { restartArguments } from '../launch-arguments.ts';
import type { KeyboardShortcuts } from '../preferences/keyboard-shortcuts.ts';
import { isRestartBlocked } from '../restart.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { type ConfigurationFile, readConfiguration, saveConfiguration } from './configuration-file.ts';
import { mergeConfiguration } from './merge-configuration.ts';
import { ownPaths } from './own-paths.ts';
import type { CheckedConfiguration } from './read-configuration-worker.ts';
import type { ConfigurationExport } from './write-configuration-worker.ts';

/** Preferences, keyboard shortcuts and library carried to another computer. */
export interface ConfigurationTransfer {
  /** Nothing happens while another transfer runs. */
  start(direction: 'import' | 'export'): void;
  /** Merges an import that waited for this start. Neither menu nor windows are there yet. */
  mergePending(shortcuts: KeyboardShortcuts): Promise<void>;
  /** Resolves when no file is written any more. */
  shutdown(): Promise<void>;
}

const STOPPED = 'Configuration transfer stopped';
const FILES: readonly FileFilter[] = [{ name: 'Melvane configuration', extensions: ['json'] }];

type Needed = Uses<'internetRoom' | 'sessionFiles' | 'underWay'>;

export function createConfigurationTransfer(running: Running, services: Needed): ConfigurationTransfer {
  const pending = join(running.profileFolder, 'configuration-import.pending.json');
  // Null while idle. start sets it, and the end of the work clears it whether it went well or not.
  let transfer: Promise<void> | null = null;

  const tellFailure = async (error: unknown) => {
    // A Refusal is an expected answer to the host and no fault; the diagnostics still count both
    // kinds.
    if (!(error instanceof Refusal)) running.reportFault(error);
    running.diagnostics.record('configuration-failed');
    if (!running.shuttingDown) await running.askHost({ ...note(STOPPED, sentenceFor(error)), kind: 'error' });
  };

  return {
    start(direction) {
      if (transfer !== null || running.shuttingDown || running.hostWindow === null) return;
      const work =
        direction === 'export' ? exportConfiguration(running) : importConfiguration(running, services, pending);
      // The second catch takes failures of tellFailure itself, such as a box that could not be
      // shown. Without it they would come out of shutdown.
      transfer = work
        .catch(tellFailure)
        .catch(running.reportFault)
        .finally(() => {
          transfer = null;
        });
    },
    async mergePending(shortcuts) {
      if (!existsSync(pending)) return;
      // Read and checked in full before anything is written, so an unreadable file changes neither
      // settings nor library.
      const { preferences, shortcuts: keys, localRecordings } = await readPending(pending);
      const { settings, store, profileFolder } = running;
      // Decides for both music settings together. The wish for no built-in music fits only if the
      // chosen track exists here.
      const music = hasBumper(profileFolder, preferences.autoBumperTrackId) ? preferences : settings;
      // The order matters: later entries win over the imported preferences. The banner needs both
      // wishes, so bannerEnabled true with bannerOnLaunch false starts without it.
      running.writeSettings({
        ...preferences,
        ...ownPaths(preferences, settings),
        bannerEnabled: preferences.bannerOnLaunch && preferences.bannerEnabled,
        // What only this computer has: another one's program must not run here, nor its sound output be waited for.
        ytDlpExecutable: settings.ytDlpExecutable,
        audioOutputId: settings.audioOutputId,
        // The other computer's own music stayed there: the room would be silent between songs.
        autoBumperTrackId: music.autoBumperTrackId,
        includeBuiltInBumpers: music.includeBuiltInBumpers,
      });
      shortcuts.write(keys);
      // Songs are compared with the fingerprints of the media stored here; randomUUID is handed in
      // as the source of new ids.
      const merged = mergeConfiguration(running.state, localRecordings, store.mediaFingerprints(), randomUUID);
      // Saved first and shown second, so that the running show is not ahead of the disk if saving
      // fails.
      store.saveImportedMedia(merged.state, merged.media, null);
      running.installShowState(merged.state);
      // Removed last: if a step before fails, the file is still there at the next start.
      await rm(pending);
    },
    async shutdown() {
      await transfer;
    },
  };
}

async function exportConfiguration(running: Running): Promise<void> {
  const { hostWindow, desktop } = running;
  if (hostWindow === null) return;
  // No question about overwriting, because the writer replaces nothing: a yes could not be
  // honoured, and an existing file ends in a sentence instead.
  const file = await desktop.files.saveAs(hostWindow, {
    title: 'Export Current Configuration',
    button: 'Export',
    startAt: 'Melvane Configuration.json',
    filters: FILES,
    askBeforeOverwrite: false,
  });
  if (file === null || running.shuttingDown) return;
  // Read after the dialog has closed, so the export has the settings as they are then. The library
  // is not copied; the thread gets the path of the show file.
  const { settings: preferences, shortcuts, profileFolder } = running;
  const work: ConfigurationExport = { file, preferences, shortcuts, show: join(profileFolder, 'show.sqlite') };
  await runInThread(new URL('./write-configuration-worker.ts', import.meta.url), work);
  if (!running.shuttingDown) await running.askHost(note('', 'Configuration exported'));
}

async function importConfiguration(running: Running, services: Needed, pending: string): Promise<void> {
  const { hostWindow, desktop } = running;
  if (hostWindow === null) return;
  const file = await desktop.files.openFile(hostWindow, {
    title: 'Import Configuration',
    button: 'Import',
    startAt: null,
    filters: FILES,
  });
  if (file === null || running.shuttingDown) return;
  const reader = new URL('./read-configuration-worker.ts', import.meta.url);
  // The thread hands back the number of recordings for the question and the text that will be
  // saved.
  const { recordings, text } = await runInThread<CheckedConfiguration>(reader, file);
  if (running.shuttingDown) return;
  // Asked before the question, so that the host does not agree to something that cannot happen
  // now.
  if (isRestartBlocked(services)) {
    throw new Refusal('Finish playback, internet rooms and imports before importing a configuration.');
  }
  if ((await running.askHost(question(recordings))) !== IMPORT || running.shuttingDown) return;
  // Asked again, because he may have started a song while the box was open.
  if (isRestartBlocked(services)) throw new Refusal('Finish the current activity before importing.');
  // While restart is under way other work holds back; applying a playlist, for one, answers busy.
  await services.underWay.during('restart', () => saveConfiguration(pending, text));
  // Who quits now has the import at the next start, too.
  if (running.shuttingDown) return;
  running.restart({
    arguments: restartArguments(running.application.facts, true),
    installsUpdate: false,
    restoredShow: null,
    failure: {
      title: STOPPED,
      text: 'Melvane could not finish shutting down. Reopen Melvane: your configuration is imported when it starts.',
    },
  });
}

/** The index of its button. */
const IMPORT = 1;

/**
 * Default and cancel are both 0, the Cancel button, so only a deliberate choice of the button at
 * IMPORT goes on.
 */
function question(recordings: number): MessageBox {
  return {
    kind: 'warning',
    picture: null,
    title: 'Import Configuration',
    message: 'Apply this configuration and restart Melvane?',
    detail: `This replaces preferences and keyboard shortcuts and merges ${recordings} local library entries. It includes file locations and edits to song details. Allow up to a moment for Melvane to restart.`,
    buttons: ['Cancel', 'Import and Restart'],
    default: 0,
    cancel: 0,
  };
}

function note(title: string, message: string): MessageBox {
  return { kind: 'information', picture: null, title, message, detail: '', buttons: ['OK'], default: 0, cancel: 0 };
}

/**
 * The code for an existing file is looked at first. What is neither that nor a Refusal, such as
 * broken JSON, gets the general sentence, without technical details.
 */
function sentenceFor(error: unknown): string {
  if (errorCode(error) === 'EEXIST') return 'That destination already exists. Choose a new filename.';
  if (error instanceof Refusal) return error.message;
  return 'Choose a readable configuration file or a writable destination.';
}

/** What will never be readable must not keep the host from his show at every start. */
async function readPending(pending: string): Promise<ConfigurationFile> {
  try {
    return await readConfiguration(pending);
  } catch (error) {
    // Trouble of the system may pass, so the file stays in place for another try. Only a file
    // whose content is at fault is laid aside.
    if (isSystemTrouble(error)) throw error;
    const aside = basename(layAside(pending));
    throw new Refusal(
      `The configuration that was to be imported can’t be read. It now lies in the app data folder as ${aside}. Reopen Melvane to go on without it.`,
      { cause: error },
    );
  }
}
