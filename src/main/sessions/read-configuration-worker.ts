/*
 * Reads and checks a configuration in a worker thread, then posts its text and its number of
 * recordings to the parent.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { configurationText, readConfiguration } from './configuration-file.ts';

export interface CheckedConfiguration {
  readonly recordings: number;
  /** What of the file holds. */
  readonly text: Uint8Array;
}

const configuration = await readConfiguration(workerData);
const text = configurationText(configuration);
const checked: CheckedConfiguration = { recordings: configuration.localRecordings.length, text };
// The buffer is transferred, not copied, so `text` can't be used here afterwards.
parentPort?.postMessage(checked, [text.buffer]);
