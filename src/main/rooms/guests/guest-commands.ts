/*
 * Turns what a guest's phone sends into changes of the show and answers with a `GuestOutcome`. A
 * command passes `#commander` (session, then rate), is read by its form, and runs in `#once`,
 * which looks for a kept receipt before it does the work. Songs, withdrawals and availability end
 * in `GuestShow.apply`; missing songs go to the suggestions. Applause and photos go through
 * `#onceInRoom`, which waits for the audience first and keeps the answer afterwards. The identity
 * comes from the session, so a form can't name another singer.
 */
import { blacklistOf } from '../../../domain/show/allowed-versions.ts';
import type { CommandActor, LocalRecordingLookup } from '../../../domain/show/commands.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import type { SingerCommand } from '../../../domain/show/permitted.ts';
import { recordSuggestion } from '../../../domain/show/points/record-points.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import { normalizeMissingRequest } from '../../../domain/songs/missing-song.ts';
import { sourceForVersion, type VersionSourceId } from '../../../domain/songs/version-source.ts';
import { digestOf } from '../../../machine/secrets.ts';
import { isWireId } from '../../../remote/credentials.ts';
import type { GuestOutcome } from '../../../remote/guest-records.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { AudienceOutput } from '../../audience/audience-output.ts';
import type { AudienceRequest } from '../../audience/audience-requests.ts';
import type { GivenCommand } from '../../show/apply-commands.ts';
import { RequestRates } from '../https/request-rates.ts';
import { type AuthenticatedGuest, type GuestAccess, guestDenied } from './guest-access.ts';
import {
  type GuestCommand,
  readApplause,
  readAvailability,
  readMissingSong,
  readPhoto,
  readRequest,
  readWithdrawal,
} from './guest-command-forms.ts';
import { fingerprintOf, forPhones, type GuestReceipts } from './guest-receipts.ts';
import { type GuestChange, type GuestShow, withoutChange } from './guest-show.ts';
import type { GuestSuggestions } from './guest-suggestions.ts';
import type { RemoteCatalog } from './remote-catalog.ts';

/**
 * Some of these functions are taken out by destructuring and called without their object, so an
 * implementation must not rely on `this`.
 */
export interface GuestCommandPorts {
  readonly access: GuestAccess;
  readonly songs: Pick<RemoteCatalog, 'sources' | 'resolve'>;
  readonly suggestions: GuestSuggestions;
  readonly localRecordingFor: LocalRecordingLookup;
  /**
   * Called only for a song whose source is YouTube, and awaited.
   */
  readonly ownFilesChecked: (youtubeId: string) => Promise<void>;
  readonly audience: Pick<AudienceOutput, 'requestApplause' | 'requestPhoto'>;
  /** The host's list of missing songs grew. */
  readonly missingSongAdded: () => void;
}

/** Of one guest: each may change the show, which all windows then hear of. No phone of ours comes near. */
const COMMANDS_PER_MINUTE = 120;
/** Of one guest. Who joins anew may suggest so many again, and takes one more of the room's places for it. */
const MOST_UNANSWERED_SONGS = 20;
/**
 * The number is written out here and has to change together with `MOST_UNANSWERED_SONGS`.
 */
const UNANSWERED = 'The host hasn’t answered 20 of your missing-song requests yet. Please wait for an answer.';
/**
 * A song found by a search is added to the library in this name; only the request that follows it
 * is given as the singer.
 */
const CATALOG: CommandActor = { role: 'host', id: 'remote-catalog' };

/** What guests do to the show. Each command works once: whoever repeats it gets the first answer. */
export class GuestCommands {
  readonly #show: GuestShow;
  readonly #receipts: GuestReceipts;
  readonly #ports: GuestCommandPorts;
  /**
   * One count for a guest's commands of whatever kind, so applause uses up the same allowance as
   * requests.
   */
  readonly #rates = new RequestRates(COMMANDS_PER_MINUTE);

  constructor(show: GuestShow, receipts: GuestReceipts, ports: GuestCommandPorts) {
    this.#show = show;
    this.#receipts = receipts;
    this.#ports = ports;
  }

  /** Null: this guest gave no such command. */
  outcome(session: unknown, commandId: unknown, scope: string): GuestOutcome | null {
    // Asking for an outcome takes nothing from the guest's rate. The receipt is looked up under
    // the guest's own id, so nobody reads another guest's answer.
    const guest = this.#ports.access.authenticate(session, scope);
    if (!isWireId(commandId)) throw guestDenied();
    return this.#receipts.find(guest.id, commandId)?.outcome ?? null;
  }

  /**
   * Takes the same form as `submit`, but changes nothing in the show itself. The library is
   * searched first, then what the catalog resolves for this guest; an unknown song or one from
   * another source ends quietly.
   */
  async ownFilesChecked(session: unknown, given: unknown, scope: string): Promise<void> {
    const { access, songs, ownFilesChecked } = this.#ports;
    const guest = access.authenticate(session, scope);
    const { versionId } = readRequest(given);
    const state = this.#show.read();
    const song =
      byId.find(state.versions, versionId) ?? songs.resolve(versionId, guest.id, state, this.#show.settings)?.version;
    if (song?.source?.provider === 'youtube') await ownFilesChecked(song.source.videoId);
  }

  submit(session: unknown, given: unknown, scope: string): GuestOutcome {
    const guest = this.#commander(session, scope);
    const { versionId, ...command } = readRequest(given);
    // Here the content starts with no word for its kind, unlike the other commands. Changing its
    // parts or their order gives another fingerprint, so a repeat of a command already answered
    // would get COMMAND_ID_REUSED.
    return this.#once(guest, command.commandId, [...seenBy(command), versionId], () =>
      this.#request(guest, command, versionId),
    );
  }

  withdraw(session: unknown, given: unknown, scope: string): GuestOutcome {
    const guest = this.#commander(session, scope);
    const { requestId, ...command } = readWithdrawal(given);
    // The leading word keeps a withdrawal apart from other kinds of command under the same command
    // id.
    return this.#once(guest, command.commandId, ['withdraw', ...seenBy(command), requestId], () =>
      this.#show.apply([asSinger(guest, command, { type: 'withdrawRequest', requestId })], null),
    );
  }

  /** For 0 minutes: the guest is back. */
  setAvailability(session: unknown, given: unknown, scope: string): GuestOutcome {
    const guest = this.#commander(session, scope);
    const { minutes, ...command } = readAvailability(given);
    // The singer is the guest's own, not one from the form: a phone can set the availability of
    // nobody else.
    const { singerId } = guest;
    return this.#once(guest, command.commandId, ['availability', ...seenBy(command), minutes], () =>
      this.#show.apply([asSinger(guest, command, { type: 'setSingerAvailability', singerId, minutes })], null),
    );
  }

  /** Tells the host of a song that the library lacks. */
  submitMissing(session: unknown, given: unknown, scope: string): GuestOutcome {
    const guest = this.#commander(session, scope);
    const { commandId, title, artist } = readMissingSong(given);
    const { suggestions, missingSongAdded } = this.#ports;
    // What the phone saw of the show isn't part of the content and isn't checked: a missing song
    // may be reported from an outdated view.
    const outcome = this.#once(guest, commandId, ['missing-song', title, artist], () => {
      const state = this.#show.read();
      const { settings } = this.#show;
      const singer = byId.find(state.singers, guest.singerId)?.name;
      const song = normalizeMissingRequest({ singer, title, artist });
      // Thrown before a receipt is kept, so the command id stays unused. The two refusals below
      // are answers and are kept: repeating that id gives the same refusal even after the host has
      // answered some requests, and a new try needs a new id.
      if (song === null) throw guestDenied();
      if (blacklistOf(settings).isBlocked(song)) return refused(state, 'NOT_AVAILABLE', 'Song is not available');
      // Counted before the new song is added: with 19 unanswered it still goes in, with 20 it is
      // refused.
      if (suggestions.unanswered(guest) >= MOST_UNANSWERED_SONGS) return refused(state, 'LIMIT', UNANSWERED);
      suggestions.add(guest, song);
      const next = recordSuggestion(state, idOf('remote-missing', guest, commandId), guest.singerId, settings);
      return { answer: { ok: true, revision: next.revision }, next, commands: [] };
    });
    // Runs once the change is done, and again when a repeat gets a kept answer that was ok, so it
    // has to bear calls without a new song.
    if (outcome.ok) missingSongAdded();
    return outcome;
  }

  async applaud(session: unknown, given: unknown, scope: string): Promise<GuestOutcome> {
    const guest = this.#commander(session, scope);
    const command = readApplause(given);
    const { requestApplause } = this.#ports.audience;
    const request = this.#audienceRequest('remote', session, scope, guest, command);
    return this.#onceInRoom(guest, command.commandId, ['applause', ...seenBy(command)], () => requestApplause(request));
  }

  async submitPhoto(session: unknown, given: unknown, scope: string): Promise<GuestOutcome> {
    const guest = this.#commander(session, scope);
    const { dataUrl, ...command } = readPhoto(given);
    const { requestPhoto } = this.#ports.audience;
    const request = this.#audienceRequest('remote-photo', session, scope, guest, command);
    // The digest stands in for the picture in the content: another picture under the same command
    // id is noticed without putting the whole data URL into it.
    return this.#onceInRoom(guest, command.commandId, ['photo', ...seenBy(command), digestOf(dataUrl)], () =>
      requestPhoto(request, dataUrl),
    );
  }

  /** Who gives a command, and hasn't given too many. */
  #commander(session: unknown, scope: string): AuthenticatedGuest {
    // The session comes first because the rate is counted by guest id. Repeats of an answered
    // command count too, since receipts are looked up only later.
    const guest = this.#ports.access.authenticate(session, scope);
    if (!this.#rates.allows(guest.id, performance.now())) throw guestDenied();
    return guest;
  }

  /**
   * Runs inside `#once`. A song in the library is requested directly; one known only to the
   * catalog is resolved and, if new, added in the same change just before its request.
   */
  #request(guest: AuthenticatedGuest, command: GuestCommand, versionId: string): GuestChange<GuestOutcome> {
    const { songs, localRecordingFor } = this.#ports;
    const state = this.#show.read();
    const { settings } = this.#show;
    const offered = songs.sources();
    const isOffered = (source: VersionSourceId) =>
      settings.sourceVisibility[source] !== false && offered.includes(source);
    // Who saw another show is told so by its rules.
    const isCurrent =
      command.showId === state.showId &&
      command.hostEpoch === state.hostEpoch &&
      command.expectedRevision === state.revision;
    // With an outdated view neither this refusal nor the catalog applies. The request goes on with
    // the id as sent, and `apply` gets to judge its `expectedRevision`.
    const known = byId.find(state.versions, versionId);
    if (known && isCurrent && !isOffered(sourceForVersion(known))) {
      return refused(state, 'NOT_AVAILABLE', 'This source is unavailable in the host’s room.');
    }
    const found = !known && isCurrent ? songs.resolve(versionId, guest.id, state, settings) : null;
    const request = asSinger(guest, command, {
      type: 'request',
      requestId: idOf('remote', guest, command.commandId),
      singerId: guest.singerId,
      versionId: found?.version.id ?? versionId,
    });
    // While the host doesn't offer local files, the request is applied without a lookup for local
    // recordings.
    const localRecordings = isOffered('local') ? localRecordingFor : null;
    if (found === null || found.existing) return this.#show.apply([request], localRecordings);
    const addition: GivenCommand = {
      commandId: idOf('remote-catalog', guest, command.commandId),
      actor: CATALOG,
      command: { type: 'addVersion', version: found.version },
    };
    // The addition comes first and raises the revision by one, so the request must expect the next
    // one: in a show at revision 7 it expects 8. With the phone's own 7 it would seem outdated
    // because of our addition.
    return this.#show.apply([addition, { ...request, expectedRevision: state.revision + 1 }], localRecordings);
  }

  /** `work` runs unless the command was answered before; its answer and all that it changes are committed together. */
  #once(
    guest: AuthenticatedGuest,
    commandId: string,
    content: readonly (string | number)[],
    work: () => GuestChange<GuestOutcome>,
  ): GuestOutcome {
    // Computed from the content alone; the command id and the guest are the key under which the
    // receipt is found.
    const fingerprint = fingerprintOf(content);
    return this.#show.change(() => {
      const known = this.#answered(guest, commandId, fingerprint);
      if (known !== null) return withoutChange(known);
      const change = work();
      // Brought into the form for phones before it is kept, so that the first answer and a later
      // repeat are the same. If `work` throws, neither this nor the receipt is reached.
      const answer = forPhones(change.answer);
      this.#receipts.keep(guest.id, commandId, fingerprint, answer);
      return { ...change, answer };
    });
  }

  /** For what takes its time until the room hears or sees it, and saves the show itself. */
  async #onceInRoom(
    guest: AuthenticatedGuest,
    commandId: string,
    content: readonly (string | number)[],
    perform: () => Promise<GuestOutcome>,
  ): Promise<GuestOutcome> {
    // Looked up before `perform`, so that a repeat doesn't make the room clap or show a photo
    // again. If `perform` fails, no receipt is kept and the same id may be tried again.
    const known = this.#answered(guest, commandId, fingerprintOf(content));
    if (known !== null) return known;
    const outcome = await perform();
    // Looks for a receipt once more: if one was kept under this id during the wait, its answer is
    // given instead of this outcome.
    return this.#once(guest, commandId, content, () => withoutChange(outcome));
  }

  /**
   * Null means that the command is new. The same content gives the first answer; other content
   * gives a refusal that isn't kept, so the first receipt stays as it was.
   */
  #answered(guest: AuthenticatedGuest, commandId: string, fingerprint: string): GuestOutcome | null {
    const receipt = this.#receipts.find(guest.id, commandId);
    if (receipt === null || receipt.fingerprint === fingerprint) return receipt?.outcome ?? null;
    return refused(this.#show.read(), 'COMMAND_ID_REUSED', 'Command ID was reused with different content').answer;
  }

  #audienceRequest(
    kind: string,
    session: unknown,
    scope: string,
    guest: AuthenticatedGuest,
    command: GuestCommand,
  ): AudienceRequest {
    return {
      ...command,
      commandId: idOf(kind, guest, command.commandId),
      actor: { role: 'singer', id: guest.singerId },
      // Asked anew at each call, because a session may end while the request waits. The id is
      // compared too: the session must still be that of the same guest.
      stillAuthorized: () => {
        try {
          return this.#ports.access.authenticate(session, scope).id === guest.id;
        } catch (error) {
          // Only a refusal means no. Another error is passed on, so that a failure isn't taken for
          // a guest who has lost access.
          if (error instanceof Refusal) return false;
          throw error;
        }
      },
    };
  }
}

/** Of what a guest's command becomes in the show. */
function idOf(kind: string, guest: AuthenticatedGuest, commandId: string): string {
  // For example `remote-guest-ana-c1`. The guest's id keeps equal command ids of two phones apart;
  // the kind keeps apart the addition and the request that come from one command.
  return `${kind}-${guest.id}-${commandId}`;
}

function asSinger(guest: AuthenticatedGuest, given: GuestCommand, command: SingerCommand): GivenCommand {
  // The id and the actor come after the spread and so replace whatever the form carried under
  // those names.
  return {
    ...given,
    commandId: idOf('remote', guest, given.commandId),
    actor: { role: 'singer', id: guest.singerId },
    command,
  };
}

/**
 * As part of the content, these make a command sent again under its old id but with a newer
 * revision count as different.
 */
function seenBy({ showId, hostEpoch, expectedRevision }: GuestCommand): readonly (string | number)[] {
  return [showId, hostEpoch, expectedRevision];
}

/**
 * Carries the revision of the show as it stands, since a refusal doesn't move it.
 */
function refused({ revision }: ShowState, code: string, message: string): GuestChange<GuestOutcome> {
  return withoutChange({ ok: false, code, message, revision });
}
