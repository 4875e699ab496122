/*
 * Turns an envelope of unknown shape into a typed manifest or throws the code 'manifest'. The
 * signature is verified over the raw payload bytes before they are parsed, so the JSON parser sees
 * nothing unsigned. Then the envelope's content has to match in full: no key may be missing or
 * added, and each artifact must fit its platform, its kind and the limits set here.
 */
import { type KeyObject, verify } from 'node:crypto';
import { fieldThat, readFields } from '../../shared/read-fields.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import { DesktopUpdateError } from './desktop-update-error.ts';
import {
  type ArtifactKind,
  isReleaseArchitecture,
  isReleasePlatform,
  isReleaseVersion,
  kindsOf,
  type Product,
  type ReleaseArtifact,
} from './release.ts';

const SIGNATURE_BYTES = 64;
const MOST_ARTIFACTS = 16;
const LARGEST_ARTIFACT_BYTES = 2 * 1024 ** 3;
/**
 * No slash or backslash fits, and the first character is a letter or digit, so '../a.exe' and
 * '.hidden' are refused. The longest name has 160 characters.
 */
const FILE_NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,159}$/;
const EXTENSIONS: Readonly<Record<ArtifactKind, string>> = {
  nsis: '.exe',
  appimage: '.appimage',
  deb: '.deb',
  dmg: '.dmg',
  pkg: '.pkg',
  zip: '.zip',
};

export interface ReleaseManifest {
  readonly version: string;
  readonly artifacts: readonly ReleaseArtifact[];
}

/** Only what the holder of the key has signed for this product. */
export function readSignedManifest(envelope: unknown, product: Product, key: KeyObject): ReleaseManifest {
  const { payload, signature } = exactly(envelope, ['payload', 'signature']);
  const signed = fromBase64Url(payload);
  const signatureBytes = fromBase64Url(signature);
  // With null the key type decides on the digest, as Node requires for Ed25519 keys.
  if (signatureBytes.length !== SIGNATURE_BYTES || !verify(null, signed, key, signatureBytes)) throw unverified();
  const manifest = exactly(parseJson(signed), ['format', 'product', 'version', 'artifacts']);
  const { version, artifacts } = manifest;
  if (manifest.format !== 1 || manifest.product !== product || !isReleaseVersion(version)) throw unverified();
  if (!Array.isArray(artifacts) || artifacts.length < 1 || artifacts.length > MOST_ARTIFACTS) throw unverified();
  const read = artifacts.map(readArtifact);
  // One platform, architecture and kind may occur once, or the choice between two would be open.
  // The set drops repetitions, so two entries for 'linux x64 deb' make it smaller than the list.
  const builds = new Set(read.map(({ platform, arch, kind }) => `${platform} ${arch} ${kind}`));
  if (builds.size !== read.length) throw unverified();
  return { version, artifacts: read };
}

/**
 * `hasOwn` keeps out inherited names such as 'toString', which `in` would accept.
 */
const isKind = (value: unknown): value is ArtifactKind => typeof value === 'string' && Object.hasOwn(EXTENSIONS, value);
const isFileName = (value: unknown): value is string => typeof value === 'string' && FILE_NAME.test(value);
/**
 * Lower case only, because the digest is later compared as text with the lower-case output of
 * Node's hash.
 */
const isDigest = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);
const isSize = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 1 && Number(value) <= LARGEST_ARTIFACT_BYTES;

const ARTIFACT_FIELDS = {
  platform: fieldThat(isReleasePlatform),
  arch: fieldThat(isReleaseArchitecture),
  kind: fieldThat(isKind),
  file: fieldThat(isFileName),
  bytes: fieldThat(isSize),
  sha256: fieldThat(isDigest),
};

function readArtifact(value: unknown): ReleaseArtifact {
  const artifact = readFields<ReleaseArtifact>(exactly(value, Object.keys(ARTIFACT_FIELDS)), ARTIFACT_FIELDS);
  // A kind can be known and still belong to another system: 'dmg' for linux passes the fields and
  // fails here.
  if (!artifact || !kindsOf(artifact.platform).includes(artifact.kind)) throw unverified();
  if (!artifact.file.toLowerCase().endsWith(EXTENSIONS[artifact.kind])) throw unverified();
  return Object.freeze(artifact);
}

function exactly(value: unknown, keys: readonly string[]): Readonly<Record<string, unknown>> {
  if (!isRecord(value) || !hasExactKeys(value, keys)) throw unverified();
  return value;
}

function parseJson(bytes: Uint8Array): unknown {
  try {
    // `fatal` makes invalid UTF-8 throw, where the decoder would otherwise put in replacement
    // characters.
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  } catch (error) {
    throw new DesktopUpdateError('manifest', error);
  }
}

/** The decoder takes nearly everything, so only what it would write itself counts. */
function fromBase64Url(value: unknown): Buffer {
  const bytes = typeof value === 'string' ? Buffer.from(value, 'base64url') : null;
  // Both 'QQ' and 'QR' decode to the single byte 0x41, but only 'QQ' comes back when it is
  // encoded. Empty values are refused as well.
  if (!bytes?.length || bytes.toString('base64url') !== value) throw unverified();
  return bytes;
}

const unverified = () => new DesktopUpdateError('manifest');
