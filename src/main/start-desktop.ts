/*
 * Starts the platform's desktop for the application with the folder of its built pages, its title
 * and its background, passing on the caller's profile folder and `comingUp`, and returns the
 * promise without waiting for it.
 */
import { join } from 'node:path';
import type { ApplicationLife } from '../platform/application-life.ts';
import { startDesktop } from '../platform/index.ts';
import type { Desktop } from '../platform/platform.ts';
import { MELVANE_PRODUCT_NAME } from '../shared/product-names.ts';

export function startApplicationDesktop(
  application: ApplicationLife,
  profileFolder: string,
  comingUp: () => void,
): Promise<Desktop> {
  return startDesktop(application, {
    profileFolder,
    pagesFolder: join(application.facts.applicationFolder, 'build/pages'),
    title: MELVANE_PRODUCT_NAME,
    background: '#090e18',
    comingUp,
  });
}
