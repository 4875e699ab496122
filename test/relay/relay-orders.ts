import type { Trouble } from '../service/serve-questions.ts';

export interface RelaySettings {
  readonly port: number;
  /** Paths of files. */
  readonly key: string;
  readonly certificate: string;
  readonly ledger: string;
  /** Those of the connection files that were given to computers. */
  readonly ownerTokens: readonly string[];
  readonly pollMs: number;
  /** False: the answers to a poll's calls count only before the next poll. */
  readonly takesLateAnswers: boolean;
}

export interface RelayFacts {
  readonly port: number;
}

export type Order =
  | { readonly name: 'trouble'; readonly beginning: string; readonly trouble: Trouble | null }
  | { readonly name: 'seen'; readonly beginning: string }
  | { readonly name: 'endAccess' }
  | { readonly name: 'deadenLines' };
