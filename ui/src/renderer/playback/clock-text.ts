/** "1:15", "1:02:05". */
export function formatClock(seconds: number): string {
  // NaN, infinity and negative times count as 0. 3725.9 becomes 3725, which reads "1:02:05".
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor(whole / 60) % 60;
  const rest = String(whole % 60).padStart(2, '0');
  return hours > 0 ? `${hours}:${String(minutes).padStart(2, '0')}:${rest}` : `${minutes}:${rest}`;
}
