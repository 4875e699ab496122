/*
 * Starts a small HTTP server that plays the host for tests, and publishes it in a temporary
 * profile folder through a discovery file. The identity made at the start goes into both that file
 * and the replies, so that a client can match them. Requests are recorded in `asked`, and answers
 * are looked up by method and URL. Disposing of the returned object stops the server and removes
 * the folder.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempDisposableSync, realpathSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { CONTROL_DISCOVERY_NAME, profileIdentity } from '../discovery.ts';
import { CONTROL_OPERATIONS } from '../operations.ts';
import { CONTROL_API_VERSION, INSTANCE_HEADERS } from '../protocol.ts';
import { CONTROL_QUEUE_COMMANDS } from '../queue.ts';

/**
 * A host that allows everything the tests use. A test that gives its own capabilities replaces
 * this object as a whole; the two aren't merged.
 */
const CAPABILITIES = {
  apiVersion: CONTROL_API_VERSION,
  actions: { settings: true, keybindings: true },
  reads: ['capabilities', 'state', 'settings', 'shortcuts', 'queue', 'library', 'settings-definitions', 'room'],
  settingsActions: ['set', 'toggle'],
  roomActions: ['start', 'stop', 'toggle'],
  operations: CONTROL_OPERATIONS,
  queueCommands: CONTROL_QUEUE_COMMANDS,
};

interface Asked {
  /** Such as "POST /v1/queue/commands". */
  readonly what: string;
  /**
   * Null for anything but a POST.
   */
  readonly body: unknown;
}

/** A host that answers as a test says: with a result, or by a function that replies itself. Its profile folder is where clients find it. */
export async function startStandInHost(results: Readonly<Record<string, unknown>>) {
  const folder = mkdtempDisposableSync(join(tmpdir(), 'host-'));
  // A temporary folder may be reached through a link, as on macOS. The identity and the record
  // both use the resolved path, so they agree.
  const profileDirectory = realpathSync(folder.path);
  const instance = {
    pid: process.pid,
    instanceId: randomBytes(16).toString('hex'),
    profileId: profileIdentity(profileDirectory),
  };
  const token = randomBytes(32).toString('base64url');
  const asked: Asked[] = [];
  const all: Readonly<Record<string, unknown>> = { 'GET /v1/capabilities': CAPABILITIES, ...results };

  const server = createServer(async (request, response) => {
    // The URL includes its query, so a result for a search must be listed with the same q and
    // cursor.
    const what = `${request.method} ${request.url}`;
    asked.push({ what, body: request.method === 'POST' ? await json(request) : null });
    const result = all[what];
    // The function has the response to itself: no envelope, no headers and no check of the token.
    if (typeof result === 'function') return result(response);
    const headers = {
      'content-type': 'application/json',
      [INSTANCE_HEADERS.instance]: instance.instanceId,
      [INSTANCE_HEADERS.profile]: instance.profileId,
      [INSTANCE_HEADERS.pid]: instance.pid,
    };
    const isKnown = request.headers.authorization === `Bearer ${token}`;
    // A path without a result still gets `ok: true`, as JSON drops the undefined member. A wrong
    // token changes the status to 401.
    response.writeHead(isKnown ? 200 : 401, headers).end(JSON.stringify({ ok: true, instance, result }));
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  const publish = (changes: object) => {
    // The changes come last, so { pid: … } replaces the real one in the file, while replies keep
    // the true instance.
    const record = { format: 1, host: '127.0.0.1', port, ...instance, token, profileDirectory, ...changes };
    writeFileSync(join(profileDirectory, CONTROL_DISCOVERY_NAME), JSON.stringify(record), { mode: 0o600 });
  };
  publish({});
  return {
    profileDirectory,
    port,
    asked,
    /** Says something else in the file by which clients find it. */
    publish,
    async [Symbol.asyncDispose]() {
      // Connections that clients keep open would otherwise hold the server up after close().
      server.closeAllConnections();
      server.close();
      folder.remove();
    },
  };
}
