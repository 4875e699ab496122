/**
 * The picture goes out on one channel; its outcome returns on another, with an id.
 */
export interface PhotoRequest {
  readonly id: string;
  /** A JPEG. */
  readonly dataUrl: string;
}

export interface PhotoResult {
  readonly id: string;
  readonly ok: boolean;
}
