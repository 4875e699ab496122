/** Recordings from elsewhere that are kept for this run only. */
export interface TemporaryMedia {
  readonly present: boolean;
  /** Best effort: what is still in use stays behind. */
  remove(): Promise<void>;
}

export const absentTemporaryMedia: TemporaryMedia = { present: false, async remove() {} };
