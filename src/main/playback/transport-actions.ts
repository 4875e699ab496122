import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { HostActionResult } from '../../bridges/show.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { failureAnswer, refused } from '../show/failure-answer.ts';
import { stageNextApproved } from '../show/stage-next.ts';
import type { ActiveSong } from './active-song.ts';
import { CANCELLED } from './host-transport.ts';
import { policyRefusal } from './playable.ts';
import type { PlaybackParts } from './playback-parts.ts';
import { insteadOfAutomation } from './show-automation.ts';
import { playNowRefusal } from './start-policy.ts';

const NEARLY_HERE_MS = 3000;

/** The transport controls, wherever they are pressed. */
export interface TransportActions {
  /**
   * `isAuthorized`: a remote controller may lose its right while this waits. The host's own window never does.
   * `meansPlay`: what the host has read on the button, whatever has happened since. Who means Play pauses no song, who
   * means Pause starts none. Null: the other of the two.
   */
  playPause(isAuthorized: () => boolean, meansPlay: boolean | null): Promise<HostActionResult>;
  /** Interrupts the song that plays. `song`: the id of a version, or what a page says of a song that was found. */
  playSongNow(song: string | object): Promise<HostActionResult>;
  restart(): Promise<HostActionResult>;
}

export function createTransportActions(
  running: Running,
  services: Uses<
    | 'bumperMusic'
    | 'executeHostCommand'
    | 'foundSongs'
    | 'playbackStart'
    | 'playbackTimeline'
    | 'preparation'
    | 'showAutomation'
    | 'songSources'
    | 'underWay'
  >,
  { song, fences, intents, transport }: PlaybackParts,
): TransportActions {
  /** How often a song was to be played at once: only the last wish may still be waited for. */
  let wishes = 0;

  /**
   * Waits until the singer display's page stands, and gives the end of its opening: a page that stands already gets ready
   * for the song while its window comes into sight.
   */
  const openSingerDisplay = async (isCurrent: () => boolean) => {
    const opening = fences.within(isCurrent, ({ wait }) => wait(running.ensureSingerDisplayReady(true)));
    // The song may be refused before.
    opening.catch(() => {});
    if (!running.displayReady) await opening;
    return { opening };
  };

  /**
   * The turn that all screens name as the next. Also when its file has vanished since then: the host hears so, and no other
   * song takes its place. Where they name nobody, whoever comes first is staged, and his start says what is in the way.
   */
  const stageNamedTurn = async (): Promise<HostActionResult> => {
    const { executeHostCommand, preparation, showAutomation } = services;
    const { state, settings, store } = running;
    const { missingSongs } = preparation;
    const isReady = (versionId: string) => !missingSongs.has(versionId);
    showAutomation.suspendStaging();
    try {
      const named = stageNextApproved(state, {
        settings,
        now: Date.now(),
        isReady,
        missingSongs,
        passedOver: new Set(),
      });
      if (named !== state) {
        store.save(named, [], null);
        running.install(named, []);
      }
      return named.stagedRequestId === null ? await executeHostCommand({ type: 'stage' }, true) : { ok: true };
    } finally {
      showAutomation.allowStaging();
    }
  };

  /** Stages where needed, opens the singer display and plays, unless the song changed while its page loaded. */
  const playNext = async (recovery: ActiveSong['recovery'], isCurrent: () => boolean): Promise<HostActionResult> => {
    if (!running.state.playback) {
      const staged = await stageNamedTurn();
      if (!staged.ok) return staged;
      if (!isCurrent()) return CANCELLED;
    }
    const { playback, stagedRequestId } = running.state;
    const command = playback ? ({ type: 'resume' } as const) : ({ type: 'start', generationId: randomUUID() } as const);
    const intent = playback ? null : intents.capture();
    const refusal = policyRefusal(running, command, stagedRequestId);
    if (refusal !== null) return refused(refusal);

    const { opening } = await openSingerDisplay(isCurrent);
    const now = running.state.playback;
    const isSame = playback
      ? now?.generationId === playback.generationId && now.status === 'paused'
      : intents.isCurrent(intent);
    if (!isSame) {
      return refused('The selected track changed while opening the player. Review the queue and press Play again.');
    }
    const { playbackStart } = services;
    return playbackStart.play({ command, recovery, opening, transportCurrent: isCurrent, automaticCurrent: null });
  };

  const playNow = (versionId: string): Promise<HostActionResult> | HostActionResult => {
    const command = { type: 'playNow', versionId, requestId: randomUUID(), generationId: randomUUID() } as const;
    const refusal = policyRefusal(running, command, null);
    if (refusal !== null) return refused(refusal);
    if (!services.preparation.isHere(versionId)) return refused('Prepare or relink this song before playing it now.');

    const { showId, hostEpoch, playback } = running.state;
    const start = async (isTransportCurrent: () => boolean) => {
      const isCurrent = () =>
        isTransportCurrent() &&
        !running.shuttingDown &&
        running.state.showId === showId &&
        running.state.hostEpoch === hostEpoch &&
        running.state.playback?.generationId === playback?.generationId;
      const { opening } = await openSingerDisplay(isCurrent);
      return services.playbackStart.play({
        command,
        recovery: null,
        opening,
        transportCurrent: isCurrent,
        automaticCurrent: null,
      });
    };
    return insteadOfAutomation(services, () => transport.run('playNow', start));
  };

  /** A song that isn't here is waited for a moment, unless the host goes on with something else. */
  const prepareAndPlay = async (version: LibraryVersion): Promise<HostActionResult> => {
    const { preparation, underWay } = services;
    const { id: versionId } = version;
    wishes += 1;
    const wish = wishes;
    if (preparation.isHere(versionId) || preparation.prepare(version) === null) return playNow(versionId);
    const { state } = running;
    const later = 'Preparing this song. Choose Play Song Now again when it is ready.';
    if (state.playback) return { ok: true, versionId, notice: later };

    const isTransportCurrent = transport.capture();
    const isIdle = await Promise.race([
      preparation.idle(version).then(() => true),
      wait(NEARLY_HERE_MS, false, { ref: false }),
    ]);
    const isWished = wish === wishes && running.state === state && isTransportCurrent();
    if (!isWished || running.shuttingDown || underWay.has('sessionChoice')) {
      return { ok: true, versionId, notice: 'Song saved to the library. Choose Play Song Now again to start it.' };
    }
    if (!isIdle) return { ok: true, versionId, notice: later };
    if (preparation.isHere(versionId)) return playNow(versionId);
    const failure = 'This song could not be prepared. Check its source connection, then try Play Song Now again.';
    return { ...refused(failure), versionId };
  };

  /** A song that was found comes into the library, unless the host has the very recording: that is played then. */
  const takeIn = (wanted: string | object): { readonly version: LibraryVersion; readonly local: string | null } => {
    const { foundSongs, songSources } = services;
    const { state, settings, store } = running;
    const { version, added } =
      typeof wanted === 'string'
        ? { version: byId.find(state.versions, wanted), added: null }
        : foundSongs.resolve(wanted);
    const refusal = version && !added ? playNowRefusal(state, settings, version.id) : null;
    if (!version || refusal !== null) {
      throw new Refusal(refusal ?? 'The song is unavailable under the current show policy.');
    }
    const local = songSources.localRecordingFor(version, state) ?? null;
    if (local === null && added) {
      store.save(added, [], null);
      running.install(added, [{ type: 'addVersion', version }]);
    }
    return { version, local };
  };

  return {
    async playPause(isAuthorized, meansPlay) {
      services.showAutomation.allowStaging();
      const { recovery } = song;
      const seen = running.state.playback;
      const press = async (isTransportCurrent: () => boolean): Promise<HostActionResult> => {
        const isCurrent = () => isAuthorized() && isTransportCurrent();
        if (!isCurrent()) return CANCELLED;
        if (running.shuttingDown) return refused('The application is closing.');
        if (services.underWay.has('seek')) return refused('Wait for the current seek to finish.');
        const { playback } = running.state;
        if (meansPlay ?? seen?.status !== 'playing') {
          return playback?.status === 'playing' ? { ok: true } : playNext(recovery, isCurrent);
        }
        if (playback?.generationId !== seen?.generationId) {
          return refused('The active song changed. Review the player and try again.');
        }
        return playback?.status === 'playing' ? services.executeHostCommand({ type: 'pause' }, true) : { ok: true };
      };
      return insteadOfAutomation(services, () => transport.run('playPause', press));
    },

    async playSongNow(wanted) {
      const { underWay } = services;
      const isBusy = underWay.has('restart', 'sessionChoice', 'playbackTransition', 'transportAction', 'seek');
      if (running.shuttingDown || isBusy) return refused('Wait for the current show or playback action to finish.');
      try {
        const { version, local } = takeIn(wanted);
        return await (local === null ? prepareAndPlay(version) : playNow(local));
      } catch (error) {
        return failureAnswer(error, 'The song could not be prepared.', running.reportFault);
      }
    },

    async restart() {
      const { recovery } = song;
      return transport.run('restart', async (isCurrent) => {
        const { playbackStart, playbackTimeline, underWay } = services;
        if (running.shuttingDown || underWay.has('playbackTransition') || !running.displayReady) {
          return refused('The singer player is not ready. Open it and resume the song before restarting.');
        }
        const generation = running.state.playback?.generationId;
        if (generation === undefined) return refused('There is no active song to restart.');
        const sought = await fences.within(isCurrent, ({ wait }) =>
          wait(playbackTimeline.seek({ generation, position: 0 })),
        );
        if (!sought.ok) return sought;
        const { playback } = running.state;
        if (playback?.generationId !== generation) {
          return refused('The active song changed. Review the player before restarting.');
        }
        if (playback.status === 'playing') return { ok: true };
        return playbackStart.play({
          command: { type: 'resume' },
          recovery,
          opening: null,
          transportCurrent: isCurrent,
          automaticCurrent: null,
        });
      });
    },
  };
}
