/*
 * Writes the configuration file in a thread of its own, from the settings it is handed and the
 * songs and media records it reads from the show database. The null message says that the file is
 * saved; a failure before that ends the thread with an error instead.
 */
import { parentPort, workerData } from 'node:worker_threads';
import type { Settings } from '../../domain/settings/settings.ts';
import type { ShortcutMap } from '../../domain/settings/shortcuts.ts';
import { readMediaRecords } from '../store/media-rows.ts';
import { openShowFile } from '../store/show-file.ts';
import { storedShow } from '../store/stored-show.ts';
import { configurationText, makeConfiguration, saveConfiguration } from './configuration-file.ts';

export interface ConfigurationExport {
  readonly file: string;
  readonly preferences: Settings;
  readonly shortcuts: ShortcutMap;
  /** The show database, which goes on changing. */
  readonly show: string;
}

const { file, preferences, shortcuts, show }: ConfigurationExport = workerData;
await saveConfiguration(file, configurationText(readLibrary()));
parentPort?.postMessage(null);

function readLibrary() {
  // `using` closes the database on return and also when reading fails, which ends the transaction
  // as well.
  using db = openShowFile(show, { readOnly: true });
  // Both as they were at the same moment.
  db.exec('BEGIN');
  return makeConfiguration(preferences, shortcuts, storedShow(db).read()?.versions ?? [], readMediaRecords(db));
}
