/*
 * To add something that scripts can read or do: most of it is an operation. Its name goes into one of the lists in
 * `src/control/operations.ts`, with what it is given, and `npm run check` names the places that do it. Only what is large,
 * or has words of its own, gets an address: in `controlReads` or `controlChanges`.
 *
 * The command-line tool offers it with a command in `src/control/cli/grammar.ts`: `playback seek` asks for `playback.seek`.
 * What people write after it becomes arguments in `src/control/cli/commands.ts`. Some groups, such as `library`, answer all
 * their commands there: a new one of theirs needs a case of its own.
 */

import { parseControlLibraryQuery } from '../../control/library.ts';
import {
  CONTROL_DESKTOP_OPERATIONS,
  CONTROL_PLAYBACK_OPERATIONS,
  CONTROL_READ_OPERATIONS,
  parseControlOperation,
} from '../../control/operations.ts';
import { CONTROL_API_VERSION, CONTROL_LIMITS, type ControlCapabilities, ControlError } from '../../control/protocol.ts';
import { CONTROL_QUEUE_COMMANDS, parseControlQueueEnvelope } from '../../control/queue.ts';
import { CONTROL_ROOM_ACTIONS, parseControlRoomAction } from '../../control/room.ts';
import {
  CONTROL_SETTINGS_ACTIONS,
  controlSettingsDefinitions,
  parseControlSettingsAction,
} from '../../control/settings.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { HostEntrance } from '../windows/host-entrance.ts';
import { type OperatedServices, operate } from './control-operations.ts';
import type { ChangeRoute, ReadRoute } from './control-routes.ts';
import { readHomeAssistant } from './home-assistant-registration.ts';
import type { LibraryForClients } from './library-for-clients.ts';
import { queueForClients } from './queue-for-clients.ts';
import { roomForClients, steerRoom } from './room-for-clients.ts';
import { changeSetting, settingsForClients } from './settings-for-clients.ts';

export type ControlledServices = OperatedServices & Uses<'internetRoom' | 'preparation'>;

/** Who gives the commands that clients send. */
const CLIENT = { role: 'host', id: 'local-cli' } as const;

const isPlaybackOperation = (name: string) => CONTROL_PLAYBACK_OPERATIONS.some((operation) => operation === name);

/** All that clients can read. */
export function controlReads(
  running: Running,
  services: ControlledServices,
  library: LibraryForClients,
): Readonly<Record<string, ReadRoute>> {
  const capabilities = (): ControlCapabilities => {
    const { localQueueControlEnabled, localPlaybackControlEnabled } = running.settings;
    return {
      apiVersion: CONTROL_API_VERSION,
      applicationVersion: running.application.facts.version,
      // As clients name them: "settings-definitions".
      reads: Object.keys(reads).map((path) => path.replace('/v1/', '').replace('/', '-')),
      actions: { settings: true, keybindings: true },
      settingsActions: CONTROL_SETTINGS_ACTIONS,
      roomActions: CONTROL_ROOM_ACTIONS,
      operations: [
        ...CONTROL_READ_OPERATIONS,
        ...CONTROL_DESKTOP_OPERATIONS,
        ...(localPlaybackControlEnabled ? CONTROL_PLAYBACK_OPERATIONS : []),
      ],
      queueCommands: localQueueControlEnabled ? CONTROL_QUEUE_COMMANDS : [],
      limits: CONTROL_LIMITS,
      completeApplicationControl: false,
    };
  };
  const reads: Readonly<Record<string, ReadRoute>> = {
    '/v1/capabilities': { read: capabilities },
    '/v1/state': { read: () => running.state },
    '/v1/settings': { takesQuery: true, read: (query) => settingsForClients(running.settings, query) },
    '/v1/settings/definitions': { takesQuery: true, read: controlSettingsDefinitions },
    '/v1/shortcuts': { read: () => running.shortcuts },
    '/v1/queue': {
      read: () => queueForClients(running.state, running.settings, Date.now(), services.preparation.missingSongs),
    },
    '/v1/library': { takesQuery: true, read: (query) => library.page(parseControlLibraryQuery(query)) },
    '/v1/room': { read: () => roomForClients(running, services) },
    '/v1/home-assistant': {
      takesQuery: true,
      read: (query) => readHomeAssistant(running.profileFolder, asksForToken(query)),
    },
  };
  return reads;
}

/** All that clients can change. */
export function controlChanges(
  running: Running,
  services: ControlledServices,
  dispatch: HostEntrance['dispatch'],
): Readonly<Record<string, ChangeRoute>> {
  const checkQueueControl = () => {
    if (running.settings.localQueueControlEnabled) return;
    throw new ControlError('unsupported', 'Queue changes are disabled on this host.');
  };
  return {
    '/v1/settings': {
      name: 'Settings changes',
      change: (body, signal) => changeSetting(running, services, parseControlSettingsAction(body), signal),
    },
    '/v1/room': {
      name: 'Room actions',
      change: (body) => steerRoom(running, services, parseControlRoomAction(body)),
    },
    '/v1/queue/commands': {
      name: 'Queue commands',
      check: checkQueueControl,
      change(body) {
        const envelope = parseControlQueueEnvelope(body);
        // The host may have taken the right back while the body came.
        checkQueueControl();
        return running.performAll([{ ...envelope, actor: CLIENT }], []);
      },
    },
    '/v1/operations': {
      name: 'Desktop operations',
      change(body) {
        const operation = parseControlOperation(body);
        if (isPlaybackOperation(operation.operation) && !running.settings.localPlaybackControlEnabled) {
          throw new ControlError('unsupported', 'Playback changes are disabled on this host.');
        }
        return operate(running, services, operation);
      },
    },
    '/v1/actions': {
      name: 'Navigation actions',
      change(body) {
        const action = isRecord(body) && hasExactKeys(body, ['action']) ? body.action : null;
        if (action !== 'settings' && action !== 'keybindings') {
          throw new ControlError('invalid-request', 'Choose the settings or keybindings navigation action.');
        }
        dispatch(action === 'settings' ? 'preferences' : action);
        return { action, opened: true };
      },
    },
  };
}

/** The reply then holds it in clear. */
export function asksForToken(query: URLSearchParams): boolean {
  const [asked] = query.getAll('includeToken');
  if (query.size === 0 || (query.size === 1 && (asked === 'true' || asked === 'false'))) return asked === 'true';
  throw new ControlError('invalid-request', 'Invalid Home Assistant bridge projection options.');
}
