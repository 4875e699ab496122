const CHANNEL = 'room-silence';

/** "song": the music that may greet the room while a song waits plays on. "nothing": the main process didn't agree. */
export type SilencedSound = 'everything' | 'song' | 'nothing';

/**
 * Tells the singer display what is silent from here on. The pages do it among themselves: while a save hangs, the main
 * process hears of nothing.
 */
export function silenceRoom(silenced: SilencedSound): void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.postMessage(silenced);
  channel.close();
}

export function hearRoomSilence(follow: (silenced: SilencedSound) => void): void {
  new BroadcastChannel(CHANNEL).addEventListener('message', ({ data }) => follow(data));
}
