import { randomUUID } from 'node:crypto';
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { OutputRecovery } from '../../bridges/display-event.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import type { CommandOf } from '../../domain/show/commands.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { CommandOutcome, ShowState } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { beforeAbort } from '../../shared/before-abort.ts';
import { Refusal } from '../../shared/refusal.ts';
import { queueOnSingerDisplay } from '../displays/queue-view.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import { fingerprintPlaybackMedia, isPassingFailure } from '../media/fingerprint-media.ts';
import { mediaVerificationDetail } from '../media/media-failure-details.ts';
import type { MediaIdentity } from '../media/media-identity.ts';
import { mediaIdentityMatches } from '../media/verified-media-file.ts';
import { NoConnection, PassingTrouble } from '../preparation/preparation-queue.ts';
import { DriveHangs } from '../preparation/song-preparation.ts';
import { type PlayingRight, StillComing } from '../preparation/song-supplier.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { failureAnswer, refused } from '../show/failure-answer.ts';
import { type Selection, selectionOf } from '../show/song-media.ts';
import type { MediaRow } from '../store/media-rows.ts';
import { certifies } from './active-song.ts';
import type { Fence } from './fences.ts';
import { CANCELLED } from './host-transport.ts';
import { pauseForOutputLoss } from './output-loss.ts';
import { playableRefusal, policyRefusal } from './playable.ts';
import type { PlaybackParts } from './playback-parts.ts';
import { insteadOfAutomation } from './show-automation.ts';

/** Everything that makes the singer display play. */
export type PlayCommand =
  { readonly type: 'start'; readonly generationId: string } | { readonly type: 'resume' } | CommandOf<'playNow'>;

export interface PlayWish {
  readonly command: PlayCommand;
  /** The failure of the sound output that the host saw when he pressed Play; null: none. */
  readonly recovery: OutputRecovery | null;
  /** The singer display comes into sight for this song, which waits for it; null: it is left as it is. */
  readonly opening: Promise<void> | null;
  /** Holds while the transport action that asks still counts; null: none does. */
  readonly transportCurrent: (() => boolean) | null;
  /** Holds while the show wants to go on by itself; null: the host asks. */
  readonly automaticCurrent: (() => boolean) | null;
}

/** Starting and resuming songs: one transition at a time. */
export interface PlaybackStart {
  play(wish: PlayWish): Promise<HostActionResult>;
  start(): Promise<HostActionResult>;
  resume(): Promise<HostActionResult>;
  /** A start that still waits gives up. */
  cancelPending(): void;
  /** No song is active any more: what was granted for it no longer holds. */
  songEnded(): void;
  shutdown(): void;
}

/** Of the service, when nobody waits at the host window: two that hang keep the room in silence for 15 s at most. */
const LONGEST_ANSWER_MS = 7_000;
/** The same for the host, who has pressed Play: it may have to let his account in first. */
const LONGEST_ANSWER_TO_HOST_MS = 15_000;
/** Nothing of the song's file has come for so long: the others need not wait for its drive. */
const LONGEST_HANGING_MS = 20_000;
/** The same for the host: he reads why, and may look at the drive. */
const LONGEST_HANGING_FOR_HOST_MS = 10_000;
/** The same while another file still hangs: several songs may lie on that drive, and the room waits in silence. */
const LONGEST_AFTER_ANOTHER_MS = 5_000;
/** With each file that hangs it is less, but a drive that is well has said something by then. */
const SHORTEST_HANGING_MS = 2_000;
const COULD_NOT_START = 'The song could not start.';
const FILE_CHANGED = 'The song file has changed since import. Relink the original file before playing.';
const VIDEO_CHANGED =
  'The saved video has changed. Choose Download Video / Retry in Song Library, and press Play when it’s ready.';
const RECORDING_CHANGED =
  'The saved recording has changed. Choose Prepare Song / Retry in Song Library, and press Play when it’s ready.';
const CHANGED = 'The song file changed during verification. Check or relink the original file.';

interface CheckedSong {
  readonly selection: Selection;
  readonly right: PlayingRight | null;
  readonly media: MediaRow;
  readonly identity: MediaIdentity;
  /** The generation under which the singer display has loaded it; null: it hasn't. */
  readonly loaded: string | null;
}

interface FileFence extends Fence {
  /** Something of the file has come. From the first call on its drive is waited for, until all of it has. */
  isRead(isWhole?: boolean): void;
}

/**
 * Starts and resumes songs. Checking a file takes its time, and the show goes on meanwhile: whatever was looked at
 * before a wait is looked at again after it, and the command comes last. Each wait stands within the wish's fence.
 */
export function createPlaybackStart(
  running: Running,
  services: Uses<'bumperMusic' | 'preparation' | 'showAutomation' | 'underWay' | 'youtubePlayer'>,
  { song, fences, intents, transport, checkFile, earlyLoading }: PlaybackParts,
): PlaybackStart {
  /** All that must not move between the wish and the first sound. */
  const captureFences = ({ command, transportCurrent, automaticCurrent }: PlayWish) => {
    const isTransportCurrent = transportCurrent ?? transport.capture();
    const intent = command.type === 'start' ? intents.capture() : null;
    return () =>
      isTransportCurrent() && (automaticCurrent?.() ?? true) && (command.type !== 'start' || intents.isCurrent(intent));
  };

  /** So many files were given up and still hang. */
  let hangingFiles = 0;
  const giveUp = (awaited: Promise<unknown>, { automaticCurrent }: PlayWish) => {
    // He may press Play for the same song again and again.
    if (!automaticCurrent && hangingFiles > 0) return new DriveHangs(awaited);
    hangingFiles += 1;
    const answered = () => {
      hangingFiles -= 1;
    };
    awaited.then(answered, answered);
    return new DriveHangs(awaited);
  };

  const longestHanging = ({ automaticCurrent }: PlayWish): number => {
    if (hangingFiles === 0) return automaticCurrent ? LONGEST_HANGING_MS : LONGEST_HANGING_FOR_HOST_MS;
    return Math.max(LONGEST_AFTER_ANOTHER_MS / hangingFiles, SHORTEST_HANGING_MS);
  };

  /**
   * Gives up when nothing of the file comes any more. Before that its service may be asked, which has a time of its own. The
   * song whose start fails here gives way to others.
   */
  const whileFileComes = async <Result>(
    wish: PlayWish,
    fence: Fence,
    work: (fence: FileFence) => Promise<Result>,
  ): Promise<Result> => {
    const hangs = new AbortController();
    let awaited: Promise<unknown> = Promise.resolve();
    const version = selectedVersion(running.state, wish.command);
    const longest = longestHanging(wish);
    let timer: NodeJS.Timeout | undefined;
    const isRead = (isWhole = false) => {
      if (isWhole) clearTimeout(timer);
      else timer?.refresh();
      timer = isWhole ? undefined : (timer ?? setTimeout(() => hangs.abort(giveUp(awaited, wish)), longest).unref());
    };
    try {
      return await work({
        signal: AbortSignal.any([fence.signal, hangs.signal]),
        check() {
          fence.check();
          hangs.signal.throwIfAborted();
        },
        wait(given) {
          awaited = given;
          timer?.refresh();
          return fence.wait(beforeAbort(given, hangs.signal));
        },
        isRead,
      });
    } catch (error) {
      fence.check();
      if (version) services.preparation.startRefused(version.id, error);
      throw error;
    } finally {
      clearTimeout(timer);
    }
  };

  /** Reads the whole file, except when the same song resumes and the file is still the one that was read. */
  const identityOf = async (media: MediaRow, isResuming: boolean, fence: FileFence): Promise<MediaIdentity | null> => {
    const { certificate } = song;
    if (isResuming && certifies(certificate, running.state.playback?.generationId, media)) {
      if (await fence.wait(mediaIdentityMatches(media.path, certificate.identity))) return certificate.identity;
    }
    const read: CheckSongFile = (path, signal) => checkFile(path, signal, fence.isRead);
    const { fingerprint, identity } = await fence.wait(fingerprintPlaybackMedia(media.path, fence.signal, read));
    return fingerprint === media.fingerprint ? identity : null;
  };

  /** Brings the song if it isn't here. Null: it may start; what its file lacks is found when it is read. */
  const preparing = (command: PlayCommand): HostActionResult | null => {
    const { preparation } = services;
    const version = selectedVersion(running.state, command);
    if (!version || preparation.isHere(version.id)) return null;
    const sentence = preparation.prepare(version);
    return sentence === null ? null : { ...refused(sentence), preparing: true };
  };

  /** Throws for the song's own sake, and answers with whatever else is in the way. */
  const check = async (wish: PlayWish, fence: FileFence): Promise<CheckedSong | HostActionResult> => {
    const { command, automaticCurrent } = wish;
    const version = selectedVersion(running.state, command);
    const signal = AbortSignal.any([fence.signal, AbortSignal.timeout(longestAnswer(wish))]);
    const right = version ? await fence.wait(services.preparation.authorise(version, signal, fence.isRead)) : null;
    fence.isRead();
    // Only now: a song may get another file while its service is asked.
    const selection = selectionOf(running.state, command);
    const media = selection && running.store.media(selection.versionId);
    if (!media) return refused('The source file is unavailable. Relink the song in Song Library.');
    const isResuming = command.type === 'resume';
    let identity: MediaIdentity | null;
    if (command.type !== 'resume' && !right?.recording) await fence.wait(earlyLoading.begin(media.path, fence.signal));
    try {
      identity = await identityOf(media, isResuming, fence);
    } catch (error) {
      fence.check();
      const Trouble = isPassingFailure(error) ? PassingTrouble : Refusal;
      return unreadable(new Trouble(mediaVerificationDetail(error, isResuming), { cause: error }), automaticCurrent);
    }
    if (!identity) throw new Refusal(changedSentence(version));
    const loaded = earlyLoading.checked(identity);
    if (running.shuttingDown || !(await fence.wait(mediaIdentityMatches(media.path, identity)))) {
      return unreadable(new PassingTrouble(CHANGED), automaticCurrent);
    }
    if (selectionOf(running.state, command)?.versionId !== selection.versionId) {
      return refused('The selected recording changed. Review the queue and press Play.');
    }
    const refusal = policyRefusal(running, command, selection.requestId);
    return refusal === null ? { selection, right, media, identity, loaded } : refused(refusal);
  };

  /** The displays hear of the song within the command, and show nothing that they have no right to. */
  const performWith = (right: PlayingRight | null, command: PlayCommand): CommandOutcome => {
    const before = song.right;
    song.right = right;
    let outcome: CommandOutcome | null = null;
    try {
      outcome = running.perform(command, 'host');
    } finally {
      if (!outcome?.ok) song.right = before;
    }
    if (outcome.ok) followRight(right);
    return outcome;
  };

  let endFollowing = new AbortController();
  /** Until the next one: a sign-in lasts for a night, and would keep the sound of each song that was sung with it. */
  const followRight = (right: PlayingRight | null) => {
    endFollowing.abort();
    endFollowing = new AbortController();
    const { signal } = endFollowing;
    right?.ended.addEventListener('abort', () => loseRight(right), { once: true, signal });
  };

  /** The host signed out, or into another account. */
  const loseRight = (right: PlayingRight) => {
    if (song.right !== right) return;
    pauseForOutputLoss(running);
    song.right = null;
    if (running.shuttingDown) return;
    running.publishDisplay();
    const { reason } = right.ended;
    if (reason instanceof Refusal) running.showNotice(reason.message, 'error');
  };

  /** Nothing else sounds any more: from here to the command there is only one short wait. */
  const playInSilence = async (wish: PlayWish, fence: Fence, checked: CheckedSong) => {
    const { command } = wish;
    const { selection, right, media, identity, loaded } = checked;
    const isUnchanged = await whileFileComes(wish, fence, ({ wait, isRead }) => {
      isRead();
      return wait(mediaIdentityMatches(media.path, identity));
    });
    if (!isUnchanged && wish.automaticCurrent) {
      services.preparation.startRefused(selection.versionId, new PassingTrouble(CHANGED));
    }
    if (running.shuttingDown) return refused('The application is closing.');
    const blocked = policyRefusal(running, command, selection.requestId);
    if (blocked !== null) return refused(blocked);
    const refusal = playableRefusal(running, services, command);
    if (refusal) return refusal;
    const known = running.store.media(selection.versionId);
    const isSameMedia = known?.path === media.path && known.fingerprint === media.fingerprint;
    if (!isUnchanged || !isSameMedia || selectionOf(running.state, command)?.versionId !== selection.versionId) {
      return refused(CHANGED);
    }

    right?.ended.throwIfAborted();
    if (command.type === 'resume' && song.recovery) {
      if (!isSameRecovery(wish.recovery, song.recovery)) {
        return refused('The audio output changed while checking the song. Check the output and press Play again.');
      }
      running.tellSingerDisplay(displayBridge.onOutputRecovery, song.recovery);
    }
    if (command.type === 'resume' && song.toldOfFailure !== null) {
      running.tellSingerDisplay(displayBridge.onFileReturn);
    }
    const isLoaded = loaded !== null && command.type !== 'resume';
    const outcome = performWith(right, isLoaded ? { ...command, generationId: loaded } : command);
    if (!outcome.ok) return refused(outcome.message);
    const { playback } = running.state;
    if (playback) {
      song.certificate = { ...media, generation: playback.generationId, identity };
      song.toldOfFailure = null;
      song.recovery = null;
    }
    return { ok: true } as const;
  };

  const transact = async (wish: PlayWish, fence: Fence): Promise<HostActionResult> => {
    const { bumperMusic } = services;
    const checked = await whileFileComes(wish, fence, (ownFence) => check(wish, ownFence));
    if ('ok' in checked) return checked;
    if (wish.opening) await fence.wait(wish.opening);
    if (!wish.automaticCurrent) await fence.wait(bumperMusic.setOutputAvailable(true));
    // On a full disk the music between songs plays on: else it would begin anew with each try.
    else if (wish.command.type === 'start') running.store.checkpoint(wish.command.generationId, 0);
    try {
      await fence.wait(bumperMusic.karaokeStarting());
      return await playInSilence(wish, fence, checked);
    } finally {
      if (!running.state.playback) bumperMusic.karaokeEnded();
    }
  };

  const begin = async (wish: PlayWish): Promise<HostActionResult> => {
    const { showAutomation, bumperMusic, underWay } = services;
    const { command, transportCurrent } = wish;
    const isCurrent = captureFences(wish);
    if (!isCurrent()) return CANCELLED;
    if (underWay.has('playbackTransition') || (underWay.has('transportAction') && !transportCurrent)) {
      return refused('Wait for the current playback transition to finish.');
    }
    const blocked = policyRefusal(running, command, null);
    if (blocked !== null) return refused(blocked);
    try {
      const answer = preparing(command);
      if (answer) return answer;
    } catch (error) {
      return failureAnswer(error, COULD_NOT_START, running.reportFault);
    }
    const refusal = playableRefusal(running, services, command);
    if (refusal) return refusal;

    /** The song that was waited for in vain. */
    let awaited: LibraryVersion | undefined;
    showAutomation.cancelBumper();
    const hadFullQueue = queueOnSingerDisplay(running, services);
    const endTransition = underWay.begin('playbackTransition');
    if (hadFullQueue) running.publishDisplay();
    bumperMusic.publish();
    try {
      return await fences.within(isCurrent, (fence) => {
        // A host who pressed Stop may press Play again at once.
        fence.signal.addEventListener('abort', endTransition);
        return transact(wish, fence);
      });
    } catch (error) {
      const answer = failureAnswer(error, COULD_NOT_START, running.reportFault);
      if (error instanceof StillComing) return { ...answer, preparing: true };
      const isSilent = error instanceof DriveHangs || error instanceof NoConnection;
      // Only after the transport controls others are called, and a paused song stays on stage.
      if (isSilent && transportCurrent && command.type === 'start') awaited = selectedVersion(running.state, command);
      return answer;
    } finally {
      earlyLoading.end();
      endTransition();
      if (hadFullQueue && !running.state.playback) running.publishDisplay();
      bumperMusic.publish();
      if (awaited) showAutomation.startAnother(awaited.id);
    }
  };

  const play = (wish: PlayWish) =>
    wish.automaticCurrent ? begin(wish) : insteadOfAutomation(services, () => begin(wish));

  const playForHost = (command: PlayWish['command']) =>
    play({ command, recovery: song.recovery, opening: null, transportCurrent: null, automaticCurrent: null });

  const songEnded = () => {
    song.certificate = null;
    song.right = null;
    song.recovery = null;
    followRight(null);
  };

  return {
    play,
    start: () => playForHost({ type: 'start', generationId: randomUUID() }),
    resume: () => playForHost({ type: 'resume' }),
    cancelPending: transport.cancel,
    songEnded,
    shutdown() {
      transport.cancel();
      songEnded();
    },
  };
}

const longestAnswer = ({ automaticCurrent }: PlayWish): number =>
  automaticCurrent ? LONGEST_ANSWER_MS : LONGEST_ANSWER_TO_HOST_MS;

function selectedVersion(state: ShowState, command: PlayCommand): LibraryVersion | undefined {
  const selection = selectionOf(state, command);
  return selection ? byId.find(state.versions, selection.versionId) : undefined;
}

/** Throws for a start by itself, so that others go first. The host reads why, and his next Play is the same singer's. */
function unreadable(trouble: Refusal, automaticCurrent: PlayWish['automaticCurrent']): HostActionResult {
  if (automaticCurrent) throw trouble;
  return refused(trouble.message);
}

/** Only the host's own songs have an original. What came from elsewhere comes anew, by what the song's menu offers. */
function changedSentence(version: LibraryVersion | undefined): string {
  if (!version?.source) return FILE_CHANGED;
  return version.source.provider === 'youtube' ? VIDEO_CHANGED : RECORDING_CHANGED;
}

function isSameRecovery(seen: OutputRecovery | null, current: OutputRecovery): boolean {
  return seen?.generation === current.generation && seen.revision === current.revision;
}
