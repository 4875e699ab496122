/*
 * Keeps a show in memory and answers the calls of a single guest on it, running the guest's and
 * the host's commands through the real applyCommand. The show, the singer's id, the resume secret
 * and the outcomes live in the closure of openStandInRoom and are shared by the methods. Each
 * outcome is kept under its command id, so a command sent again gets the first answer and is not
 * done twice. Tests steer the room through its writable fields and read from it what was asked.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { applyCommand } from '../../src/domain/show/apply-command.ts';
import type { CommandActor, ShowCommand } from '../../src/domain/show/commands.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import { type GuestAuthority, JoinRevisionConflict } from '../../src/main/rooms/guests/guest-authority.ts';
import type { GuestOutcome, GuestSnapshot } from '../../src/remote/guest-records.ts';
import { Refusal } from '../../src/shared/refusal.ts';
import { smallShow } from '../host-page/small-show.ts';

const HOST: CommandActor = { role: 'host', id: 'host' };
/**
 * More than two pages of 50, so a guest has to fetch the catalog in several steps.
 */
const MORE_SONGS = 106;

/** A room for one guest, by the rules of the real show but without its store. */
export interface StandInRoom extends GuestAuthority {
  readonly show: ShowState;
  /** Of all that was asked, in its order. */
  readonly asked: string[];
  readonly photos: string[];
  /** What the next snapshots say besides. */
  extras: Partial<GuestSnapshot>;
  /** The titles that the services have found so far, whatever is searched for. The host has them all as one file. */
  found: readonly string[];
  /** The next command is done, but its answer is lost. */
  losesNextAnswer: boolean;
  /** The host does something. */
  change(command: ShowCommand): void;
}

export function openStandInRoom(): StandInRoom {
  let show = withManySongs(smallShow());
  let singerId = '';
  let resumeSecret: unknown = null;
  // Refusals are kept as well, so repeating a refused command under the same id does not try it
  // again.
  const outcomes = new Map<unknown, GuestOutcome>();
  // One session serves the whole life of the room. A later join gets the same one but replaces the
  // singer and the resume secret.
  const session = randomBytes(32).toString('base64url');
  const letIn = (isKnown: boolean) => {
    if (!isKnown) throw new Refusal('Guest access denied.');
  };

  const apply = (actor: CommandActor, commandId: string, expectedRevision: number, command: ShowCommand) => {
    const { showId, hostEpoch } = show;
    const envelope = { commandId, showId, hostEpoch, expectedRevision, actor, command };
    // The rules get the current show and return the next one, which is taken over even when the
    // outcome is a refusal.
    const { state, outcome } = applyCommand(show, envelope, {}, Date.now());
    show = state;
    return outcome;
  };
  const songs = (query: unknown) => {
    // An empty query becomes a single empty word, which every text contains, so all songs pass.
    const words = String(query ?? '')
      .toLowerCase()
      .split(/\s+/);
    return show.versions
      .map(({ id, title, artist }) => ({ id, title, artist }))
      .filter((song) => words.every((word) => `${song.artist} ${song.title}`.toLowerCase().includes(word)));
  };
  const settle = (sent: unknown, work: (command: Sent) => GuestOutcome): GuestOutcome => {
    const command = sent as Sent;
    const outcome = outcomes.get(command.commandId) ?? work(command);
    // The outcome must be stored before the answer can get lost. The guest can then send the
    // command again, or ask outcome(), and learn what happened.
    outcomes.set(command.commandId, outcome);
    if (!room.losesNextAnswer) return outcome;
    // Cleared before throwing, so just one answer is lost and the repeat succeeds.
    room.losesNextAnswer = false;
    throw new Refusal('The answer is lost.');
  };
  // Builds a method that checks the session, notes the call and runs the command as the singer. It
  // is called while room is still being made, which works because only the returned function
  // touches room. Repeats are noted too, so asked counts calls and not commands done.
  const asGuest = (make: (command: Sent) => ShowCommand) => (token: unknown, sent: unknown) => {
    letIn(token === session);
    room.asked.push('command');
    return settle(sent, (command) =>
      apply({ role: 'singer', id: singerId }, command.commandId, command.expectedRevision, make(command)),
    );
  };

  const room: StandInRoom = {
    asked: [],
    photos: [],
    found: [],
    extras: { applauseEnabled: true, applauseCredits: 3, points: 40, photoEnabled: true },
    losesNextAnswer: false,
    // A getter, because show is replaced with every command and a plain field would keep the first
    // one.
    get show() {
      return show;
    },
    // Uses the current revision, so the host never collides with a guest. The outcome is dropped,
    // so a refused command raises no error here.
    change: (command) => void apply(HOST, randomUUID(), show.revision, command),
    admissionInfo: () => ({ showId: show.showId, hostEpoch: show.hostEpoch, revision: show.revision }),
    join(_, joinId, secret, name, expectedRevision) {
      // Checked before anything changes: a guest who knew revision 4 while the show is at 5 must
      // ask admissionInfo again.
      if (expectedRevision !== show.revision) throw new JoinRevisionConflict();
      resumeSecret = secret;
      singerId = randomUUID();
      apply(HOST, String(joinId), show.revision, { type: 'addSinger', singer: { id: singerId, name: String(name) } });
      return { session, singerId };
    },
    resume(secret) {
      letIn(secret === resumeSecret);
      return { session, singerId };
    },
    snapshot(token) {
      letIn(token === session);
      room.asked.push('snapshot');
      // The host may have removed the singer, in which case the name is empty and the availability
      // 0.
      const singer = show.singers.find(({ id }) => id === singerId);
      const first = room.catalog(session, 0, 50, '');
      // The extras are spread last and so override any field above them.
      return {
        showId: show.showId,
        hostEpoch: show.hostEpoch,
        revision: show.revision,
        singerId,
        singerName: singer?.name ?? '',
        unavailableUntilMs: singer?.unavailableUntilMs ?? 0,
        serverNowMs: Date.now(),
        catalog: first.items,
        catalogNextOffset: first.nextOffset,
        requests: show.requests
          .filter((request) => request.singerId === singerId)
          .map(({ id, versionId, status }) => {
            // A request can outlast its version; title and artist are then empty.
            const { title = '', artist = '' } = show.versions.find((version) => version.id === versionId) ?? {};
            return { id, versionId, status, title, artist };
          }),
        requestsTruncated: false,
        ...room.extras,
      };
    },
    catalog(_, offset, limit, query) {
      const [from, most] = [Number(offset), Number(limit)];
      const found = songs(query);
      // With 106 hits and a limit of 50, offset 50 gives 100 as the next, and offset 100 gives
      // null because nothing follows.
      const nextOffset = found.length > from + most ? from + most : null;
      return { revision: show.revision, items: found.slice(from, from + most), nextOffset };
    },
    async searchCatalog(token, offset, limit, query) {
      // This entry also makes the list longer, and its length goes into the ids below, so they
      // differ with each search.
      room.asked.push(`search ${query}`);
      const page = room.catalog(token, offset, limit, query);
      // As earlier releases do it: with new ids each time.
      const found = room.found.map((title, index) => ({
        id: `found-${room.asked.length}-${index}`,
        title,
        artist: '',
        source: 'youtube' as const,
        recordingId: `youtube:video-${title}`,
      }));
      // Found songs appear only with the last page, ahead of its own items. They are not versions
      // of the show, so submit requests version-0 in their place.
      return page.nextOffset === null ? { ...page, items: [...found, ...page.items] } : page;
    },
    outcome(token, commandId) {
      letIn(token === session);
      return outcomes.get(commandId) ?? null;
    },
    async ownFilesChecked() {},
    submit: asGuest(({ commandId, versionId }) => ({
      type: 'request',
      requestId: `remote-${commandId}`,
      singerId,
      versionId: String(versionId).startsWith('found-') ? 'version-0' : String(versionId),
    })),
    withdraw: asGuest(({ requestId }) => ({ type: 'withdrawRequest', requestId: String(requestId) })),
    setAvailability: asGuest(({ minutes }) => ({ type: 'setSingerAvailability', singerId, minutes: Number(minutes) })),
    submitMissing: (_, sent) => settle(sent, () => ({ ok: true, revision: show.revision })),
    async applaud(_, sent) {
      return settle(sent, () => {
        // Sets fixed values, from 3 credits and 40 points to 2 and 50. Applause under a new
        // command id does not count further down.
        room.extras = { ...room.extras, applauseCredits: 2, points: 50 };
        return { ok: true, revision: show.revision };
      });
    },
    submitPhoto: async (_, sent) =>
      settle(sent, ({ dataUrl }) => {
        // Runs inside settle, so a photo sent again under the same command id is stored once.
        room.photos.push(String(dataUrl));
        return { ok: true, revision: show.revision };
      }),
  };
  return room;
}

/**
 * Other fields are unknown values, so each method converts those it needs with String or Number.
 */
interface Sent extends Readonly<Record<string, unknown>> {
  readonly commandId: string;
  readonly expectedRevision: number;
}

function withManySongs(show: ShowState): ShowState {
  // The index starts at 0 and the titles at 1: version-more-0 is Harbour Song 1.
  const more = Array.from({ length: MORE_SONGS }, (_, index) => ({
    id: `version-more-${index}`,
    title: `Harbour Song ${index + 1}`,
    artist: 'Kestrel Avenue Choir',
    rating: 'clean' as const,
  }));
  return { ...show, versions: [...show.versions, ...more] };
}
