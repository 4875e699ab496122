/*
 * Gives the tests of the listener what they start it with, and a way to ask it. The preparation
 * writes a certificate and a small build into temporary folders and returns options without
 * limits, which each starter adds itself. Whoever prepares must call its remove at the end, after
 * the listener is closed.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import { type Agent, request } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { makeOwnCertificate } from '../../../../test/fixtures/own-certificate.ts';
import type { PrivateHttpsOptions } from './private-https.ts';

export const ENTRY = 'remote/singer/index.html';
export const SESSION = 's'.repeat(43);

/** What a listener of this computer needs, and a build with a page of three files. */
export function prepareListener() {
  const certificate = makeOwnCertificate();
  const folder = mkdtempSync(join(tmpdir(), 'remote-pages-'));
  writeBuild(folder, {
    [ENTRY]: { file: 'assets/page.js', css: ['assets/page.css'], isEntry: true },
  });
  const options: Omit<PrivateHttpsOptions, 'limits'> = {
    address: '127.0.0.1',
    hostname: '127.0.0.1',
    port: 0,
    cert: certificate.cert,
    key: certificate.key,
    page: { folder, entry: ENTRY, path: '/singer' },
    // Thrown on, so that a failure of the listener isn't passed over in silence.
    onError(cause) {
      throw cause;
    },
  };
  return {
    certificate,
    folder,
    options,
    remove() {
      certificate.remove();
      rmSync(folder, { recursive: true });
    },
  };
}

/**
 * The file other.js is written too, though the manifest above doesn't name it: a test asks for it
 * and expects 404.
 */
export function writeBuild(folder: string, manifest: unknown): void {
  for (const part of ['assets', 'remote/singer']) mkdirSync(join(folder, part), { recursive: true });
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifest));
  writeFileSync(join(folder, ENTRY), '<!doctype html>');
  for (const name of ['page.js', 'page.css', 'other.js']) writeFileSync(join(folder, 'assets', name), `/* ${name} */`);
}

export interface Asked {
  readonly method?: string;
  readonly path: string;
  readonly headers?: OutgoingHttpHeaders;
  readonly body?: string | Uint8Array;
  /** Of the phone: this computer has more than one. */
  readonly from?: string;
  readonly agent?: Agent;
}

export interface Received {
  readonly status: number | undefined;
  readonly headers: IncomingMessage['headers'];
  readonly text: string;
}

/** Asks as a browser would, on a connection of its own. */
export async function ask(origin: string, cert: Buffer, asked: Asked): Promise<Received> {
  // A body decides the method unless one is given. An empty string is a body too, and makes a
  // POST.
  const { path, body, method = body === undefined ? 'GET' : 'POST', headers = {}, from, agent } = asked;
  const own = body === undefined ? {} : { origin, 'content-type': 'application/json' };
  const sent = request(origin + path, {
    method,
    headers: { ...own, ...headers },
    ca: cert,
    // Whatever name it asks for.
    servername: '',
    agent: agent ?? false,
    ...(from !== undefined && { localAddress: from }),
  });
  // A refusal may come before all is sent.
  sent.on('error', () => {});
  sent.end(body);
  // An error before any response still rejects here; the empty handler above only keeps later ones
  // from being thrown.
  const [response]: IncomingMessage[] = await once(sent, 'response');
  if (!response) throw new Error('No response.');
  return { status: response.statusCode, headers: response.headers, text: await text(response) };
}
