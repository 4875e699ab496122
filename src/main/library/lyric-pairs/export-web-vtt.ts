import { Refusal } from '../../../shared/refusal.ts';
import type { LrcCue, ParsedLrc } from './parse-lrc.ts';

const MAX_TEXT_CHARS = 1024 * 1024;
const MAX_PARTS = 100_000;

/**
 * A document with one cue for each moment at which lyrics appear, as far as the media lasts. Its words have no times of
 * their own. Null: no lyrics appear while the media plays.
 */
export function exportLrcWebVtt({ cues }: ParsedLrc, mediaMs: number): string | null {
  checkTexts(cues);
  // What is followed by something else before the media begins is over by then.
  const first = Math.max(
    0,
    cues.findLastIndex(({ startMs }) => startMs <= 0),
  );
  const shown = cues.slice(first).flatMap(({ startMs, lines }, index, following) => {
    const start = Math.max(0, startMs);
    const end = Math.min(mediaMs, following[index + 1]?.startMs ?? mediaMs);
    if (end <= start || lines.every((line) => line === '')) return [];
    return [`${clock(start)} --> ${clock(end)}\n${lines.map(cueText).join('\n')}\n\n`];
  });
  return shown.length === 0 ? null : `WEBVTT\n\n${shown.join('')}`;
}

function checkTexts(cues: readonly LrcCue[]): void {
  const lines = cues.flatMap((cue) => cue.lines);
  const length = lines.reduce((sum, line) => sum + line.length, 0);
  if (length > MAX_TEXT_CHARS || !lines.every(validText)) throw new Refusal('Invalid or excessive LRC lyric text.');
  const parts = cues.flatMap(({ timedParts }) => timedParts?.flatMap((line) => line ?? []) ?? []);
  if (parts.length > MAX_PARTS) throw new Refusal('Invalid or excessive enhanced LRC timing.');
  if (!parts.every((part) => part.type === 'time' || validText(part.text))) {
    throw new Refusal('Invalid enhanced LRC text.');
  }
}

/** Control characters could end a cue or begin another. */
function validText(text: string): boolean {
  return text.isWellFormed() && !/[^\t -~\u00A0-\u2027\u202A-\u{10FFFF}]/u.test(text);
}

function cueText(line: string): string {
  if (line === '') return '&nbsp;';
  return line.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

function clock(timeMs: number): string {
  const two = (value: number) => String(Math.floor(value)).padStart(2, '0');
  const milliseconds = String(timeMs % 1000).padStart(3, '0');
  return `${two(timeMs / 3_600_000)}:${two((timeMs / 60_000) % 60)}:${two((timeMs / 1000) % 60)}.${milliseconds}`;
}
