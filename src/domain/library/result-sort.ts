import { isLibraryResultField } from './result-fields.ts';
import { compareTexts } from './text-order.ts';

export const DEFAULT_LIBRARY_SORT = 'date-desc';

export type SortDirection = 'asc' | 'desc';

export interface LibraryFieldSort {
  readonly field: string;
  readonly direction: SortDirection;
}

/** The column that a list is sorted by, or null when it stands in the order of import. */
export function activeLibrarySort(sort: string): LibraryFieldSort | null {
  const split = sort.lastIndexOf('-');
  const field = sort.slice(0, Math.max(split, 0));
  const direction = sort.slice(split + 1);
  if (!isLibraryResultField(field) || (direction !== 'asc' && direction !== 'desc')) return null;
  return { field, direction };
}

export function isLibraryResultSort(value: unknown): value is string {
  if (typeof value !== 'string') return false;
  return value === 'import-oldest' || value === 'import-newest' || activeLibrarySort(value) !== null;
}

/** What a click on a column's heading makes of the sort: up, down, then the order of import. */
export function nextLibrarySort(current: string, field: string): string {
  if (current === `${field}-asc`) return `${field}-desc`;
  return current === `${field}-desc` ? 'import-oldest' : `${field}-asc`;
}

type SortValue = number | string | null | undefined;

/** Cells without a value come last in both directions. */
export function compareLibrarySortValues(a: SortValue, b: SortValue, direction: SortDirection): number {
  if (!isPresent(a)) return isPresent(b) ? 1 : 0;
  if (!isPresent(b)) return -1;
  return direction === 'asc' ? compareValues(a, b) : compareValues(b, a);
}

function compareValues(a: number | string, b: number | string): number {
  return typeof a === 'number' && typeof b === 'number' ? a - b : compareTexts(String(a), String(b));
}

function isPresent(value: SortValue): value is number | string {
  return typeof value === 'number' ? Number.isFinite(value) : typeof value === 'string' && /\S/.test(value);
}
