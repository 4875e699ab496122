import type { ShowState } from '../domain/show/state.ts';
import type { HostCommand } from './host-command.ts';
import { recordListener, request } from './members.ts';

/** The answer to whatever the host asks of the show. */
export type HostActionResult =
  | { readonly ok: true; readonly versionId?: string; readonly notice?: string }
  | {
      readonly ok: false;
      /** One sentence for the host. */
      readonly error: string;
      /** The song's media is being prepared: press Play again later. */
      readonly preparing?: boolean;
      /** Epoch milliseconds: by then what was in the way has passed. */
      readonly passesAtMs?: number;
      readonly versionId?: string;
    };

const subscribe = recordListener<ShowState>('host:state');

export const show = {
  getState: { ...request<readonly [], ShowState>('host:get-state'), record: subscribe.channel },
  subscribe,
  command: request<readonly [command: HostCommand], HostActionResult>('host:command'),
};
