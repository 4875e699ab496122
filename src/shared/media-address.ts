export const MEDIA_SCHEME = 'qmr-media';

/**
 * Where a page loads private media from. Records hold the form "qmr-media://ROUTE/ID"; any other address stays as it is.
 */
export function loadableMediaAddress(address: string): string {
  const start = `${MEDIA_SCHEME}://`;
  return address.startsWith(start) ? `/${MEDIA_SCHEME}/${address.slice(start.length)}` : address;
}
