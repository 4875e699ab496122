import { expect, test } from 'vitest';
import { songTrial } from '../playback/song.fixture.ts';
import { operate } from './control-operations.ts';

test('a pause that comes while a song is starting, or goes on, keeps the room silent', async () => {
  const trial = songTrial();
  const { running, services } = trial;
  const ask = (operation: 'playback.play' | 'playback.pause') => operate(running, services, { operation });
  const status = () => running.state.playback?.status;
  try {
    const started = ask('playback.play');
    expect(await ask('playback.pause')).toEqual({ ok: true });
    expect(await started).toEqual({ ok: false, error: 'Playback was cancelled.' });
    expect(status()).toBeUndefined();

    expect(await ask('playback.play')).toEqual({ ok: true });
    await ask('playback.pause');
    const resumed = ask('playback.play');
    await ask('playback.pause');
    await resumed;
    expect(status()).toBe('paused');
  } finally {
    trial.close();
  }
});
