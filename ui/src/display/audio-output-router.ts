import { inTurn } from '../../../src/shared/in-turn.ts';
import { Refusal } from '../../../src/shared/refusal.ts';

/** Something that sounds: it can be muted, stopped and, where the platform offers it, sent to an output by its id. */
export interface SoundTarget {
  muted: boolean;
  pause(): void;
  setSinkId?(deviceId: string): Promise<void>;
}

/** Sends one sounding thing after the other to the host's output, and lets none be heard before it is there. */
export interface AudioOutputRouter {
  /**
   * An empty id means the system's own output. False: something newer was asked for meanwhile, or nobody wants it any
   * more; the target stays muted.
   */
  prepare(target: SoundTarget, deviceId: string, stillWanted: () => boolean): Promise<boolean>;
  /** Silences the target at once and drops what is under way. */
  invalidate(target: SoundTarget): void;
}

/** A sound that is told to change its output while it still does so refuses, and would be left where it was. */
export const switchInTurn = inTurn();

export function createAudioOutputRouter(): AudioOutputRouter {
  let revision = 0;

  return {
    async prepare(target, deviceId, stillWanted) {
      revision += 1;
      const own = revision;
      const isWanted = () => own === revision && stillWanted();
      target.muted = true;
      await findOutput(deviceId);
      return switchInTurn(async () => {
        if (!isWanted()) return false;
        if (target.setSinkId) await target.setSinkId(deviceId);
        else if (deviceId !== '') throw new Refusal('This platform cannot select an audio output.');
        if (!isWanted()) return false;
        target.muted = false;
        return true;
      });
    },
    invalidate(target) {
      revision += 1;
      target.muted = true;
      target.pause();
    },
  };
}

/** Fails with its sentence when the output isn't there: sent to it, a sound may seem to play, and nobody hears it. */
export async function findOutput(deviceId: string): Promise<void> {
  if (deviceId === '') return;
  // Absent where the page's origin isn't secure.
  const media: MediaDevices | undefined = navigator.mediaDevices;
  if (!media) throw new Refusal('Audio output enumeration is unavailable.');
  const devices = await media.enumerateDevices();
  if (!devices.some((device) => device.kind === 'audiooutput' && device.deviceId === deviceId)) {
    throw new Refusal('The selected audio output is unavailable. Choose an output in Preferences.');
  }
}
