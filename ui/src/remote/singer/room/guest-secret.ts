/** What a phone draws itself: ids of commands that nobody else can guess, and the proof that it joined. */
export function randomGuestSecret(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  return btoa(String.fromCharCode(...bytes))
    .replace(/\+/g, '-')
    .replace(/\//g, '_')
    .replace('=', '');
}
