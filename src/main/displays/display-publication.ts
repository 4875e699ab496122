/*
 * Gathers playback, queue, coming singers, volumes and look into one state and sends it to the
 * singer display's page when that page is ready. The same call also brings the vocal mix, the
 * track adjustments, the queue display and the menu up to date, in a fixed order. What plays and
 * what is shown are separate: playback in the running state can go on while the page gets null.
 * The look is computed on its own, as the queue display sends it along with its queue.
 */
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { DisplayLook, DisplayPlayback, DisplayState } from '../../bridges/display-state.ts';
import type { Settings, SingerBranding } from '../../domain/settings/settings.ts';
import { resolveMelvaneTheme } from '../../domain/settings/workspace.ts';
import { comingUp } from '../../domain/show/coming-up.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { backdropAddress } from '../playback/serve-backdrop.ts';
import { songAddress } from '../playback/serve-song.ts';
import { stemAddress } from '../playback/serve-stem.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { activeRequest, singersOf } from '../show/song-media.ts';
import { createQueueView, queueOnSingerDisplay } from './queue-view.ts';

const NEXT_SINGERS = 3;

/** Computes what the displays show anew each time, so that a message that was missed is made good by the next. */
export function createDisplayPublication(
  running: Running,
  services: Uses<
    'internetRoom' | 'preparation' | 'queueDisplay' | 'songOnDisplay' | 'trackAdjustments' | 'underWay' | 'vocalMix'
  >,
): () => void {
  const queueView = createQueueView(running, services, 'intermission');

  const displayState = (): DisplayState => {
    const { state, settings, shortcuts } = running;
    const { showNextSingers, audioOutputId: outputId, masterVolume, applauseVolume } = settings;
    const { missingSongs } = services.preparation;
    // Bumpers play at the master volume itself, applause at a share of it: a master of 0.5 and an
    // applause volume of 0.5 give 0.25.
    return {
      playback: displayPlayback(running, services),
      adjustment: services.trackAdjustments.command,
      queue: queueOnSingerDisplay(running, services) ? queueView() : null,
      next: showNextSingers
        ? comingUp(state, settings, Date.now(), missingSongs, NEXT_SINGERS).map(
            (request) => singersOf(state, request) || 'Unknown singer',
          )
        : [],
      shortcuts,
      outputId,
      bumperVolume: masterVolume,
      applauseVolume: masterVolume * applauseVolume,
      ...displayLook(running, services),
    };
  };

  return () => {
    // Stands before the check for shutdown, so the vocal mix is published even then, while all
    // that follows is left out.
    services.vocalMix.publish();
    if (running.shuttingDown) return;
    // Has to come before `displayState()`, which reads the adjustments' command: the other way
    // round the page would get the command from before this call.
    services.trackAdjustments.followSong();
    if (running.displayReady) running.tellSingerDisplay(displayBridge.subscribe, displayState());
    services.queueDisplay.publish();
    running.refreshMenu();
  };
}

/** The same on both screens of the room. */
export function displayLook(
  { settings, displayLogo, desktop }: Running,
  { internetRoom }: Uses<'internetRoom'>,
): DisplayLook {
  const { showDisplayLogo, showRoomQr, appearance, fontFamily } = settings;
  return {
    logo: showDisplayLogo ? displayLogo : null,
    fontFamily,
    roomQrUrl: showRoomQr ? internetRoom.guestAddress : null,
    roomQrTheme: resolveMelvaneTheme(appearance, desktop.colourScheme.prefersDark),
    branding: brandingOf(settings),
  };
}

function displayPlayback(
  running: Running,
  { songOnDisplay, vocalMix }: Uses<'songOnDisplay' | 'vocalMix'>,
): DisplayPlayback | null {
  const { state, settings, store } = running;
  const { playback } = state;
  const request = activeRequest(state);
  const version = request && byId.find(state.versions, request.versionId);
  // Null has several causes: nothing plays, the version isn't in the list, the song may not be
  // shown here, or the store has no media for it. The page can't tell them apart.
  if (!playback || !version || !songOnDisplay.isAllowed(version) || !store.media(version.id)) return null;
  const { generationId: generation, status } = playback;
  // An empty result of `singersOf` goes out as it is here, whereas the list of the next singers
  // puts "Unknown singer" in its place.
  const performance = {
    generation,
    status,
    position: store.position(generation),
    title: version.title,
    singer: singersOf(state, request),
    volume: settings.masterVolume,
    outputId: settings.audioOutputId,
  };
  const { recording } = songOnDisplay;
  // Without a recording the song is one video at one address. With one, the page gets separate
  // stems, each with its own volume beside the common one.
  if (!recording) return { ...performance, kind: 'video', src: songAddress(generation) };
  // As long as the vocal mix has no status the list is empty, but the kind is still "stems".
  const stems = vocalMix.status?.stems ?? [];
  return {
    ...performance,
    kind: 'stems',
    stems: stems.map(({ id, volume }) => ({ src: stemAddress(generation, id), volume })),
    lyrics: recording.lyrics,
    backdrop: backdropAddress(running, generation),
  };
}

function brandingOf(settings: Settings): SingerBranding {
  const { melvaneName, displayLogoSize, displayLogoPosition } = settings;
  const { bannerEnabled, bannerText, bannerPosition, bannerExpiresAt, bannerOnLaunch } = settings;
  return {
    melvaneName,
    displayLogoSize,
    displayLogoPosition,
    bannerEnabled,
    bannerText,
    bannerPosition,
    bannerExpiresAt,
    bannerOnLaunch,
  };
}

/** The last that a display hears: nothing to see, nothing to hear. */
export function blankDisplayState({ shortcuts, settings }: Running): DisplayState {
  // Of the look only the logo is set, to null. Font, QR address and branding are left out.
  return {
    playback: null,
    adjustment: null,
    queue: null,
    next: [],
    logo: null,
    shortcuts,
    outputId: settings.audioOutputId,
    bumperVolume: 0,
    applauseVolume: 0,
  };
}
