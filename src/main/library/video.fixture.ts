/*
 * Runs ffmpeg, which must be on the PATH, and waits for a two-second video that replaces any file
 * at the path; if ffmpeg fails, this throws.
 */
import { execFileSync } from 'node:child_process';

/** Makes a small MP4. Another colour makes another content. */
export function makeVideo(path: string, colour: string, tags: Readonly<Record<string, string>> = {}): void {
  const metadata = Object.entries(tags).flatMap(([name, value]) => ['-metadata', `${name}=${value}`]);
  const picture = `color=${colour}:size=32x32:duration=2:rate=5`;
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', picture],
    ...['-movflags', 'use_metadata_tags', ...metadata, '-y', path],
  ]);
}
