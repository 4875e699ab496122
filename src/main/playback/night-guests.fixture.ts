import type { Chance } from '../../../test/fixtures/chance.ts';
import { NO_MISSING_SONGS, turnObstacle } from '../../domain/show/coming-up.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { isQueued } from '../../domain/show/request-status.ts';
import type { QueueRequest } from '../../domain/show/state.ts';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import type { Subscription } from '../preparation/media-folders.ts';
import { singersOf } from '../show/song-media.ts';
import type { NightDisk, NightDrive } from './night-disk.fixture.ts';
import { LOST_SONG, type NightService, REFUSED_SONG } from './night-service.fixture.ts';
import type { SongTrial } from './song.fixture.ts';

const SECOND_MS = 1_000;
const MINUTE_MS = 60 * SECOND_MS;

/** So many with a song that can be sung are kept in the queue, … */
export const QUEUED = 8;
/** … and so many of them can always sing, whatever services do: nothing is left that would need the host. */
const FEWEST_READY = 3;
/** In a short one guests come in their own time, and now and then nobody is there who can sing. */
const QUEUED_AT_MOST = 4;

/** After a trouble, a service's songs have to come, one after the other, before they can be expected to start. */
const SERVICE_RECOVERY_MS = 6 * MINUTE_MS;
/** A start that a drive has held up ends first, and its song lets others go first for a while. */
const DRIVE_RECOVERY_MS = 2 * MINUTE_MS;

/** Where a guest has all his songs. Lost ones never come, and refused ones come, and may not be played. */
type Kind = 'local' | 'drive' | Subscription | 'lost' | 'refused';
const KINDS: readonly Kind[] = ['local', 'local', 'drive', 'karafun', 'partytyme', 'lost', 'refused'];

export interface NightPlace {
  readonly disk: NightDisk;
  readonly drive: NightDrive;
  readonly online: Readonly<Record<Subscription, NightService>>;
}

/** Singers with their wishes, and all hands that touch the queue. */
export interface NightGuests {
  readonly queue: readonly QueueRequest[];
  nameOf(requestId: string | null): string;
  kindOf(request: QueueRequest): Kind;
  /** Only the host could make something of his song. */
  isHopeless(request: QueueRequest): boolean;
  /** He is there, and nothing has kept his song from starting for a while. */
  canSing(request: QueueRequest): boolean;
  /** No hand has ever been on his turns. */
  isUntouched(singerId: string): boolean;
  /** As many as the queue needs. */
  wish(): void;
  wishThrice(): void;
  /** Does something to somebody in the queue. */
  touch(): void;
  /** Everybody is back, and two come whose songs will never be sung. */
  endNight(): void;
}

export function openNightGuests(
  { running, perform }: SongTrial,
  { disk, drive, online }: NightPlace,
  chance: Chance,
  hasShortQueue: boolean,
  tell: (event: string) => void,
): NightGuests {
  const kinds = new Map<string, Kind>();
  const touched = new Set<string | null>();
  let wishes = 0;

  const queue = () => running.state.requests.filter(({ status }) => isQueued(status));
  const kindOf = ({ singerId }: QueueRequest) => kinds.get(singerId ?? '') ?? 'local';
  const isHopeless = (request: QueueRequest) => ['lost', 'refused'].includes(kindOf(request));
  const isHere = (request: QueueRequest) =>
    turnObstacle(running.state, running.settings, Date.now(), NO_MISSING_SONGS, request) === null;
  const nameOf = (requestId: string | null) => {
    const request = byId.find(running.state.requests, requestId ?? '');
    return request ? `${singersOf(running.state, request)} (${request.versionId})` : 'nobody';
  };

  const soon = (work: () => void) => void setTimeout(work, chance.below(90) * SECOND_MS);
  /** While nothing can be saved, people try again. */
  const whenSaved = (work: () => void): void => (disk.isFull ? soon(() => whenSaved(work)) : work());
  const asHost = (command: ShowCommand) => whenSaved(() => void running.perform(command, 'host'));
  /** Guests save in a way of their own: who is next because of it comes later. */
  const asGuest = (singerId: string, command: ShowCommand) =>
    whenSaved(() => {
      const { state, outcome } = running.apply(running.state, [{ actor: { role: 'singer', id: singerId }, command }]);
      if (!outcome.ok) return;
      running.store.save(state, []);
      running.install(state, [command]);
    });

  const newGuest = (kind: Kind) => {
    const id = `Guest ${kinds.size + 1}`;
    kinds.set(id, kind);
    perform({ type: 'addSinger', singer: { id, name: id } });
    return id;
  };
  const sourceOf = (kind: Kind): StreamingSource | null => {
    if (kind === 'local' || kind === 'drive') return null;
    if (kind === 'partytyme') return { provider: kind, catalog: 'consumer', videoId: `${wishes}` };
    const songId = kind === 'lost' ? LOST_SONG : kind === 'refused' ? `${REFUSED_SONG}${wishes}` : `${wishes}`;
    return { provider: 'karafun', catalog: 'catalog', songId };
  };
  const wishAs = (singerId: string) => {
    wishes += 1;
    const kind = kinds.get(singerId) ?? 'local';
    const [id, source] = [`${kind}-${wishes}`, sourceOf(kind)];
    perform({ type: 'addVersion', version: { id, title: id, artist: '', rating: 'clean', ...(source && { source }) } });
    const media = running.store.media('v1');
    if (!source && media) {
      running.store.save(running.state, [{ ...media, id, path: kind === 'drive' ? drive.song : media.path }]);
    }
    asGuest(singerId, { type: 'request', requestId: id, singerId, versionId: id });
  };
  /** Somebody new, or one who has been there before. */
  const wishAsAny = () => {
    const waiting = new Set(queue().map(({ singerId }) => singerId));
    const regulars = running.state.singers.filter(({ id, archived }) => kinds.has(id) && !archived && !waiting.has(id));
    const isNew = regulars.length === 0 || chance.below(3) === 0;
    wishAs(isNew ? newGuest(chance.oneOf(KINDS)) : chance.oneOf(regulars).id);
  };

  const comeBack = (singerId: string) => asHost({ type: 'setSingerAvailability', singerId, minutes: 0 });
  const deeds: Record<string, (requestId: string, singerId: string) => void> = {
    'is moved': (requestId) => {
      const waiting = queue();
      asHost({ type: 'moveRequest', requestId, beforeRequestId: chance.oneOf([null, ...waiting.map(({ id }) => id)]) });
      for (const { singerId } of waiting) touched.add(singerId);
    },
    'is promoted': (requestId) => asHost({ type: 'promoteRequest', requestId }),
    'is put on hold for a while': (_, singerId) => {
      asHost({ type: 'holdSinger', singerId });
      soon(() => comeBack(singerId));
    },
    'is sent away': (_, singerId) =>
      asHost({ type: 'setSingerAvailability', singerId, minutes: 1 + chance.below(3), releaseStaged: true }),
    'is removed': (requestId, singerId) => {
      asHost({ type: 'removeRequest', requestId });
      asHost({ type: 'removeSinger', singerId });
    },
    withdraws: (requestId, singerId) => asGuest(singerId, { type: 'withdrawRequest', requestId }),
    'goes away for a while': (_, singerId) => {
      asGuest(singerId, { type: 'setSingerAvailability', singerId, minutes: 1 + chance.below(3) });
      soon(() => asGuest(singerId, { type: 'setSingerAvailability', singerId, minutes: 0 }));
    },
  };

  return {
    get queue() {
      return queue();
    },
    nameOf,
    kindOf,
    isHopeless,
    canSing(request) {
      const kind = kindOf(request);
      if (!isHere(request) || kind === 'lost' || kind === 'refused') return false;
      if (kind === 'drive') return drive.wellForMs > DRIVE_RECOVERY_MS;
      return kind === 'local' || online[kind].wellForMs > SERVICE_RECOVERY_MS;
    },
    isUntouched: (singerId) => !touched.has(singerId),
    wish() {
      if (disk.isFull) return;
      const hopeful = () => queue().filter((request) => !isHopeless(request)).length;
      if (hasShortQueue) {
        if (hopeful() < QUEUED_AT_MOST && chance.below(6) === 0) wishAsAny();
        return;
      }
      while (hopeful() < QUEUED) wishAsAny();
      const isReady = (request: QueueRequest) => kindOf(request) === 'local' && isHere(request);
      while (queue().filter(isReady).length < FEWEST_READY) wishAs(newGuest('local'));
    },
    wishThrice() {
      whenSaved(() => {
        const guest = newGuest('local');
        tell(`${guest} comes late, with three wishes`);
        for (let song = 0; song < 3; song += 1) wishAs(guest);
      });
    },
    touch() {
      const waiting = queue();
      if (waiting.length === 0) return;
      const { id, singerId } = chance.oneOf(waiting);
      const deed = chance.oneOf(Object.keys(deeds));
      tell(`${nameOf(id)} ${deed}`);
      touched.add(singerId);
      deeds[deed]?.(id, singerId ?? '');
    },
    endNight() {
      for (const { id, archived } of running.state.singers) if (!archived) comeBack(id);
      whenSaved(() => {
        for (let guest = 0; guest < 2; guest += 1) wishAs(newGuest('refused'));
      });
    },
  };
}
