/*
 * Bundles what command handlers read besides the show's state: the sender, the settings, the
 * blacklist, the current time and two lookups that may be null.
 */
import type { Settings } from '../settings/settings.ts';
import type { SongBlacklistMatcher } from '../songs/blacklist-matcher.ts';
import type { CommandActor, LocalRecordingLookup, LostSongLookup } from './commands.ts';

/** What a command is run with, beside the show. */
export interface CommandContext {
  readonly actor: CommandActor;
  readonly settings: Partial<Settings>;
  readonly blacklist: SongBlacklistMatcher;
  readonly nowMs: number;
  readonly localRecordingFor: LocalRecordingLookup | null;
  readonly isLost: LostSongLookup | null;
}
