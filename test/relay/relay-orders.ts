import type { IncomingHttpHeaders } from 'node:http';
import type { Answer } from './exchange.ts';

/** What a test does to those who ask. */
export interface Trouble {
  /** Waits so long before it does anything. */
  readonly lateMs?: number;
  /** In place of what belongs there. "cut": the connection ends; "never": nothing comes. */
  readonly answer?:
    | (Pick<Answer, 'status' | 'type' | 'content'> & { readonly headers?: Record<string, string> })
    | 'cut'
    | 'never';
  /** Does what was asked, though the answer is another. */
  readonly isDone?: boolean;
  /** How often, when not for good. */
  readonly times?: number;
}

/** One question that came in. */
export interface Seen {
  readonly at: number;
  readonly path: string;
  readonly headers: IncomingHttpHeaders;
  /** Null: not answered (yet). */
  status: number | null;
}

export interface RelaySettings {
  readonly port: number;
  /** Paths of files. */
  readonly key: string;
  readonly certificate: string;
  readonly ledger: string;
  /** Those of the connection files that were given to computers. */
  readonly ownerTokens: readonly string[];
  readonly grantMs: number;
  readonly pollMs: number;
}

export interface RelayFacts {
  readonly port: number;
}

export type Order =
  | { readonly name: 'trouble'; readonly beginning: string; readonly trouble: Trouble | null }
  | { readonly name: 'seen'; readonly beginning: string }
  | { readonly name: 'deadenLines' };
