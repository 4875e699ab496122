/** No part of the picture may be larger; it is never enlarged. The quality goes from 0 to 100. */
export interface PictureRequest {
  readonly id: string;
  readonly width: number;
  readonly height: number;
  readonly quality: number;
  /** Also of a page that stands still. */
  readonly always: boolean;
}

export type PictureResult =
  | { readonly id: string; readonly ok: false }
  /** A JPEG, in Base64. Null: the page stands still, and is pictured from outside. */
  | { readonly id: string; readonly ok: true; readonly jpeg: string | null };
