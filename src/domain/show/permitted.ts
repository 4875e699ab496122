import type { CommandActor, ShowCommand } from './commands.ts';

/** What singers may do. `permittedToSinger` says when. */
export type SingerCommand = ShowCommand & {
  readonly type: 'applause' | 'photo' | 'request' | 'setSingerAvailability' | 'withdrawRequest';
};

/** Whether an actor's role may send a command. Types that don't exist are the host's to be told about. */
export function permitted(actor: CommandActor, command: ShowCommand): boolean {
  const { type } = command;
  switch (actor.role) {
    case 'host':
      return type !== 'complete' && type !== 'withdrawRequest' && type !== 'photo';
    case 'engine':
      return type === 'complete';
    case 'staff':
      return type === 'addSinger' || type === 'request' || type === 'accept';
    case 'singer':
      return permittedToSinger(actor.id, command);
    default:
      return false;
  }
}

function permittedToSinger(singerId: string, command: ShowCommand): boolean {
  switch (command.type) {
    case 'applause':
    case 'photo':
    case 'withdrawRequest':
      return true;
    case 'request':
      return command.singerId === singerId;
    case 'setSingerAvailability':
      return command.singerId === singerId && command.releaseStaged !== true;
    default:
      command.type satisfies Exclude<ShowCommand['type'], SingerCommand['type']>;
      return false;
  }
}
