/*
 * Settles which profile folder, endpoint and output format a CLI run uses. Flags, environment,
 * project file and user file each become a checked layer of the same shape, in which null means
 * that the place is silent. Each field then comes from the first layer that has it, so one run can
 * mix fields from several places. All layers are checked before any is chosen: a broken user file
 * stops the run even when flags would override it.
 */
import { basename, dirname, join, resolve } from 'node:path';
import { readSmallFile, UnfitFile } from '../../machine/read-file.ts';
import { type Environment, findApplicationDataFolder } from '../../machine/system-folders.ts';
import { errorCode } from '../../shared/failure.ts';
import { hasOnlyKeys, isRecord } from '../../shared/record.ts';
import { CONTROL_DISCOVERY_NAME } from '../discovery.ts';
import { ControlError } from '../protocol.ts';
import { CLI_FORMATS, type CliFormat } from './grammar.ts';

const KEYS = ['profileDir', 'discovery', 'endpoint', 'format'] as const;
const MOST_BYTES = 64 * 1024;

/** What one of four places says: the command line, the environment, a file of the project, a file of the user. */
type Layer = { readonly [Key in (typeof KEYS)[number]]?: string };

export interface CliConfiguration {
  readonly profileFolder: string;
  /** Null: whatever address the host has. */
  readonly endpoint: string | null;
  readonly format: CliFormat;
}

export interface CliSurroundings {
  readonly environment: Environment;
  readonly home: string;
  readonly workingFolder: string;
}

/** The first place that says something decides. A mistake in any of them counts, so that it doesn't wait to surprise. */
export async function readConfiguration(
  values: ReadonlyMap<string, string>,
  { environment, home, workingFolder }: CliSurroundings,
): Promise<CliConfiguration> {
  const dataFolder = findApplicationDataFolder(process.platform, environment, home);
  const user = await readLayer(join(dataFolder, 'melvane', 'config.json'), 'the user CLI config');
  const project = await readLayer(join(workingFolder, '.melvanerc'), '.melvanerc');
  // An empty variable counts as unset through ||, whereas a config file with an empty value is
  // refused.
  const surroundings = checkLayer(
    {
      profileDir: environment.MELVANE_PROFILE_DIR || undefined,
      discovery: environment.MELVANE_DISCOVERY || undefined,
      endpoint: environment.MELVANE_ENDPOINT || undefined,
      format: environment.MELVANE_FORMAT || undefined,
    },
    'the environment',
    workingFolder,
  );
  // The format is looked up under -F, the first of its names, however the user wrote the option.
  const flags = checkLayer(
    {
      profileDir: values.get('--profile-dir'),
      discovery: values.get('--discovery'),
      endpoint: values.get('--endpoint'),
      format: values.get('-F'),
    },
    'CLI flags',
    workingFolder,
  );
  const layers = [flags, surroundings, project, user];
  // By now profileDir and discovery are merged into profileFolder, so a --discovery flag outranks
  // a profileDir from the environment.
  const first = (key: 'profileFolder' | 'endpoint') => layers.find((layer) => layer[key] !== null)?.[key] ?? null;
  return {
    profileFolder: first('profileFolder') ?? join(dataFolder, 'tarnwick-melvane'),
    endpoint: first('endpoint'),
    format: layers.find(({ format }) => format !== null)?.format ?? 'table',
  };
}

type CheckedLayer = { readonly [Key in keyof CliConfiguration]: CliConfiguration[Key] | null };

async function readLayer(file: string, name: string): Promise<CheckedLayer> {
  const bytes = await readSmallFile(file, MOST_BYTES).catch((error: unknown) => {
    if (errorCode(error) === 'ENOENT') return null;
    throw error instanceof UnfitFile
      ? refusal(`Use a regular JSON file of at most 64 KiB for ${name}.`)
      : refusal(`Could not read ${name}. Check its permissions and try again.`);
  });
  // A missing file gives an empty layer, but an empty byte array is truthy, so an empty file is
  // parsed and refused. Relative paths in a file start from its own folder.
  return checkLayer(bytes ? parseLayer(bytes, name) : {}, name, dirname(file));
}

/**
 * With fatal set, broken UTF-8 throws just as broken JSON does. Both leave layer undefined and end
 * in the same refusal as JSON that isn't an object.
 */
function parseLayer(bytes: Uint8Array, name: string): Layer {
  let layer: unknown;
  try {
    layer = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  } catch {}
  if (!isRecord(layer)) throw refusal(`Use a JSON object in ${name}.`);
  if (hasOnlyKeys(layer, KEYS) && Object.values(layer).every((value) => typeof value === 'string' && value !== '')) {
    return layer;
  }
  throw refusal(`Use only non-empty string values for profileDir, discovery, endpoint and format in ${name}.`);
}

function checkLayer({ profileDir, discovery, endpoint, format }: Layer, name: string, folder: string): CheckedLayer {
  if (profileDir !== undefined && discovery !== undefined) {
    throw refusal(`Set only one of profileDir or discovery in ${name}.`);
  }
  const discoveryFile = discovery === undefined ? null : resolve(folder, discovery);
  if (discoveryFile && basename(discoveryFile) !== CONTROL_DISCOVERY_NAME) {
    throw refusal(`Use a ${CONTROL_DISCOVERY_NAME} file for discovery in ${name}.`);
  }
  const chosenFormat = CLI_FORMATS.find((known) => known === format) ?? null;
  if (format !== undefined && !chosenFormat) {
    throw refusal(`Choose ${CLI_FORMATS.join(', ')} for format in ${name}.`);
  }
  const [, address = null, port] = /^(http:\/\/127\.0\.0\.1:([1-9]\d{0,4}))\/?$/.exec(endpoint ?? '') ?? [];
  if (endpoint !== undefined && (!address || Number(port) > 65535)) {
    throw refusal(`Provide an http://127.0.0.1:PORT URL for endpoint in ${name}.`);
  }
  // A discovery file stands for the folder that holds it. Its name was checked above, so nothing
  // is lost by keeping only the folder.
  const profileFolder =
    profileDir === undefined ? discoveryFile && dirname(discoveryFile) : resolve(folder, profileDir);
  return { profileFolder, endpoint: address, format: chosenFormat };
}

function refusal(sentence: string): ControlError {
  return new ControlError('invalid-request', sentence);
}
