export type StemRole = 'instrumental' | 'backing' | 'lead' | 'other';

/** One part of a recording whose parts are mixed while it plays. */
export interface Stem {
  /** From 0 to 255. */
  readonly id: number;
  readonly role: StemRole;
  /** Who is heard; null: nobody in particular. */
  readonly voice: string | null;
}
