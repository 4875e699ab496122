/*
 * Carries out a command by passing it, with the state, to the one function that its type selects,
 * and returns the state which that function gives back. It checks nothing about the command beyond
 * its type and keeps nothing between calls. The context goes along only to the functions that take
 * it; the others work from the state, and mostly the command, alone.
 */
import { applause, photo } from './audience-commands.ts';
import type { ShowCommand } from './commands.ts';
import type { CommandContext } from './context.ts';
import { addVersion, editVersion, removeLocalVersions } from './library-commands.ts';
import { complete, pause, playNow, resume, skip, start, stop } from './playback-commands.ts';
import { setPolicy } from './policy-command.ts';
import { moveRequest, promoteRequest, release, resetQueueOrder, stage } from './queue-order-commands.ts';
import { CommandRefusal } from './refusal.ts';
import { accept, editRequest, rejectRequest, removeRequest, request, withdrawRequest } from './request-commands.ts';
import { addSinger, holdSinger, removeSinger, renameSinger, setSingerAvailability } from './singer-commands.ts';
import type { ShowState } from './state.ts';

/**
 * Each case narrows the command to one member of the union, so the function it calls gets exactly
 * the fields of that type. The state passes through untouched here: a change or a refusal comes
 * from the called function.
 */
export function runCommand(state: ShowState, command: ShowCommand, context: CommandContext): ShowState {
  switch (command.type) {
    case 'addVersion':
      return addVersion(state, command);
    case 'editVersion':
      return editVersion(state, command);
    case 'removeLocalVersions':
      return removeLocalVersions(state, command);
    case 'addSinger':
      return addSinger(state, command, context);
    case 'renameSinger':
      return renameSinger(state, command);
    case 'removeSinger':
      return removeSinger(state, command);
    case 'holdSinger':
      return holdSinger(state, command);
    case 'setSingerAvailability':
      return setSingerAvailability(state, command, context);
    case 'request':
      return request(state, command, context);
    case 'accept':
      return accept(state, command, context);
    case 'rejectRequest':
      return rejectRequest(state, command);
    case 'withdrawRequest':
      return withdrawRequest(state, command, context);
    case 'removeRequest':
      return removeRequest(state, command);
    case 'editRequest':
      return editRequest(state, command, context);
    case 'promoteRequest':
      return promoteRequest(state, command, context);
    case 'moveRequest':
      return moveRequest(state, command, context);
    case 'resetQueueOrder':
      return resetQueueOrder(state);
    case 'stage':
      return stage(state, command, context);
    case 'release':
      return release(state);
    case 'start':
      return start(state, command, context);
    case 'playNow':
      return playNow(state, command, context);
    case 'pause':
      return pause(state);
    case 'resume':
      return resume(state, context);
    case 'stop':
      return stop(state);
    case 'complete':
      return complete(state, command, context);
    case 'skip':
      return skip(state, command, context);
    case 'applause':
      return applause(state, context);
    case 'photo':
      return photo(state, command, context);
    case 'setPolicy':
      return setPolicy(state, command, context);
    default:
      // This compiles only while the cases above cover every command type, so adding a type
      // without a case is a type error here. It does nothing at run time, which is why the throw
      // follows: a command that arrived as plain data can still carry a type that the union
      // doesn't know.
      command satisfies never;
      throw new CommandRefusal('INVALID', 'Unknown command');
  }
}
