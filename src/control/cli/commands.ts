import { DEFAULT_SHORTCUTS, SHORTCUT_ACTIONS } from '../../domain/settings/shortcuts.ts';
import { isRecord } from '../../shared/record.ts';
import { ControlError } from '../protocol.ts';
import { parseControlRoomAction } from '../room.ts';
import type { ControlClient } from './client.ts';
import { unexpectedData } from './failures.ts';
import type { CommandLine } from './parse-command-line.ts';
import { runQueueCommand } from './queue-commands.ts';

export interface Given extends CommandLine {
  readonly client: ControlClient;
  /** What is piped into the tool. */
  readonly input: AsyncIterable<Uint8Array>;
}

/** Cursors are longer. */
const LONGEST_WORD = 50;

/** What the host answers, or what the tool knows itself. */
export async function runCommand(given: Given): Promise<unknown> {
  const { client, path, values, operands } = given;
  const [group = '', action = ''] = path;
  const [first, second] = operands;
  switch (group) {
    case 'status':
      return { ...(await client.capabilities()), status: 'ready' };
    case 'capabilities':
      return client.capabilities();
    case 'state':
      return client.read('state');
    case 'library': {
      const cursor = values.get('--cursor');
      if (cursor !== undefined && second !== undefined) throw refusal('Choose only one cursor.');
      const found = client.library(first ?? '', cursor ?? second, values.get('--limit'));
      return second === undefined ? found : found.catch((error) => throwUnquoted(error, second));
    }
    case 'queue':
      return runQueueCommand(given, action);
    case 'room':
      if (action === 'status') return client.room();
      return client.changeRoom(parseControlRoomAction({ action, ...(first && { slug: first }) }));
    case 'home-assistant':
      return client.homeAssistant(values.has('--include-token'));
    case 'settings':
      return runSettingsCommand(given, action);
    case 'shortcuts':
      return runShortcutsCommand(client, action, operands);
    case 'open':
      return client.open(action === 'settings' ? 'settings' : 'keybindings');
    default:
      return client.operate({ operation: path.join('.'), ...argumentsOf(path.join(' '), given) });
  }
}

/** Scripts branch on the code, so it stays that of a bad cursor. */
function throwUnquoted(error: unknown, second: string): never {
  const isAboutCursor = error instanceof ControlError && ['stale-cursor', 'invalid-request'].includes(error.code);
  if (!isAboutCursor || second.length > LONGEST_WORD) throw error;
  const sentence = 'Put a search of several words in quotes. A second word counts as the cursor of an earlier search.';
  throw new ControlError(error.code, sentence);
}

/** For an operation of the host. A number that is none is refused with the other arguments. */
function argumentsOf(command: string, { values, operands: [first = ''] }: Given): object {
  const generation = values.get('--generation');
  const ofPerformance = generation === undefined ? {} : { generation };
  switch (command) {
    case 'playback play':
      return first ? { versionId: first } : {};
    case 'playback seek':
      return { position: /^\s*[\d.e+-]+\s*$/i.test(first) ? Number(first) : Number.NaN };
    case 'tempo set':
      return { ...ofPerformance, value: /^\d+$/.test(first) ? Number(first) : Number.NaN };
    case 'tempo save':
      return { ...ofPerformance, scope: values.get('--scope') ?? 'track' };
    case 'singers list':
      return { page: pageOf(values) };
    case 'reports list':
      return { page: pageOf(values), period: values.get('--period') ?? 'all' };
    case 'reports tracks':
      return { page: pageOf(values), reportId: first };
    default:
      return ofPerformance;
  }
}

function pageOf(values: ReadonlyMap<string, string>): number {
  const page = values.get('--page') ?? '0';
  if (/^\d+$/.test(page) && Number(page) <= 1_000_000) return Number(page);
  throw refusal('Use a whole page number from 0 to 1000000.');
}

async function runShortcutsCommand(
  client: ControlClient,
  command: string,
  [action, bindings = '']: readonly string[],
): Promise<unknown> {
  if (action !== undefined && !Object.hasOwn(DEFAULT_SHORTCUTS, action)) {
    throw refusal('Unknown shortcut action. Run melvane-cli shortcuts explain.');
  }
  switch (command) {
    case 'explain':
      return SHORTCUT_ACTIONS.filter(({ id }) => action === undefined || id === action).map((known) => ({
        ...known,
        defaults: DEFAULT_SHORTCUTS[known.id],
      }));
    case 'set':
      return client.operate({
        operation: 'shortcuts.set',
        action,
        bindings: bindings === 'none' ? [] : bindings.split(','),
      });
    case 'reset':
      return client.operate({ operation: 'shortcuts.reset', action });
    default: {
      const reply = await client.read('shortcuts');
      if (action === undefined) return reply;
      return { ...reply, result: { action, bindings: memberAt(reply.result, action) } };
    }
  }
}

async function runSettingsCommand({ client, values, operands }: Given, action: string): Promise<unknown> {
  const [key = '', text = ''] = operands;
  const withPrivatePaths = values.has('--include-private-paths');
  switch (action) {
    case 'explain':
      return client.settingsDefinitions(operands[0]);
    case 'toggle':
      return client.changeSettings({ action, key });
    case 'set':
      return client.changeSettings({ action, key, value: await settingFrom(client, key, text) });
    case 'get': {
      const reply = await client.settings(withPrivatePaths);
      if (!isRecord(reply.result)) throw unexpectedData();
      const { settings, redactedFields } = reply.result;
      const redacted =
        Array.isArray(redactedFields) &&
        redactedFields.some((field) => field === key || String(field).startsWith(`${key}.`));
      return { ...reply, result: { key, value: memberAt(settings, key), ...(redacted && { redacted }) } };
    }
    default:
      return client.settings(withPrivatePaths);
  }
}

/** The host says what the value is: text is written plainly, everything else as JSON. */
async function settingFrom(client: ControlClient, key: string, text: string): Promise<unknown> {
  const { result } = await client.settingsDefinitions(key);
  const definition: unknown = isRecord(result) && Array.isArray(result.definitions) ? result.definitions[0] : null;
  if (!isRecord(definition)) throw unexpectedData();
  const { type, writable, reason } = definition;
  if (writable === false) {
    throw refusal(typeof reason === 'string' ? reason : 'Change this setting in Melvane Preferences.');
  }
  if (type === 'string' || type === 'enum' || type === 'path') return text;
  try {
    return JSON.parse(text);
  } catch {
    throw refusal(`Enter a valid ${type} value. Run melvane-cli settings explain ${key}.`);
  }
}

/** "sourceVisibility.youtube" in the preferences. */
function memberAt(value: unknown, key: string): unknown {
  return key.split('.').reduce((found, name) => {
    if (isRecord(found) && Object.hasOwn(found, name)) return found[name];
    throw refusal(`Unknown key ${key}. Use the list or explain command to find available keys.`);
  }, value);
}

function refusal(sentence: string): ControlError {
  return new ControlError('invalid-request', sentence);
}
