/*
 * Translates a command that succeeded into the events that the ledger applies, in the order in
 * which they must be entered. It reads the show before and after the command and changes neither.
 * A performance missing from the ledger is started before applause or an ending refers to it, as
 * the ledger refuses both for one it does not know. Event ids come from the command id or the
 * generation id, so translating the same command again yields the same ids.
 */
import { sameSong } from '../../songs/song-identity.ts';
import type { CommandEnvelope, CommandOf, SongHistoryLookup } from '../commands.ts';
import { byGenerationId, byId } from '../keyed-lists.ts';
import { isUpcoming, performersOf } from '../request-status.ts';
import type { QueueRequest, ShowState } from '../state.ts';
import type { PointsEvent } from './points-event.ts';

/** A command that succeeded: the show before it, and after its step. */
export interface AppliedCommand {
  readonly before: ShowState;
  readonly after: ShowState;
  readonly envelope: CommandEnvelope;
}

/** What a command means to the ledger, in order; null for a command that has nothing to do with points. */
export function pointsEvents(
  applied: AppliedCommand,
  history: SongHistoryLookup | null,
): readonly PointsEvent[] | null {
  const { before, after, envelope } = applied;
  const { command, commandId, actor } = envelope;
  switch (command.type) {
    case 'addSinger':
      return [{ type: 'join', eventId: `join:${commandId}`, singerId: command.singer.id }];
    case 'request':
      return requestEvents(applied, command, history);
    case 'editVersion':
      return editVersionEvents(applied, command);
    case 'editRequest':
      return editRequestEvents(applied, command);
    case 'start':
      return startEvents(after, after);
    case 'applause':
      // Only a performance that is playing is named. While it is paused the id is null, and the
      // applause costs a singer a credit without paying anyone.
      return [
        ...missedStart(applied),
        {
          type: 'applause',
          eventId: `applause:${commandId}`,
          actor: actor.role === 'singer' ? { role: 'singer', singerId: actor.id } : { role: 'host' },
          generationId: before.playback?.status === 'playing' ? before.playback.generationId : null,
        },
      ];
    case 'photo':
      return [{ type: 'photo', eventId: `photo:${commandId}`, singerId: actor.id }];
    case 'complete':
    case 'skip':
    case 'stop':
      return [...missedStart(applied), ...finishEvents(before, command.type === 'complete')];
    case 'playNow':
      // The order counts: the interrupted performance is entered if needed and ended as not
      // completed, and only then does the new one start.
      return [...missedStart(applied), ...finishEvents(before, false), ...startEvents(after, after)];
    default:
      return null;
  }
}

function requestEvents(
  { before, after, envelope: { commandId } }: AppliedCommand,
  { requestId, singerId }: CommandOf<'request'>,
  history: SongHistoryLookup | null,
): readonly PointsEvent[] {
  const request = byId.find(after.requests, requestId);
  const version = request && byId.find(after.versions, request.versionId);
  if (version === undefined) return [];
  // Taken from the show before the command, so the new request does not count as an earlier one.
  const earlier = before.requests.filter((other) => {
    const song = byId.find(before.versions, other.versionId);
    return song !== undefined && sameSong(song, version);
  });
  // Without a history lookup the song counts as seen before, so it does not earn the extra for a
  // song never sung.
  const everQueuedOrSung = earlier.length > 0 || (history?.songSeenBefore(version) ?? true);
  const sungBy = [...new Set(earlier.filter(({ status }) => status === 'completed').flatMap(performersOf))];
  const remembered: PointsEvent = {
    type: 'rememberQueue',
    eventId: `queue-facts:${commandId}`,
    requestId,
    everQueuedOrSung,
    sungBy,
  };
  // A request without a singer still leaves its facts, from which assignQueue later works out what
  // the song was worth.
  if (singerId === null) return [remembered];
  const coSingerId = request?.coSingerId ?? null;
  // A singer's own earlier performance does not count: if only ann sang the song, a request by ann
  // gives false and one by bob gives true. coSingerId is left out when there is none, as queue
  // takes undefined, not null, for no partner.
  return [
    remembered,
    {
      type: 'queue',
      eventId: `queue:${commandId}`,
      singerId,
      sungEarlierThisShow: sungBy.some((other) => other !== singerId),
      everQueuedOrSung,
      isDuet: version.isDuet === true,
      requestId,
      ...(coSingerId !== null && { coSingerId }),
    },
  ];
}

function editVersionEvents(
  { before, after, envelope: { commandId } }: AppliedCommand,
  { id }: CommandOf<'editVersion'>,
): readonly PointsEvent[] {
  // Only the change into a duet counts; saving a duet again yields nothing.
  const becameDuet = byId.find(after.versions, id)?.isDuet === true && byId.find(before.versions, id)?.isDuet !== true;
  if (!becameDuet) return [];
  return duetEvents(
    commandId,
    after.requests.filter((request) => request.versionId === id && isUpcoming(request.status)),
  );
}

function editRequestEvents(
  { before, after, envelope: { commandId } }: AppliedCommand,
  { requestId }: CommandOf<'editRequest'>,
): readonly PointsEvent[] {
  const old = byId.find(before.requests, requestId);
  const edited = byId.find(after.requests, requestId);
  if (old === undefined || edited === undefined) return [];
  const { singerId, versionId } = edited;
  const changesSinger = singerId !== old.singerId;
  // A missing partner and a null one are the same, so going from one to the other is no change.
  const changesPartner = (edited.coSingerId ?? null) !== (old.coSingerId ?? null);
  const isDuet = byId.find(after.versions, versionId)?.isDuet === true || (edited.coSingerId ?? null) !== null;
  const assigned: readonly PointsEvent[] =
    changesSinger && singerId !== null
      ? [{ type: 'assignQueue', eventId: `queue-assignment:${commandId}`, requestId, singerId }]
      : [];
  // When the singer, partner or song of a duet changes, all its performers are listed again, and
  // duetPartner passes over those who already have a duet award for this request.
  const concernsDuet = isDuet && (changesSinger || changesPartner || versionId !== old.versionId);
  return [...assigned, ...(concernsDuet ? duetEvents(commandId, [edited]) : [])];
}

/**
 * One command can concern several singers, so the index keeps the ids apart: command c gives
 * duet:c:0 and duet:c:1 for the two performers of one request.
 */
function duetEvents(commandId: string, requests: readonly QueueRequest[]): readonly PointsEvent[] {
  return requests
    .flatMap((request) => performersOf(request).map((singerId) => ({ requestId: request.id, singerId })))
    .map((partner, index) => ({ type: 'duetPartner', eventId: `duet:${commandId}:${index}`, ...partner }));
}

/** A performance that began before the ledger did is entered first. */
function missedStart({ before, after }: AppliedCommand): readonly PointsEvent[] {
  const { playback, points } = before;
  if (playback === null || byGenerationId.has(points?.performances ?? [], playback.generationId)) return [];
  return startEvents(before, after);
}

/** The start of the performance that is current in `playing`, before the singers of `audience`. */
function startEvents(playing: ShowState, audience: ShowState): readonly PointsEvent[] {
  const request = playing.playback && byId.find(playing.requests, playing.playback.requestId);
  if (!playing.playback || !request) return [];
  const { generationId } = playing.playback;
  return [
    {
      type: 'start',
      eventId: `start:${generationId}`,
      generationId,
      performers: performersOf(request),
      participants: audience.singers.filter((singer) => singer.archived !== true).map((singer) => singer.id),
    },
  ];
}

function finishEvents({ playback }: ShowState, completed: boolean): readonly PointsEvent[] {
  if (playback === null) return [];
  const { generationId } = playback;
  // The id belongs to the performance: ending it again with the same outcome is the same event,
  // and with another outcome the ledger refuses it.
  return [{ type: 'finish', eventId: `finish:${generationId}`, generationId, completed }];
}
