import { isDeepStrictEqual } from 'node:util';
import { type BumperInfo, bumpers } from '../../bridges/bumpers.ts';
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { BumperEvent } from '../../bridges/display-sounds.ts';
import { sentenceOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { AutomaticBumper } from './automatic-bumper.ts';
import { BumperController, STOPPED } from './bumper-controller.ts';
import { type BumperFile, BumperList, builtInBumpers, bumperListOf } from './bumper-list.ts';
import { BumperDisplayOutput } from './bumper-output.ts';
import { createBumperServer } from './serve-bumper.ts';

/** Music between the songs. */
export interface BumperMusic {
  /** Reads the host's own tracks. From here on the singer display gets its music. */
  open(): void;
  readonly info: BumperInfo;
  readonly outputAvailable: boolean;
  /** False silences bumper music and resolves when it has stopped; true starts nothing. */
  setOutputAvailable(available: boolean): Promise<void>;
  /** Null: nothing plays. */
  readonly playing: { readonly builtIn: boolean } | null;
  /** Bumper music is about to begin, and a song has to wait for it: not when the host's Play has made it needless. */
  readonly starting: boolean;
  /**
   * For the host, who may want to talk to the room: it doesn't come back by itself before another song has ended. Resolves
   * when the output is silent.
   */
  stop(): Promise<void>;
  /** Like `stop`, and nothing plays again until `karaokeEnded`. */
  karaokeStarting(): Promise<void>;
  /** No song is active any more. */
  karaokeEnded(): void;
  /** The singer display's page listens. */
  displayReady(): void;
  /** The singer display's page is gone. */
  displayClosed(): void;
  /** What the page answers to a command, unparsed. */
  hearAnswer(answer: unknown): void;
  /** What happened to a track on the page. */
  follow(event: BumperEvent): void;
  /** The music that may greet the guests after the start of the application; at most once a run. */
  startAtLaunch(): Promise<void>;
  skipLaunch(): void;
  /** A song ended by itself or was skipped: music may follow as soon as `songSilenced` names it. */
  songEnded(generation: string): void;
  songSilenced(generation: string): void;
  /** The next song could not start, and the room is silent: music may play until one can, unless the host has stopped it. */
  bridgeWait(): void;
  /**
   * The host wants the show to go on: music may come back before another song has ended, also when he had stopped it, or
   * its output had failed.
   */
  switchOn(): void;
  /** What has not started by itself yet doesn't start any more. */
  cancelAutomatic(): void;
  /** The host wants this track. Fails with its sentence. */
  play(trackId: unknown): Promise<void>;
  /** Fails with a sentence for those that could not be added; the others are. */
  add(paths: readonly string[]): Promise<void>;
  remove(trackId: unknown): Promise<void>;
  /** Fails with its sentence when this run has no bumper music. */
  check(): void;
  /** Shown beside the bumper controls; empty: none. */
  showError(message: string): void;
  /** Tells the host window. */
  publish(): void;
  shutdown(): void;
}

const BUSY = 'Bumper music is unavailable while a song or the YouTube player is active.';
const UNAVAILABLE = 'Bumper music is unavailable.';

export function createBumperMusic(
  running: Running,
  services: Uses<'showAutomation' | 'underWay' | 'youtubePlayer'>,
): BumperMusic {
  let builtIn: readonly BumperFile[] = [];
  /** Null: the host's list can't be read, and stays as it is. */
  let ownBumpers: BumperList | null = null;
  let error = '';
  /** While a track starts: whether it is still wanted. */
  let starting: (() => boolean) | null = null;
  /** The room waits for music, and another start has yet to end. */
  let isBridgeDue = false;
  let isSwitchedOff = false;
  let mayGreet = true;
  let isGreeting = false;
  let published: BumperInfo | null = null;

  const playable = () => {
    const own = ownBumpers?.tracks ?? [];
    return running.settings.includeBuiltInBumpers ? [...builtIn, ...own] : own;
  };
  const output = new BumperDisplayOutput(
    (command) => {
      if (!running.displayReady) throw new Refusal('Open the singer display first.');
      running.tellSingerDisplay(displayBridge.onBumperCommand, command);
    },
    () => running.settings,
  );
  const controller = new BumperController({ output, tracks: playable, publish: () => publish() });

  const info = (): BumperInfo => ({
    tracks: [
      ...builtIn.map(({ id, name }) => ({ id, name, builtIn: true })),
      ...(ownBumpers?.tracks ?? []).map(({ id, name }) => ({ id, name, builtIn: false })),
    ],
    status: controller.state,
    outputReady: ownBumpers !== null && controller.outputAvailable && running.displayReady,
    karaokeActive: running.state.playback !== null || services.underWay.has('playbackTransition'),
    error,
  });

  const publish = () => {
    if (running.shuttingDown) return;
    const current = info();
    // Asked for with every change of the show.
    if (isDeepStrictEqual(current, published)) return;
    published = current;
    running.tellHost(bumpers.onBumperState, current);
  };

  const showError = (message: string) => {
    error = message;
    publish();
  };

  /** `cause`: null when the sentence says it all. */
  const report = (cause: unknown, sentence: string) => {
    if (cause !== null && !(cause instanceof Refusal)) running.reportFault(cause);
    showError(sentenceOf(cause) || sentence);
  };

  const inBackground = (work: Promise<unknown>, sentence: string) => {
    work.catch((cause: unknown) => report(cause, sentence));
  };

  /** One start at a time, and never beside that of a song. */
  const begin = async <Result>(isWanted: () => boolean, start: () => Promise<Result>): Promise<Result> => {
    if (starting || services.youtubePlayer.isOpen || services.underWay.has('playbackTransition')) {
      throw new Refusal(BUSY);
    }
    starting = isWanted;
    error = '';
    try {
      return await start();
    } finally {
      starting = null;
      if (isBridgeDue) bridgeWait();
    }
  };

  const isInterlude = () => {
    const { autoBumper, pauseIntervalSeconds } = running.settings;
    if (!autoBumper || running.state.playback) return false;
    return pauseIntervalSeconds > 0 || services.showAutomation.waits;
  };

  const playAutomatic = () => controller.start(running.settings.autoBumperTrackId, false);

  const automatic = new AutomaticBumper({
    eligible() {
      const { settings, state, displayReady, shuttingDown } = running;
      const isWanted = isGreeting ? settings.bumperOnLaunch && state.playback?.status !== 'playing' : isInterlude();
      return (
        isWanted &&
        !shuttingDown &&
        displayReady &&
        controller.outputAvailable &&
        !services.underWay.has('playbackTransition') &&
        !services.youtubePlayer.isOpen &&
        playable().some(({ id }) => id === settings.autoBumperTrackId)
      );
    },
    start: (isValid) =>
      begin(isValid, async () => {
        const started = await playAutomatic().catch((cause: unknown) => {
          // Once more when the page, which may have stood still, has confirmed the silence: that lasts until somebody can sing.
          const isSilent = controller.state === STOPPED;
          if (!isSilent || !isValid() || !services.showAutomation.waits) throw cause;
          return playAutomatic();
        });
        if (!started || isValid()) return started;
        await controller.stop();
        return false;
      }),
    report,
  });

  const bridgeWait = () => {
    if (isSwitchedOff) return;
    isBridgeDue = starting !== null;
    if (!isBridgeDue && !controller.isWanted) void automatic.startIdle();
  };

  return {
    open() {
      try {
        ownBumpers = new BumperList(bumperListOf(running.profileFolder));
        builtIn = builtInBumpers(running.application.facts.resourcesFolder);
      } catch (cause) {
        report(cause, UNAVAILABLE);
      }
      const current = () => {
        const { generation, trackId } = controller.state;
        const track = playable().find(({ id }) => id === trackId);
        return generation !== null && track ? { generation, track } : null;
      };
      running.desktop.serveMedia('bumper', createBumperServer(current, running.reportFault));
    },
    get info() {
      return info();
    },
    get outputAvailable() {
      return controller.outputAvailable;
    },
    setOutputAvailable: (available) => controller.setOutputAvailable(available),
    get playing() {
      const { status, trackId } = controller.state;
      return status === 'stopped' ? null : { builtIn: builtIn.some(({ id }) => id === trackId) };
    },
    get starting() {
      return starting?.() ?? false;
    },
    stop() {
      isSwitchedOff = true;
      return controller.stop();
    },
    karaokeStarting: () => controller.karaokeStarting(),
    karaokeEnded: () => controller.karaokeEnded(),
    displayReady: () => output.displayReady(),
    displayClosed() {
      const wasHeard = controller.state !== STOPPED;
      output.displayDestroyed();
      inBackground(controller.setOutputAvailable(false), UNAVAILABLE);
      if (wasHeard) showError('The singer display closed.');
    },
    hearAnswer: output.hear,
    follow({ type, generation }) {
      if (type === 'ended') return inBackground(controller.ended(generation), 'Bumper music could not start.');
      if (generation !== controller.state.generation) return;
      services.showAutomation.interruptAdvance('The bumper music could not play on.');
      automatic.cancel();
      showError('Bumper audio could not play or its output changed. Check the output and try again.');
      inBackground(controller.setOutputAvailable(false), UNAVAILABLE);
    },
    async startAtLaunch() {
      const { settings, state, displayReady, shuttingDown } = running;
      if (!mayGreet || !displayReady || shuttingDown || settings.hostSetupPending) return;
      mayGreet = false;
      if (!settings.bumperOnLaunch || state.playback?.status === 'playing') return;
      isGreeting = true;
      try {
        await automatic.startIdle();
      } finally {
        isGreeting = false;
      }
    },
    skipLaunch() {
      mayGreet = false;
    },
    songEnded(generation) {
      isSwitchedOff = false;
      automatic.arm(generation);
    },
    songSilenced: (generation) => void automatic.songSilenced(generation),
    bridgeWait,
    switchOn() {
      isSwitchedOff = false;
      void controller.setOutputAvailable(true);
    },
    cancelAutomatic() {
      isBridgeDue = false;
      automatic.cancel();
    },
    async play(trackId) {
      const isSongActive = () => running.state.playback !== null || services.underWay.has('playbackTransition');
      if (!ownBumpers || typeof trackId !== 'string' || isSongActive()) throw new Refusal(BUSY);
      await running.ensureSingerDisplayReady(false);
      if (isSongActive()) throw new Refusal(BUSY);
      await begin(
        () => true,
        async () => {
          isSwitchedOff = false;
          await controller.setOutputAvailable(true);
          if (!(await controller.start(trackId, true))) throw new Refusal('Could not start bumper music.');
        },
      );
      publish();
    },
    async add(paths) {
      const refusals: string[] = [];
      for (const path of paths) {
        await ownBumpers?.add(path).catch((cause: unknown) => {
          if (!(cause instanceof Refusal)) running.reportFault(cause);
          refusals.push(sentenceOf(cause) || 'The file could not be read.');
        });
      }
      publish();
      if (refusals.length > 0) throw new Refusal(`Some files could not be added: ${refusals.join(' ')}`);
    },
    async remove(trackId) {
      const tracks = ownBumpers;
      if (!tracks || typeof trackId !== 'string') throw new Refusal(UNAVAILABLE);
      if (tracks.tracks.some(({ id }) => id === trackId)) {
        await controller.removeTrack(trackId, () => tracks.remove(trackId));
      }
      publish();
    },
    check() {
      if (!ownBumpers) throw new Refusal(error || UNAVAILABLE);
    },
    showError,
    publish,
    shutdown() {
      automatic.close();
      controller.close().catch(running.reportFault);
    },
  };
}
