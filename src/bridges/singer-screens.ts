import { request } from './members.ts';

/** Whether browsers on the local network can watch the singer display, and where. */
export interface SingerScreenStatus {
  readonly status: 'running' | 'stopped' | 'error';
  readonly port: number | null;
  /** Those that other computers can reach come first. */
  readonly urls: readonly string[];
  readonly viewers: number;
  readonly maximumViewers: number;
  /** Only with "error". */
  readonly message?: string;
}

export const singerScreens = {
  singerScreens: {
    status: request<readonly [], SingerScreenStatus>('host:singer-screen-status'),
    /** Also finds the addresses anew. */
    retry: request<readonly [], SingerScreenStatus>('host:singer-screen-retry'),
    copyUrl: request<readonly [address: string], void>('host:singer-screen-copy'),
  },
};
