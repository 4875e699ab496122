/*
 * Turns what the page sent into the options for opening a room, or refuses with the same sentence
 * whichever part is wrong. The keys and field types are read first, then the network is looked up
 * by its id and the tokens are compared with the host's choices. The result holds paths in place
 * of tokens.
 */
import type { LanRoomSettings } from '../../../bridges/lan-room.ts';
import { validateOpenLan } from '../../../bridges/validate-open-lan.ts';
import { isText } from '../../../domain/settings/admissible.ts';
import { type FieldsOf, fieldThat, readFields } from '../../../shared/read-fields.ts';
import { hasOnlyKeys, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { LanRoomOpenOptions, TlsFileKind } from './lan-host-provider.ts';
import type { OfferedInterface } from './offered-interfaces.ts';

/** The page knows a file by its token and never learns where it lies. */
export type ChosenTlsFiles = Partial<Record<TlsFileKind, { readonly token: string; readonly path: string }>>;

const text = fieldThat(isText(1000));
const SETTINGS: FieldsOf<LanRoomSettings> = {
  interfaceId: text,
  hostname: text,
  // Text such as '8443' isn't converted to a number; it gives undefined.
  port: (value) => (typeof value === 'number' ? value : undefined),
  certificateToken: text,
  privateKeyToken: text,
};

export function readLanSettings(
  given: unknown,
  networks: readonly OfferedInterface[],
  { certificate, privateKey }: ChosenTlsFiles,
): Pick<LanRoomOpenOptions, 'network' | 'hostname' | 'port' | 'files'> {
  const settings = isRecord(given) && hasOnlyKeys(given, Object.keys(SETTINGS)) ? readFields(given, SETTINGS) : null;
  const network = networks.find(({ id }) => id === settings?.interfaceId);
  // A file not yet chosen has an undefined token, which no text equals, so both must be chosen
  // before their paths are read below.
  if (
    !settings ||
    !network ||
    validateOpenLan(settings, networks) !== null ||
    settings.certificateToken !== certificate?.token ||
    settings.privateKeyToken !== privateKey?.token
  ) {
    throw new Refusal('Invalid room settings.');
  }
  const { hostname, port } = settings;
  return { network, hostname, port, files: { certificate: certificate.path, privateKey: privateKey.path } };
}
