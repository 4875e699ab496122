/** How the application presents itself to the system. */
export const APPLICATION_NAME = 'Tarnwick Karaoke';
/** In titles of windows. */
export const MELVANE_PRODUCT_NAME = 'Tarnwick Melvane';
/** In sentences. */
export const SHORT_NAME = 'Melvane';
export const MELVANE_PUBLISHER_NAME = 'Tarnwick';
