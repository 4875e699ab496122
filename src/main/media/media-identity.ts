/*
 * Gives the file identity of the machine layer its name in media code.
 */
import type { FileIdentity } from '../../machine/file-identity.ts';

export type MediaIdentity = FileIdentity;
