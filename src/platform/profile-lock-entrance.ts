import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { readSmallFileNow } from '../machine/read-file.ts';
import { isRecord } from '../shared/record.ts';
import type { Launch } from './application.ts';

const FOLDER_PREFIX = 'profile-entrance-';
const LONGEST_ADDRESS = 64 * 1024;
const LONGEST_MESSAGE = 8 * 1024 * 1024;
const LONGEST_ENDING_MS = 60_000;

interface Address {
  readonly path: string;
  readonly secret: string;
}

/**
 * The way in for later launches, open to the owner of the profile alone: a socket in a folder that nobody else can
 * enter, or a pipe, and for both a secret from a file that nobody else can read. It lies in the system's folder for
 * temporary files because a profile's path may be too long for a socket, or on a disk that has none.
 */
export async function openEntrance(
  addressFile: string,
  onLaunch: (launch: Launch) => boolean,
): Promise<{ close(): void }> {
  const leftByKilled = readAddress(addressFile);
  if (leftByKilled) removeSocket(leftByKilled.path);
  rmSync(addressFile, { force: true });
  const address = { path: chooseSocketPath(), secret: randomBytes(32).toString('base64url') };
  const callers = new Set<Socket>();
  const server = createServer((caller) => {
    callers.add(caller);
    caller.on('close', () => callers.delete(caller)).on('error', () => {});
    whenLineArrives(caller, (line) => {
      const launch = parseMessage(line, address.secret);
      if (!launch) caller.destroy();
      else if (onLaunch(launch)) caller.end('taken\n');
      // The caller waits on this connection, which closes when this process ends.
      else caller.write('ending\n');
    });
  });
  server.listen(address.path);
  await once(server, 'listening');
  writeFileSync(addressFile, JSON.stringify(address), { flag: 'wx', mode: 0o600 });
  return {
    close() {
      server.close();
      for (const caller of callers) caller.destroy();
      removeSocket(address.path);
      rmSync(addressFile, { force: true });
    },
  };
}

/**
 * "taken": the holder has this launch. "ended": it was ending, and now it has. "absent": no process listens there. "silent": the
 * holder is there, but doesn't answer in time.
 */
export function handOver(
  addressFile: string,
  launch: Launch,
  patience: number,
): Promise<'taken' | 'ended' | 'absent' | 'silent'> {
  const address = readAddress(addressFile);
  if (!address) return Promise.resolve('absent');
  return new Promise((resolve) => {
    let outcome: 'taken' | 'ended' | 'absent' | 'silent' = 'absent';
    const holder = connect(address.path, () => {
      holder.write(`${JSON.stringify({ secret: address.secret, ...launch })}\n`);
    });
    const giveUp = () => {
      outcome = 'silent';
      holder.destroy();
    };
    let timer = setTimeout(giveUp, patience);
    whenLineArrives(holder, (answer) => {
      if (answer === 'taken') {
        outcome = 'taken';
        holder.destroy();
      } else if (answer === 'ending') {
        outcome = 'ended';
        clearTimeout(timer);
        timer = setTimeout(giveUp, LONGEST_ENDING_MS);
      }
    });
    holder.on('error', () => {});
    holder.on('close', () => {
      clearTimeout(timer);
      resolve(outcome);
    });
  });
}

function chooseSocketPath(): string {
  if (process.platform === 'win32') return `\\\\.\\pipe\\${FOLDER_PREFIX}${randomBytes(16).toString('hex')}`;
  return join(mkdtempSync(join(tmpdir(), FOLDER_PREFIX)), 'launches');
}

function removeSocket(path: string): void {
  if (process.platform === 'win32' || !basename(dirname(path)).startsWith(FOLDER_PREFIX)) return;
  try {
    rmSync(path, { force: true });
    rmdirSync(dirname(path));
  } catch {
    // The system may have cleaned its temporary files before.
  }
}

/** Null also while it is being written. */
function readAddress(addressFile: string): Address | null {
  try {
    const address: unknown = JSON.parse(readSmallFileNow(addressFile, LONGEST_ADDRESS).toString());
    if (!isRecord(address) || typeof address.path !== 'string' || typeof address.secret !== 'string') return null;
    return { path: address.path, secret: address.secret };
  } catch {
    return null;
  }
}

function parseMessage(line: string, secret: string): Launch | null {
  let message: unknown;
  try {
    message = JSON.parse(line);
  } catch {
    return null;
  }
  if (!isRecord(message) || typeof message.secret !== 'string' || !sameSecret(message.secret, secret)) return null;
  const { arguments: words, workingFolder } = message;
  if (typeof workingFolder !== 'string' || !Array.isArray(words)) return null;
  if (!words.every((word) => typeof word === 'string')) return null;
  return { arguments: words, workingFolder };
}

function sameSecret(given: string, secret: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(secret)];
  return one.length === other.length && timingSafeEqual(one, other);
}

function whenLineArrives(socket: Socket, onLine: (line: string) => void): void {
  let text = '';
  socket.setEncoding('utf8');
  socket.on('data', (part: string) => {
    text += part;
    const end = text.indexOf('\n');
    if (end >= 0) {
      onLine(text.slice(0, end));
      text = text.slice(end + 1);
    } else if (text.length > LONGEST_MESSAGE) {
      socket.destroy();
    }
  });
}
