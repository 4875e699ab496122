/** What makes each recording of applause as loud as the others, in their order. */
export const APPLAUSE_CLIP_GAINS = [2.3, 0.82, 1.35, 0.77, 0.75, 1.07];
