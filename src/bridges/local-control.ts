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

export interface CliInstallResult {
  readonly ok: true;
  /** What to type in a new terminal. */
  readonly command: string;
  /** What was written for it, and the launcher in any case. */
  readonly files: readonly string[];
  readonly message: string;
}

/** The interface for scripts and the command-line tool on this computer. */
export const localControl = {
  getLocalControlStatus: request<readonly [], LocalControlStatusReport>('host:local-control-status'),
  showControlDocumentation: request<readonly [], void>('host:local-control-documentation'),
  installControlCli: request<readonly [], CliInstallResult>('host:install-control-cli'),
  showControlCli: request<readonly [], void>('host:show-control-cli'),
};
