import { compareTexts } from '../library/text-order.ts';
import type { Settings } from '../settings/settings.ts';
import type { QueueDisplayContent } from '../settings/vocabularies.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { allowedVersion, blacklistOf } from './allowed-versions.ts';
import { nextTurn } from './coming-up.ts';
import { byId, bySingerId } from './keyed-lists.ts';
import { orderedFuture } from './ordered-future.ts';
import { performersOf } from './request-status.ts';
import { singerAvailable, singerInShow } from './singer-availability.ts';
import type { QueueRequest, ShowState, Singer } from './state.ts';

export interface QueuePerson {
  readonly name: string;
  /** Only when the room is shown points. */
  readonly points?: number;
  /** Only when the room is shown who sang how often. */
  readonly songsSung?: number;
}

export interface QueueTurn<Status extends string> {
  /** Empty: nobody is named yet. */
  readonly singers: readonly QueuePerson[];
  readonly title: string;
  readonly artist: string;
  readonly status: Status;
}

/** Whose turn it is, and who comes after. */
export interface SingerQueue {
  readonly now: QueueTurn<'playing' | 'paused'> | null;
  readonly next: QueueTurn<'ready' | 'preparing'> | null;
  /** All others in their order. "waiting": for a singer who is away. */
  readonly upcoming: readonly QueueTurn<'waiting' | 'queued' | 'preparing'>[];
  /** Every singer by name, when they are asked for. */
  readonly roster: readonly QueuePerson[];
}

export interface SingerQueueOptions {
  readonly content: QueueDisplayContent;
  readonly showPoints: boolean;
  readonly showSongsSung: boolean;
}

export type ProjectSingerQueue = (
  state: ShowState,
  settings: Settings,
  nowMs: number,
  options: SingerQueueOptions,
  /** Whether the song isn't here yet, and will be. */
  isComing: (versionId: string) => boolean,
  missingSongs: ReadonlySet<string>,
) => SingerQueue;

interface Performer {
  /** Null: no longer in the show. */
  readonly person: QueuePerson | null;
  readonly isHere: boolean;
}

/**
 * The show as a room sees it. What stayed the same since the last time is the same object again, so that a window with
 * thousands of turns gets only those that changed.
 */
export function createSingerQueueProjection(): ProjectSingerQueue {
  const personOf = keep<Singer, QueuePerson>();
  const turns = new WeakMap<QueueRequest, { readonly song: LibraryVersion; readonly turn: QueueTurn<string> }>();
  const rosterOf = keep<readonly Singer[], readonly QueuePerson[]>();

  return (state, settings, nowMs, { content, showPoints, showSongsSung }, isComing, missingSongs) => {
    const songsSung = showSongsSung ? countSongsSung(state.requests) : null;
    const blacklist = blacklistOf(settings);

    const person = (singer: Singer) => {
      const points = showPoints ? (accountPoints(state, singer.id) ?? 0) : undefined;
      const sung = songsSung ? (songsSung.get(singer.id) ?? 0) : undefined;
      return personOf(singer, [points, sung], () => ({
        name: singer.name,
        ...(points !== undefined && { points }),
        ...(sung !== undefined && { songsSung: sung }),
      }));
    };
    const performerById = new Map<string, Performer>();
    /** Most singers have several turns. */
    const performer = (id: string): Performer => {
      const known = performerById.get(id);
      if (known) return known;
      const singer = singerInShow(state, id);
      const found = { person: singer ? person(singer) : null, isHere: singerAvailable(state, id, nowMs) };
      performerById.set(id, found);
      return found;
    };
    const performersIn = ({ singerId, coSingerId = null }: QueueRequest): readonly Performer[] => {
      if (singerId === null) return coSingerId === null ? [] : [performer(coSingerId)];
      const first = performer(singerId);
      return coSingerId === null || coSingerId === singerId ? [first] : [first, performer(coSingerId)];
    };
    /** Undefined: the room doesn't see the song. */
    const visibleSong = ({ versionId }: QueueRequest) => {
      const version = byId.find(state.versions, versionId);
      return allowedVersion(state, version, blacklist) ? version : undefined;
    };
    /** This runs for thousands of turns after each click. */
    const turn = <Status extends string>(
      request: QueueRequest,
      song: LibraryVersion,
      performers: readonly Performer[],
      status: Status,
    ): QueueTurn<Status> => {
      const singers = performers.flatMap(({ person }) => person ?? []);
      const known = turns.get(request);
      if (known?.song === song && known.turn.status === status && isSameList(known.turn.singers, singers)) {
        return known.turn as QueueTurn<Status>;
      }
      const { title, artist } = song;
      const made = { singers, title, artist, status };
      turns.set(request, { song, turn: made });
      return made;
    };

    const { playback } = state;
    const nextId = nextTurn(state, settings, nowMs, missingSongs)?.id;
    const playing = playback && byId.find(state.requests, playback.requestId);
    const playingSong = playing && visibleSong(playing);
    let next: SingerQueue['next'] = null;
    const upcoming: SingerQueue['upcoming'][number][] = [];
    for (const request of orderedFuture(state, settings.rotationMode, nowMs)) {
      const song = visibleSong(request);
      if (!song) continue;
      const performers = performersIn(request);
      if (!performers.every(({ isHere }) => isHere)) {
        upcoming.push(turn(request, song, performers, 'waiting'));
        continue;
      }
      const isPreparing = isComing(song.id);
      if (request.id === nextId) next = turn(request, song, performers, isPreparing ? 'preparing' : 'ready');
      else upcoming.push(turn(request, song, performers, isPreparing ? 'preparing' : 'queued'));
    }
    const everybody = () => {
      const singers = state.singers.filter(({ archived }) => archived !== true);
      const people = singers.map(person);
      return rosterOf(state.singers, people, () => people.toSorted((one, other) => compareTexts(one.name, other.name)));
    };
    return {
      now: playingSong ? turn(playing, playingSong, performersIn(playing), playback.status) : null,
      next,
      upcoming,
      roster: content === 'all-singers' ? everybody() : [],
    };
  };
}

/** Gives for a subject what was made of the same parts the last time. */
function keep<Subject extends object, Value>(): (
  subject: Subject,
  parts: readonly unknown[],
  make: () => Value,
) => Value {
  const kept = new WeakMap<Subject, { readonly parts: readonly unknown[]; readonly value: Value }>();
  return (subject, parts, make) => {
    const known = kept.get(subject);
    if (known && isSameList(known.parts, parts)) return known.value;
    const value = make();
    kept.set(subject, { parts, value });
    return value;
  };
}

function isSameList(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((part, place) => part === other[place]);
}

function accountPoints({ points }: ShowState, singerId: string): number | undefined {
  return points && bySingerId.find(points.accounts, singerId)?.points;
}

/** Both partners of a duet have sung. */
function countSongsSung(requests: readonly QueueRequest[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const request of requests) {
    if (request.status !== 'completed') continue;
    for (const singerId of new Set(performersOf(request))) counts.set(singerId, (counts.get(singerId) ?? 0) + 1);
  }
  return counts;
}
