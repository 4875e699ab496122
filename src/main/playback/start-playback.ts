import { playback } from '../../bridges/playback.ts';
import { createSongFileCheck } from '../media/check-song-file.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';
import { noActiveSong } from './active-song.ts';
import { createShowAutomation } from './automatic-show.ts';
import { createDisplayEvents } from './display-events.ts';
import { type DisplayMessagePorts, hearSingerDisplay } from './display-messages.ts';
import { createHostTransport } from './host-transport.ts';
import { createPlaybackTimeline } from './playback-timeline.ts';
import { createSongServer } from './serve-song.ts';
import { createStartIntents } from './start-intent.ts';
import { createPlaybackStart } from './start-transaction.ts';
import { createTransportActions } from './transport-actions.ts';

/** Songs on the singer display: takes its places among the services, answers the windows and gives them the video. */
export function startPlayback(
  channels: WindowChannels,
  running: Running,
  services: Services,
  display: Omit<DisplayMessagePorts, 'followSong'>,
): void {
  const song = noActiveSong();
  const intents = createStartIntents(running);
  const checkFile = createSongFileCheck();
  const transport = createHostTransport(services.underWay, running.reportFault);
  services.showAutomation = createShowAutomation(running, services, song, intents);
  services.playbackStart = createPlaybackStart(running, services, song, transport, intents, checkFile);
  services.playbackTimeline = createPlaybackTimeline(running, services, song);
  const actions = createTransportActions(running, services, song, transport, intents, display.execute);
  services.transportActions = actions;

  running.desktop.serveMedia('play', createSongServer(running, song, checkFile));
  hearSingerDisplay(channels, running, services, {
    ...display,
    followSong: createDisplayEvents(running, services, song),
  });
  channels.serve(playback.playPause, () => actions.playPause(() => true));
  channels.serve(playback.playSongNow, actions.playSongNow);
  channels.serve(playback.restartTrack, actions.restart);
  channels.serve(playback.getTimeline, () => services.playbackTimeline.snapshot());
  channels.serve(playback.seek, (input) => services.playbackTimeline.seek(input));
}
