import type { ComponentType } from 'react';

/** What the singer display shows now. Null: not there yet, so its place in the workspace stays closed. */
export const SingerPreview: ComponentType | null = null;
