/*
 * Wires the display page together: it builds the screen, the song player, the bumper player and
 * the applause mixer, and passes what comes in through `qmrDisplay` on to them.
 * `applyDisplayState` spreads each new state over these parts and keeps the shortcuts and the
 * output, because the handlers for keys and device changes aren't given them. The page reports
 * itself ready last, after its listeners are in place and the look for outputs has settled.
 */
import '@fontsource-variable/nunito-sans';
import '../tokens.css';
import './display.css';
import '../window-bridges.ts';
import type { DisplayState } from '../../../src/bridges/display-state.ts';
import { DEFAULT_SHORTCUTS } from '../../../src/domain/settings/shortcuts.ts';
import { beforeAbort } from '../../../src/shared/before-abort.ts';
import { pageOfKey } from '../components/queue-pages.ts';
import { hearRoomSilence } from '../components/room-silence.ts';
import { createApplauseMixer } from './applause-mixer.ts';
import { APPLAUSE_RECORDINGS } from './applause-recordings.ts';
import { createBumperPlayer } from './bumper-player.ts';
import { actionOfDisplayKey } from './display-keys.ts';
import { createDisplayScreen } from './display-screen.ts';
import { keepSoundAwake } from './keep-sound-awake.ts';
import { picturePage } from './page-picture.ts';
import { noteMovedStream } from './return-to-output.ts';
import { createSongPlayer } from './song-player.ts';
import { watchOutputs } from './watch-outputs.ts';

/**
 * Time limit for the first look at the outputs, so that a list that is slow to come can't hold
 * `ready` back for good.
 */
const LONGEST_LOOK_MS = 4_000;

const screen = createDisplayScreen(qmrDisplay.photoResult);
const player = createSongPlayer(screen.videoArea, qmrDisplay.event);
const bumper = createBumperPlayer(qmrDisplay.bumperAck, qmrDisplay.bumperEvent);
const applause = createApplauseMixer(APPLAUSE_RECORDINGS);
const keepAwake = keepSoundAwake();
let shortcutBindings = DEFAULT_SHORTCUTS;
let outputId = '';

function applyDisplayState(state: DisplayState): void {
  shortcutBindings = state.shortcuts;
  bumper.setVolume(state.bumperVolume);
  applause.setVolume(state.applauseVolume);
  // The song doesn't wait for what stands over it.
  player.applyPlayback(state.playback, state.adjustment);
  // Kept for `handleOutputChange`, which compares later device changes with the output of the
  // latest state.
  outputId = state.outputId;
  keepAwake(outputId);
  screen.apply(state);
}

/**
 * Song and bumper are judged by `outputId`, the applause by its own output, so one change may stop
 * the one and leave the other alone. `isAffected` goes before `hasCome`: a return is tried just
 * for sound whose output isn't affected.
 */
function handleOutputChange(isAffected: (outputId: string) => boolean, hasCome: boolean): void {
  if (hasCome) noteMovedStream();
  if (isAffected(outputId)) {
    // Before the music tells that it failed: this is why.
    qmrDisplay.bumperDeviceChange();
    bumper.muteForOutputChange();
    player.reportOutputError('Audio devices changed. Check the output in Preferences, then resume when ready.');
  } else if (hasCome) {
    player.returnToOutput();
    bumper.returnToOutput();
  }
  // One returns after the other, and the song comes first.
  if (isAffected(applause.outputId)) {
    applause.stop();
    screen.applause.clear();
  } else if (hasCome) void applause.returnToOutput();
}

function handleDisplayKeydown(event: KeyboardEvent): void {
  // An arrow goes to the pages first. It can still be a shortcut when `turnPage` returns false, so
  // one press never does both.
  const direction = event.key.startsWith('Arrow') ? pageOfKey(event) : null;
  const isTurned = direction !== null && screen.turnPage(direction);
  const action = isTurned ? null : actionOfDisplayKey(event, shortcutBindings);
  if (isTurned || action) event.preventDefault();
  if (action) qmrDisplay.shortcut(action);
}

qmrDisplay.onBumperCommand((command) => {
  // The bumper may have another output than the songs, and that one has to be awake before
  // `handle` starts it. The next display state takes the tone back to `outputId`.
  if (command.action === 'start') keepAwake(command.deviceId);
  bumper.handle(command);
});
qmrDisplay.onApplause(async (request) => qmrDisplay.applauseResult(await applause.play(request)));
qmrDisplay.onApplauseCommitted(screen.applause.show);
qmrDisplay.onPhoto(screen.showPhoto);
qmrDisplay.onPicture(async (request) => qmrDisplay.pictureResult(await picturePage(request)));
qmrDisplay.onQueuePage(screen.turnPage);
qmrDisplay.onSeek(player.handleDisplaySeek);
qmrDisplay.onEarlySong(player.loadEarly);
qmrDisplay.onOutputRecovery(player.handleOutputRecovery);
qmrDisplay.onFileReturn(player.handleFileReturn);
hearRoomSilence((silenced) => {
  player.silence(silenced !== 'nothing');
  bumper.silence(silenced === 'everything');
});
const outputsAreKnown = watchOutputs(handleOutputChange);
addEventListener('keydown', handleDisplayKeydown);
qmrDisplay.subscribe(applyDisplayState);
// What sounds sooner would play on elsewhere when its output goes. A show goes on without the list, too.
const beReady = () => qmrDisplay.ready();
beforeAbort(outputsAreKnown, AbortSignal.timeout(LONGEST_LOOK_MS)).then(beReady, beReady);
