import { request } from './members.ts';

export interface LocalControlStatusReport {
  /** As saved. */
  readonly enabled: boolean;
  readonly status: 'ready' | 'stopped' | 'disabled' | 'failed';
  /** Only when it is ready. */
  readonly port?: number;
  /** Only when it failed. */
  readonly message?: string;
}

/** The interface for scripts and the command-line tool on this computer. */
export const localControl = {
  getLocalControlStatus: request<readonly [], LocalControlStatusReport>('host:local-control-status'),
  showControlDocumentation: request<readonly [], void>('host:local-control-documentation'),
};
