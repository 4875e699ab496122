import { request } from './members.ts';

/** Whether the host lets the maker know when a show is active on this device. */
export const localShowPresence = {
  localShowPresence: {
    get: request<readonly [], boolean>('host:get-local-show-presence'),
    /** Gives what was saved. */
    set: request<readonly [enabled: boolean], boolean>('host:set-local-show-presence'),
  },
  showAnalyticsDocumentation: request<readonly [], void>('host:analytics-documentation'),
};
