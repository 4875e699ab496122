import { existsSync } from 'node:fs';
import { byId } from '../../domain/show/keyed-lists.ts';
import { remainingPauseSeconds } from '../../domain/show/playback-commands.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { needsProvider, selectionOf } from '../show/song-media.ts';
import type { PlayCommand } from './playback-start.ts';
import { playNowRefusal, resumeRefusal, startRefusal } from './start-policy.ts';

const NOT_CONNECTED = 'Playback is not connected for this service.';
const UNAVAILABLE = 'The source file is unavailable. Right-click the song in Song Library and choose Relink File.';

/** Why the show doesn't allow it now. `expectedRequestId`: the staged request that was meant; null: any. */
export function policyRefusal(
  { state, settings }: Running,
  command: PlayCommand,
  expectedRequestId: string | null,
): string | null {
  switch (command.type) {
    case 'start':
      return startRefusal(state, settings, expectedRequestId);
    case 'resume':
      return resumeRefusal(state, settings);
    case 'playNow':
      return playNowRefusal(state, settings, command.versionId);
  }
}

/** Why nothing can sound now, or not this song. A local file is only looked at when its content is checked. */
export function playableRefusal(
  running: Running,
  services: Uses<'bumperMusic' | 'songSources'>,
  command: PlayCommand,
): string | null {
  const { state, store } = running;
  if (services.songSources.youtubePlayerOpen) {
    return 'Close the YouTube player before starting or resuming karaoke.';
  }
  if (services.bumperMusic.starting) return 'Wait for bumper music to finish starting before starting karaoke.';
  const pause = command.type === 'start' ? remainingPauseSeconds(state, Date.now()) : 0;
  if (pause > 0) return `Wait ${pause} seconds before starting the next song.`;
  if (!running.displayReady) return 'Open the singer display before starting or resuming.';

  const selection = selectionOf(state, command);
  const version = selection && byId.find(state.versions, selection.versionId);
  const media = selection && store.media(selection.versionId);
  if (version && (needsProvider(version) || (version.source && !media))) return NOT_CONNECTED;
  if (!media) return UNAVAILABLE;
  return version?.source && !existsSync(media.path)
    ? 'The saved video is missing. Right-click the library song and choose Download Video / Retry, or relink the original file.'
    : null;
}
