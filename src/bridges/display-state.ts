import type { Settings, SingerBranding } from '../domain/settings/settings.ts';
import type { ShortcutMap } from '../domain/settings/shortcuts.ts';
import type { Lyrics } from '../domain/songs/lyrics.ts';
import type { QueueView } from './queue-view.ts';

/** The whole wanted picture of the singer display. */
export interface DisplayState extends Partial<DisplayLook> {
  /** Null: nothing plays, or what plays may not be shown. */
  readonly playback: DisplayPlayback | null;
  /** Null: the song plays at whatever tempo it has. */
  readonly adjustment: TempoCommand | null;
  /** The full queue, between two songs. Null: the next singers are enough. */
  readonly queue: QueueView | null;
  /** Up to three, each with the names of one turn. */
  readonly next: readonly string[];
  readonly logo: string | null;
  readonly shortcuts: ShortcutMap;
  /** Where songs, music and applause are heard, also between them. Empty: the system's own output. */
  readonly outputId: string;
  readonly bumperVolume: number;
  readonly applauseVolume: number;
}

/** How the room's screens look. The last state before the application ends has none of it. */
export interface DisplayLook {
  /** As a data URL. */
  readonly logo: string | null;
  readonly fontFamily: Settings['fontFamily'];
  readonly roomQrUrl: string | null;
  readonly roomQrTheme: 'day' | 'night';
  readonly branding: SingerBranding;
}

/** To be applied once by each player of the song, and answered with the same revision. */
export interface TempoCommand {
  readonly generation: string;
  readonly revision: number;
  /** In percent; the pitch stays. */
  readonly tempo: number;
}

export type DisplayPlayback = DisplayVideo | DisplayStems;

interface DisplayPerformance {
  /** Another one for each start of a song; the same when it resumes. */
  readonly generation: string;
  readonly status: 'playing' | 'paused';
  /** In seconds, as last saved: where a new player begins, and nothing to one that already plays. */
  readonly position: number;
  readonly title: string;
  /** Empty: nobody is named. */
  readonly singer: string;
  readonly volume: number;
  /** Empty: the system's own output. */
  readonly outputId: string;
}

export interface DisplayVideo extends DisplayPerformance {
  readonly kind: 'video';
  /** In the form "qmr-media://ROUTE/ID". */
  readonly src: string;
}

/** What it takes to get ready for the song that starts next. */
export interface EarlyVideo extends Pick<DisplayVideo, 'src' | 'outputId'> {
  /** Play was pressed, and its file is being checked. */
  readonly isStarting: boolean;
}

/** A recording whose parts the display mixes, and whose words it draws. */
export interface DisplayStems extends DisplayPerformance {
  readonly kind: 'stems';
  /** The same ones in all states of a generation; only their volumes change. */
  readonly stems: readonly DisplayStem[];
  readonly lyrics: Lyrics;
  /** The video that loops behind them, in the form "qmr-media://ROUTE/ID". Null: a plain ground. */
  readonly backdrop: string | null;
}

export interface DisplayStem {
  /** Of an Ogg file with Vorbis or Opus, in the form "qmr-media://ROUTE/ID". */
  readonly src: string;
  readonly volume: number;
}

/** Everything that the queue display shows. */
export interface QueueDisplayState extends DisplayLook {
  readonly queue: QueueView;
}
