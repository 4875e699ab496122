import { listener, request } from './members.ts';

/** What the singer display shows now. */
export interface SingerPreviewFrame {
  /** The address of a JPEG. */
  readonly image: string;
  readonly width: number;
  readonly height: number;
}

export const singerPreview = {
  getSingerPreview: request<readonly [], SingerPreviewFrame | null>('host:singer-preview'),
  onSingerPreview: listener<readonly [frame: SingerPreviewFrame | null]>('host:singer-preview'),
};
