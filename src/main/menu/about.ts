/*
 * Shows the About box for the product or the publisher and, from the publisher's box, opens the
 * website. The returned function guards the inner `show` with one flag, which both subjects share.
 */
import { join } from 'node:path';
import { MELVANE_PRODUCT_NAME, MELVANE_PUBLISHER_NAME, SHORT_NAME } from '../../shared/product-names.ts';
import type { Running } from '../running.ts';
import type { HostEntrance } from '../windows/host-entrance.ts';

export type ShowAbout = (subject: 'product' | 'publisher') => Promise<void>;

/** One box at a time, whichever it is. */
export function createAbout({ application, desktop, deployment }: Running, entrance: HostEntrance): ShowAbout {
  const { website, publisherTown } = deployment;
  let open = false;

  const show: ShowAbout = async (subject) => {
    const isProduct = subject === 'product';
    const name = isProduct ? MELVANE_PRODUCT_NAME : MELVANE_PUBLISHER_NAME;
    const place = publisherTown ? ` in ${publisherTown}` : '';
    const answer = await desktop.showMessage(entrance.bringForward(), {
      kind: 'none',
      picture: join(application.facts.resourcesFolder, 'branding/app.svg'),
      title: `About ${name}`,
      message: name,
      detail: isProduct
        ? `Version ${application.facts.version}\nPublished by ${MELVANE_PUBLISHER_NAME}`
        : `${MELVANE_PUBLISHER_NAME} publishes ${SHORT_NAME} and creates custom karaoke tracks and live events${place}.`,
      buttons: isProduct ? ['OK'] : website ? ['Close', 'Visit Website'] : ['Close'],
      default: 0,
      cancel: 0,
    });
    // 1 is the place of "Visit Website", which exists only in the publisher's box and only with a
    // website. Closing the box answers 0, as `cancel` says.
    if (answer !== 1 || !website) return;
    // A browser that can't be opened is told here, so the caller sees a failure only if a message
    // box itself fails.
    await desktop.programs.openAddress(website).catch(async () => {
      await application.showErrorBox(
        'Website unavailable',
        `${SHORT_NAME} could not open ${MELVANE_PUBLISHER_NAME} website in your browser.`,
      );
    });
  };

  return async (subject) => {
    // A second request is dropped, not kept for later, even when it asks for the other subject.
    if (open) return;
    open = true;
    try {
      await show(subject);
    } finally {
      // Also after a failure; otherwise no About box would open again until a restart.
      open = false;
    }
  };
}
