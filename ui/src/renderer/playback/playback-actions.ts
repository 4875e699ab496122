import { type SilencedSound, silenceRoom } from '../../components/room-silence.ts';
import { type ActionReply, failureText, refusalNotice } from '../host/action-runner.ts';
import type { Host } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { isSounding, isStagedBlocked, playingRequest } from './can-play.ts';

export const STAGED_BLOCKED =
  'The next song is unavailable under the current policy. Change the queue or policy before starting.';

/** Before that a hand still presses what the eye has read. */
const READ_MS = 800;
/** Whoever was told to wait presses again when that message goes. By then the song has begun by itself. */
const WAITED_MS = 2000;

const hasJustWaited = ({ waitedUntil }: HostState) => waitedUntil <= Date.now() && Date.now() < waitedUntil + WAITED_MS;

const isUnread = (at: number) => performance.now() - at < READ_MS;

/** The button says Pause, or has done so a moment ago: another host was quicker. */
const meansPause = (state: HostState) =>
  isSounding(state) ? !hasJustWaited(state) && !isUnread(state.begunAt) : isUnread(state.silencedAt);

/** Not a busy action: the host may go on working while a song is being checked. */
export async function togglePlayback({ bridge, state, notices }: Host): Promise<void> {
  if (state.current.playPauseRunning) return;
  if (!playingRequest(state.current) && isStagedBlocked(state.current)) {
    notices.show(STAGED_BLOCKED, 'error');
    return;
  }
  state.change({ playPauseRunning: true });
  try {
    const reply = await (meansPause(state.current)
      ? silenced('song', () => bridge.playPause(false))
      : bridge.playPause(true));
    if (!reply.ok) {
      notices.show(...refusalNotice(reply));
      if (reply.passesAtMs !== undefined) state.change({ waitedUntil: reply.passesAtMs });
    }
  } catch (error) {
    notices.show(failureText(error), 'error');
  } finally {
    state.change({ playPauseRunning: false });
  }
}

/** It ends the song, or else the music. */
export async function stopPlayback({ bridge, state, runAction }: Host): Promise<void> {
  const sound = state.current.show?.playback ? 'song' : 'everything';
  await runAction(() => silenced(sound, () => bridge.command({ type: 'stop' })), null);
}

/** The sound ends at once, unless the main process refuses. */
async function silenced(sound: SilencedSound, ask: () => Promise<ActionReply>): Promise<ActionReply> {
  silenceRoom(sound);
  let isDone = false;
  try {
    const reply = await ask();
    isDone = reply.ok;
    return reply;
  } finally {
    if (!isDone) silenceRoom('nothing');
  }
}

export async function restartTrack({ bridge, runAction }: Host): Promise<void> {
  await runAction(bridge.restartTrack, null);
}

export async function skipCurrent({ state, confirm, sendCommand }: Host): Promise<void> {
  const generationId = state.current.show?.playback?.generationId;
  if (!generationId) return;
  const agreed = await confirm('Skip this performance? This consumes the singer’s turn.', 'Skip');
  if (agreed) await sendCommand({ type: 'skip', generationId, confirmed: true }, null);
}

/** Heard at once; only a refusal needs words. */
export async function applaud({ bridge, notices }: Host): Promise<void> {
  const reply = await bridge.applause.trigger().catch(() => null);
  if (!reply?.ok) notices.show(reply?.error || 'Could not play applause.', 'error');
}

export async function seekBy({ bridge, runAction }: Host, seconds: number): Promise<void> {
  await runAction(async () => {
    const { generation, position, duration, seekable, seeking } = await bridge.getTimeline();
    if (generation === null || !seekable || seeking) {
      return { ok: false, error: 'The current song is not ready to seek.' };
    }
    return bridge.seek({ generation, position: Math.max(0, Math.min(duration - 0.001, position + seconds)) });
  }, null);
}
