/** Changes a volume without a click, from whatever it has come to. */
export function fade(volume: AudioParam, wanted: number, now: number, seconds: number): void {
  volume.cancelAndHoldAtTime(now);
  // Unlike a ramp, which would begin at the last change, however long ago that was, and jump.
  volume.setTargetAtTime(wanted, now, seconds / 3);
}
