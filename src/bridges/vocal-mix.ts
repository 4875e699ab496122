import type { StemRole } from '../domain/songs/stems.ts';
import { listener, request } from './members.ts';

/** How loud each part of the song is that plays now. */
export interface VocalMixStatus {
  readonly generation: string;
  readonly stems: readonly MixedStem[];
}

export interface MixedStem {
  readonly id: number;
  readonly role: StemRole;
  readonly label: string;
  /** From 0 to 1. */
  readonly volume: number;
}

export type VocalMixCommand =
  | { readonly generation: string; readonly stemId: number; readonly volume: number }
  /** All as at the beginning of a song. */
  | { readonly generation: string; readonly reset: true };

export const vocalMix = {
  vocalMix: {
    /** Null: the song that plays has no parts. */
    status: request<readonly [], VocalMixStatus | null>('host:karafun-mix-status'),
    subscribe: listener<readonly [status: VocalMixStatus | null]>('host:karafun-mix'),
    set: request<readonly [command: VocalMixCommand], VocalMixStatus>('host:karafun-mix-set'),
  },
};
