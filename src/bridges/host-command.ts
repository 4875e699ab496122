import type { CommandOf } from '../domain/show/commands.ts';

/** What the host window may ask of the show. The main process gives a start its generation. */
export type HostCommand =
  | { readonly type: 'start' }
  | { readonly type: 'stage' }
  | CommandOf<
      | 'setPolicy'
      | 'editVersion'
      | 'addSinger'
      | 'renameSinger'
      | 'removeSinger'
      | 'holdSinger'
      | 'setSingerAvailability'
      | 'request'
      | 'editRequest'
      | 'accept'
      | 'removeRequest'
      | 'promoteRequest'
      | 'rejectRequest'
      | 'moveRequest'
      | 'resetQueueOrder'
      | 'skip'
      | 'release'
      | 'pause'
      | 'resume'
      | 'stop'
    >;
