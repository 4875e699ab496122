/*
 * Answers with one stem of the recording on display, whole and straight from memory, without
 * regard to ranges. Addresses are written and matched through the same stemPath, so one that
 * carries an earlier generation finds no stem and gets 404.
 */
import type { ServeMedia } from '../../platform/platform.ts';
import { emptyAnswer } from '../media/ranged-answer.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

/** Gives the singer display the parts of the song that plays, as long as it may be heard. */
export function createStemServer(running: Running, services: Uses<'songOnDisplay'>): ServeMedia {
  return async ({ path }) => {
    const { playback } = running.state;
    const stem = services.songOnDisplay.recording?.stems.find(
      ({ id }) => playback && path === stemPath(playback.generationId, id),
    );
    if (!stem || running.shuttingDown) return emptyAnswer(404);
    const { data } = stem;
    const headers = { 'Content-Type': 'audio/ogg', 'Content-Length': String(data.length), 'Cache-Control': 'no-store' };
    return { status: 200, headers, body: data };
  };
}

export function stemAddress(generation: string, id: number): string {
  return `qmr-media://stem/${stemPath(generation, id)}`;
}

/**
 * Encoding keeps a slash in the generation apart from the separator: "a/b" with id 2 gives
 * "a%2Fb/2".
 */
function stemPath(generation: string, id: number): string {
  return `${encodeURIComponent(generation)}/${id}`;
}
