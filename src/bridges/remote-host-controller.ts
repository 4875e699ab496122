import { request } from './members.ts';

export interface RemoteControllerStatus {
  /** The saved one; empty: there is none. */
  readonly username: string;
  /** Null: it doesn't run. */
  readonly url: string | null;
  /** The addresses of this computer at which it can listen. */
  readonly interfaces: readonly string[];
  /** The names of the chosen files; empty: none. */
  readonly certificate: string;
  readonly privateKey: string;
}

export interface HostControllerCredentials {
  readonly username: string;
  readonly password: string;
}

export interface HostControllerStart {
  readonly address: string;
  readonly hostname: string;
  readonly port: number;
}

/** The page on which the host controls the show from another device. */
export const remoteHostController = {
  remoteHostController: {
    status: request<readonly [], RemoteControllerStatus>('host:remote-controller-status'),
    setCredentials: request<readonly [input: HostControllerCredentials], RemoteControllerStatus>(
      'host:remote-controller-credentials',
    ),
    chooseFile: request<readonly [kind: 'certificate' | 'privateKey'], RemoteControllerStatus>(
      'host:remote-controller-file',
    ),
    start: request<readonly [input: HostControllerStart], RemoteControllerStatus>('host:remote-controller-start'),
    stop: request<readonly [], RemoteControllerStatus>('host:remote-controller-stop'),
    /** In the browser of this computer. */
    open: request<readonly [], void>('host:remote-controller-open'),
  },
};
