/**
 * Holds the products, systems, architectures and kinds of releases as constant tables, from which
 * the types are derived, and tells which of two versions is newer.
 */
const PRODUCTS = ['melvane', 'brenlow'] as const;
export type Product = (typeof PRODUCTS)[number];

/** The kinds of each system, the best first. */
const KINDS = {
  win32: ['nsis', 'zip'],
  linux: ['appimage', 'deb', 'zip'],
  darwin: ['dmg', 'pkg', 'zip'],
} as const;
const ARCHITECTURES = ['x64', 'arm64'] as const;

export type ReleasePlatform = keyof typeof KINDS;
export type ReleaseArchitecture = (typeof ARCHITECTURES)[number];
export type ArtifactKind = (typeof KINDS)[ReleasePlatform][number];

/** One build that can be downloaded. */
export interface ReleaseArtifact {
  readonly platform: ReleasePlatform;
  readonly arch: ReleaseArchitecture;
  readonly kind: ArtifactKind;
  readonly file: string;
  readonly bytes: number;
  /** In lower-case hexadecimal digits. */
  readonly sha256: string;
}

export const isReleasePlatform = (value: unknown): value is ReleasePlatform =>
  typeof value === 'string' && Object.hasOwn(KINDS, value);

export const isReleaseArchitecture = (value: unknown): value is ReleaseArchitecture =>
  ARCHITECTURES.some((one) => one === value);

/**
 * The order counts: the first entry is the preferred one.
 */
export function kindsOf(platform: ReleasePlatform): readonly ArtifactKind[] {
  return KINDS[platform];
}

/**
 * At most nine digits a part, so Number holds each exactly. '1.02.0' and '1.2.0-beta' don't match.
 */
const VERSION = /^(0|[1-9]\d{0,8})\.(0|[1-9]\d{0,8})\.(0|[1-9]\d{0,8})$/;

export const isReleaseVersion = (value: unknown): value is string => typeof value === 'string' && VERSION.test(value);

export function isNewer(version: string, than: string): boolean {
  const others = than.split('.').map(Number);
  const difference = version.split('.').map((part, index) => Number(part) - (others[index] ?? 0));
  // The first part that differs decides, as a number and not as text: 1.10.0 against 1.9.5 gives
  // 0, 1, -5 and is newer. Equal versions give false.
  return (difference.find((part) => part !== 0) ?? 0) > 0;
}
