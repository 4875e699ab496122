/** To whoever has no invitation that still counts. */
export const SCAN_AGAIN = "Scan the host's code again.";

/** Takes the invitation out of the page's address, so that it stays neither there nor in the history. */
export function readInvitationFromHash(location: Location, history: History): string {
  const { hash, pathname, search } = location;
  if (hash !== '') history.replaceState(history.state, '', pathname + search);
  return new URLSearchParams(hash.slice(1)).get('invite') ?? '';
}
