import type { CommandOf, ShowCommand } from '../domain/show/commands.ts';

/** The command with exactly this type, also where others share its fields. */
type Command<Type extends ShowCommand['type']> = Type extends unknown
  ? { readonly type: Type } & Omit<CommandOf<Type>, 'type'>
  : never;

/** What the host window may ask of the show. The main process gives a start its generation. */
export type HostCommand =
  | { readonly type: 'start' }
  | { readonly type: 'stage' }
  | { readonly type: 'addSinger'; readonly singer: Omit<CommandOf<'addSinger'>['singer'], 'unavailableUntilMs'> }
  | Command<
      | 'setPolicy'
      | 'editVersion'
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
