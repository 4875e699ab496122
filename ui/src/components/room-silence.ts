const CHANNEL = 'room-silence';

/**
 * Tells the singer display to be silent, or that the main process didn't agree. The pages do it among themselves: while a
 * save hangs, the main process hears of nothing.
 */
export function silenceRoom(isSilent: boolean): void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.postMessage(isSilent);
  channel.close();
}

export function hearRoomSilence(follow: (isSilent: boolean) => void): void {
  new BroadcastChannel(CHANNEL).addEventListener('message', ({ data }) => follow(data === true));
}
