import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { MessageBox } from '../../platform/dialogs.ts';
import type { AppWindow, Desktop } from '../../platform/platform.ts';
import type { SingerDisplay } from '../displays/singer-display.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { HostEntrance } from '../windows/host-entrance.ts';

/** Ana's song is next, its file lies on disk, and the singer display listens. */
export interface SongTrial extends RunningTrial {
  readonly file: string;
  /** The channels on which the singer display heard something. */
  readonly displayed: string[];
  /** How often the singer display was opened for a song. */
  readonly opened: number;
  /** What the host was warned of. */
  readonly warnings: string[];
  /**
   * Runs the commands in order as the host and throws at the first refused one; those before it
   * stay in effect.
   */
  perform(...commands: readonly ShowCommand[]): void;
}

export const SONG_CONTENT = 'a song';

export function songTrial(): SongTrial {
  const trial = runningTrial();
  const { running, parts } = trial;
  const folder = mkdtempSync(join(tmpdir(), 'melvane-song-'));
  const file = join(folder, 'song.mp4');
  writeFileSync(file, SONG_CONTENT);

  const displayed: string[] = [];
  const warnings: string[] = [];
  const listen = (channel: string) => void displayed.push(channel);
  // Only these two members exist behind the cast: code under test that calls another one fails at
  // run time, not in the type check.
  const window = { send: listen, sendRecord: listen } as Partial<AppWindow> as AppWindow;
  let opened = 0;
  const ensureReady = async () => {
    opened += 1;
  };
  parts.display = { window, ready: true, ensureReady } as Partial<SingerDisplay> as SingerDisplay;
  // Reads `parts.host` at each call, so a host set after the trial was built is found too.
  parts.entrance = { whenReady: async () => parts.host?.window } as Partial<HostEntrance> as HostEntrance;
  const showMessage = async (_: unknown, { message }: MessageBox) => warnings.push(message);
  parts.desktop = { showMessage } as Partial<Desktop> as Desktop;

  const perform = (...commands: readonly ShowCommand[]) => {
    for (const command of commands) {
      const outcome = running.perform(command, 'host');
      if (!outcome.ok) throw new Error(`${command.type}: ${outcome.message}`);
    }
  };
  // The order counts: the request names the singer and the version by id, and staging needs a
  // request to pick.
  perform(
    { type: 'addVersion', version: { id: 'v1', title: 'Song', artist: '', rating: 'clean' } },
    { type: 'addSinger', singer: { id: 's1', name: 'Ana' } },
    { type: 'request', requestId: 'r1', singerId: 's1', versionId: 'v1' },
    { type: 'stage' },
  );
  // Hashes the same constant that was written to disk. A test that rewrites the file leaves this
  // fingerprint behind, and the two no longer match.
  const fingerprint = createHash('sha256').update(SONG_CONTENT).digest('hex');
  running.store.save(running.state, [{ id: 'v1', path: file, fingerprint }]);
  return {
    ...trial,
    file,
    displayed,
    // A getter, because a plain property would keep the 0 of this moment. Spreading the trial into
    // another object freezes the count in the same way.
    get opened() {
      return opened;
    },
    warnings,
    perform,
    // Replaces the `close` spread in from the running trial, so it has to call that one itself.
    close() {
      trial.close();
      rmSync(folder, { recursive: true });
    },
  };
}
