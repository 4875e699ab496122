/*
 * Wires up song playback once: it builds the shared parts, fills four places in `services`, and
 * then connects the media server, the display's messages and the host's channels to them. The
 * parts get the `services` object itself, not a copy, so one can use another that is assigned
 * later, provided it looks it up only when called.
 */
import { playback } from '../../bridges/playback.ts';
import { createSongFileCheck } from '../media/check-song-file.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';
import { createShowAutomation } from './automatic-show.ts';
import { createDisplayEvents } from './display-events.ts';
import { type DisplayMessagePorts, hearSingerDisplay } from './display-messages.ts';
import { createPlaybackParts } from './playback-parts.ts';
import { createPlaybackTimeline } from './playback-timeline.ts';
import { createSongServer } from './serve-song.ts';
import { createPlaybackStart } from './start-transaction.ts';
import { createTransportActions } from './transport-actions.ts';

/** Songs on the singer display: takes its places among the services, answers the windows and gives them the video. */
export function startPlayback(
  channels: WindowChannels,
  running: Running,
  services: Services,
  display: Omit<DisplayMessagePorts, 'followSong'>,
): void {
  const parts = createPlaybackParts(running, services.underWay, createSongFileCheck());
  // `services.playbackStart` is assigned only after this call, so the automation mustn't read it
  // while it is being created.
  services.showAutomation = createShowAutomation(running, services, parts);
  services.playbackStart = createPlaybackStart(running, services, parts);
  services.playbackTimeline = createPlaybackTimeline(running, services, parts.song);
  const actions = createTransportActions(running, services, parts, display.execute);
  services.transportActions = actions;

  running.desktop.serveMedia('play', createSongServer(running, parts));
  // `followSong` is left out of the type of `display` because it is made here, from the same
  // `parts.song` that the timeline uses.
  hearSingerDisplay(channels, running, services, {
    ...display,
    followSong: createDisplayEvents(running, services, parts.song),
  });
  channels.serve(playback.playPause, () => actions.playPause(() => true));
  channels.serve(playback.playSongNow, actions.playSongNow);
  channels.serve(playback.restartTrack, actions.restart);
  // Looks the timeline up at each request, whereas the actions above are bound once.
  channels.serve(playback.getTimeline, () => services.playbackTimeline.snapshot());
  channels.serve(playback.seek, (input) => services.playbackTimeline.seek(input));
}
