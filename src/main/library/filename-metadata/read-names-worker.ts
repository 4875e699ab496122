import { parentPort } from 'node:worker_threads';
import { type NamesToRead, readNames } from './read-names.ts';

parentPort?.on('message', (names: NamesToRead) => parentPort?.postMessage(readNames(names)));
