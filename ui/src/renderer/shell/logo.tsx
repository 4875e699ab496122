/*
 * Draws the logo as five bars and a name of stroked lines, which needs no font, and labels the
 * image with the product's name.
 */
import { MELVANE_PRODUCT_NAME } from '../../../../src/shared/product-names.ts';
import styles from './top-bar.module.css';

/**
 * In its own coordinates, moved by 41 and 2 below. The right edge comes to 101.6 + 41 + 1.55 for
 * half the stroke = 144.15, just within the 144.2 of the view box. The ring ends at 17.91 instead
 * of 17.9, because an arc that ends where it starts isn't drawn.
 */
const LETTERS =
  'M1.6 23.4V4.6L9.6 16.4L17.6 4.6V23.4M23.7 17.9H34.7A5.5 5.5 0 1 0 32.95 21.92M40 4.6V23.4M44.6 12.4L49.7 23.4L54.8 12.4M70 17.9A5.5 5.5 0 1 0 70 17.91M70 12.4V23.4M75.8 12.4V23.4M75.8 17.3A4.9 4.9 0 0 1 85.6 17.3V23.4M90.6 17.9H101.6A5.5 5.5 0 1 0 99.85 21.92';

/** Drawn in the page, so that its first three bars take the accent and the rest the theme. */
export function Logo() {
  return (
    <svg className={styles.logo} viewBox="0 0 144.2 32" role="img" aria-label={MELVANE_PRODUCT_NAME}>
      <g fill="var(--accent)">
        <rect x="1.5" y="4" width="4.4" height="24" rx="2.2" />
        <rect x="7.65" y="6" width="4.4" height="11.5" rx="2.2" />
        <rect x="13.8" y="12" width="4.4" height="11.5" rx="2.2" />
      </g>
      <g fill="currentcolor">
        <rect x="19.95" y="6" width="4.4" height="11.5" rx="2.2" />
        <rect x="26.1" y="4" width="4.4" height="24" rx="2.2" />
      </g>
      <path
        transform="translate(41 2)"
        d={LETTERS}
        fill="none"
        stroke="currentcolor"
        strokeWidth="3.1"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
