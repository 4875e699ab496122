/** A pair that lies in a folder of its own, and the video that is to come of it. */
export interface PairConversion {
  readonly audio: string;
  readonly lyrics: string;
  readonly output: string;
  /** The video that loops behind the lyrics; null for a solid background. */
  readonly backdrop: string | null;
}

export type ConvertPair = (
  pair: PairConversion,
  signal: AbortSignal,
  /** Gets how many seconds of the song are done. */
  progress: (seconds: number) => void,
) => Promise<void>;

export const LOCAL_FILES_ONLY = ['-protocol_whitelist', 'file,pipe'];

export const PLAYABLE_VIDEO = [
  ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18'],
  ...['-c:a', 'aac', '-b:a', '192k', '-shortest'],
];
