import type { ShowState } from '../domain/show/state.ts';
import type { HostCommand } from './host-command.ts';
import { listener, request } from './members.ts';

/** The answer to whatever the host asks of the show. */
export type HostActionResult =
  | { readonly ok: true; readonly versionId?: string; readonly notice?: string }
  | {
      readonly ok: false;
      /** One sentence for the host. */
      readonly error: string;
      /** The song's media is being prepared: press Play again later. */
      readonly preparing?: boolean;
      readonly versionId?: string;
    };

export const show = {
  getState: request<readonly [], ShowState>('host:get-state'),
  subscribe: listener<readonly [state: ShowState]>('host:state'),
  command: request<readonly [command: HostCommand], HostActionResult>('host:command'),
};
