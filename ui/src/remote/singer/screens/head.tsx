/*
 * Draws the top of a page: the application's name, then whatever the screen adds.
 */
import type { ReactNode } from 'react';
import { APPLICATION_NAME } from '../../../../../src/shared/product-names.ts';

export function Head({ children }: { readonly children?: ReactNode }) {
  return (
    <header className="top">
      <h1>{APPLICATION_NAME}</h1>
      {children}
    </header>
  );
}
