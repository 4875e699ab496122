/*
 * Keeps a local server in step with the preference for it and answers what its clients ask. Starts
 * and stops take turns in one queue, while the status is worked out at each read from the
 * settings, the server's port and a failure flag. A request passes from the server to the current
 * routes, and their result goes back as JSON. The routes stay empty until `open` fills them.
 */
import type { LocalControlStatusReport } from '../../bridges/local-control.ts';
import { controlHomeAssistantTokenJson } from '../../control/home-assistant.ts';
import { CONTROL_LIMITS, ControlError } from '../../control/protocol.ts';
import { inTurn } from '../../shared/in-turn.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { HostEntrance } from '../windows/host-entrance.ts';
import { controlJson } from './control-json.ts';
import { asksForToken, type ControlledServices, controlChanges, controlReads } from './control-resources.ts';
import { addressOf, type ControlRoutes, followRoute } from './control-routes.ts';
import { type AnswerControlRequest, ControlServer } from './control-server.ts';
import { LibraryForClients } from './library-for-clients.ts';

/** The interface for scripts and the command-line tool on this computer. */
export interface LocalControl {
  readonly status: LocalControlStatusReport;
  /** `dispatch`: what a client opens for the host. */
  open(dispatch: HostEntrance['dispatch']): void;
  /** Starts or stops it as the preferences say; fails with its sentence when it can't start. */
  reconcile(): Promise<void>;
  /** Resolves when the work of its clients has ended, too. */
  shutdown(): Promise<void>;
}

const NOT_STARTED =
  'The local API could not start. Check private app-data permissions or a stale connection file, then retry Save Preferences.';

export function createLocalControl(running: Running, services: ControlledServices): LocalControl {
  let routes: ControlRoutes = { reads: {}, changes: {} };
  // The server gets a function, not the routes themselves, because `open` replaces the whole
  // object later. Each request thus sees the newest routes.
  const server = new ControlServer(
    running.profileFolder,
    answerWith(running, () => routes),
    running.reportFault,
  );
  /** A start or a stop must not meet another one. */
  const alone = inTurn();
  let hasFailed = false;
  // Clears the failure flag as well, so turning the preference off after a failed start shows
  // "disabled" and no longer "failed".
  const stop = () =>
    alone(async () => {
      await server.stop();
      hasFailed = false;
    });

  return {
    get status(): LocalControlStatusReport {
      const enabled = running.settings.localControlEnabled;
      const { port } = server;
      // A failure comes before the port and the preference. Without one, an enabled server that
      // has no port yet counts as "stopped".
      if (hasFailed) return { enabled, status: 'failed', message: NOT_STARTED };
      if (port !== null) return { enabled, status: 'ready', port };
      return { enabled, status: enabled ? 'stopped' : 'disabled' };
    },
    open(dispatch) {
      const library = new LibraryForClients(running, services);
      routes = {
        reads: controlReads(running, services, library),
        changes: controlChanges(running, services, dispatch),
      };
    },
    async reconcile() {
      if (!running.settings.localControlEnabled || running.shuttingDown) return stop();
      await alone(async () => {
        // Asked again because the turn may have come late: an earlier one may have started the
        // server, or the application may be ending by now.
        if (server.port !== null || running.shuttingDown) return;
        try {
          await server.start();
          hasFailed = false;
        } catch (cause) {
          hasFailed = true;
          // A Refusal is an expected failure and isn't reported as a fault. The caller gets the
          // same sentence either way, with the cause attached.
          if (!(cause instanceof Refusal)) running.reportFault(cause);
          throw new Refusal(NOT_STARTED, { cause });
        }
      });
    },
    async shutdown() {
      // Stopping comes first, so that `idle` waits only for work that is already there.
      await stop();
      await server.idle();
    },
  };
}

function answerWith(running: Running, routes: () => ControlRoutes): AnswerControlRequest {
  return async (request, { pid, instanceId, profileId }, signal) => {
    // Asked for each request, since the preference can change while the server still runs.
    if (running.shuttingDown || !running.settings.localControlEnabled) {
      throw new ControlError('disabled', 'Local control is disabled.');
    }
    const address = addressOf(request);
    const result = await followRoute(request, address, routes(), signal);
    const { pathname, searchParams } = address;
    const instance = { pid, instanceId, profileId };
    if (pathname === '/v1/home-assistant' && asksForToken(searchParams)) {
      return controlHomeAssistantTokenJson(instance, result);
    }
    const { settingsResponseBytes, responseBytes } = CONTROL_LIMITS;
    return controlJson(
      { ok: true, instance, result },
      pathname === '/v1/settings' ? settingsResponseBytes : responseBytes,
    );
  };
}
