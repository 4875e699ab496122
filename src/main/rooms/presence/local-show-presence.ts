import { join } from 'node:path';
import { inTurn } from '../../../shared/in-turn.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { UnderWay } from '../../under-way.ts';
import { CONNECTION_FILE, localPresenceIdentity } from '../relay/connection-file.ts';
import { loadOrCreateRoomDeviceKey, ROOM_DEVICE_KEY_FILE } from '../relay/device-key.ts';
import { readPresenceConsent, writePresenceConsent } from './presence-consent.ts';
import { PresenceHeartbeat } from './presence-heartbeat.ts';
import { createPresenceTransport } from './presence-transport.ts';

const CONSENT_FILE = 'local-show-presence.json';

/** Tells the relay while a show is active on this computer, when the host agreed. Never what is sung, nor by whom. */
export interface LocalShowPresence {
  open(): Promise<void>;
  /** What the host chose on this device. */
  consent(): Promise<boolean>;
  /** `enabled`: unparsed. Gives what was saved, or fails with its sentence. */
  setConsent(enabled: unknown): Promise<boolean>;
  /** To be told of every change: true in all states of the internet room but "stopped". */
  setInternetActive(isActive: boolean): void;
  /** The player tells where it is in the song that is on, in seconds. */
  observe(position: number): void;
  /** The song doesn't simply go on: it was paused, stopped or sought in. */
  resetObservation(): void;
  /** No song is active any more. */
  stopShow(): void;
  /** Resolves with the last message. */
  shutdown(): Promise<void>;
}

export function createLocalShowPresence(running: Running, underWay: UnderWay): LocalShowPresence {
  const inProfile = (name: string) => join(running.profileFolder, name);
  const consentFile = inProfile(CONSENT_FILE);
  /** Null: not open yet, or this build has no relay. */
  let heartbeat: PresenceHeartbeat | null = null;
  let choices = 0;
  const writeInTurn = inTurn();

  return {
    async open() {
      const { relayOrigin } = running.deployment;
      if (relayOrigin === null) return;
      const deviceProof = () => loadOrCreateRoomDeviceKey(inProfile(ROOM_DEVICE_KEY_FILE));
      const identity = () => localPresenceIdentity(inProfile(CONNECTION_FILE), relayOrigin, deviceProof);
      heartbeat = new PresenceHeartbeat(createPresenceTransport(relayOrigin, identity));
      heartbeat.setEnabled(await readPresenceConsent(consentFile));
    },
    consent: () => readPresenceConsent(consentFile),
    async setConsent(enabled) {
      if (running.shuttingDown || heartbeat === null || typeof enabled !== 'boolean') {
        throw new Refusal('Show activity preferences are unavailable.');
      }
      choices += 1;
      const choice = choices;
      if (!enabled) heartbeat.setEnabled(false);
      try {
        await writeInTurn(() => writePresenceConsent(consentFile, enabled));
      } catch (error) {
        running.reportFault(error);
        throw new Refusal(
          enabled
            ? 'Could not enable local show reporting.'
            : 'Reporting stopped for this run. The preference could not be saved. Try again before restarting.',
        );
      }
      // The host may have changed his mind meanwhile.
      if (enabled && choice === choices) heartbeat.setEnabled(true);
      return enabled;
    },
    setInternetActive: (isActive) => heartbeat?.setInternetActive(isActive),
    observe(position) {
      const { playback } = running.state;
      if (playback?.status !== 'playing' || underWay.has('restart')) return;
      heartbeat?.observePlayback(playback.generationId, position);
    },
    resetObservation: () => heartbeat?.resetObservation(),
    stopShow: () => heartbeat?.stopShow(),
    async shutdown() {
      await heartbeat?.shutdown();
    },
  };
}
