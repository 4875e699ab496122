/*
 * Tells whether an import phase still counts as running, and turns the outcome of one result row
 * into its label, such as `Duplicate · Review metadata` for a duplicate that also needs review.
 */
import type { ImportPhase, ImportResultRow } from '../../../../src/bridges/library.ts';

export const IMPORT_RESULTS_PAGE_SIZE = 25;

const ACTIVE_PHASES: readonly ImportPhase[] = ['scanning', 'hashing', 'cancelling'];

export const isImportActivePhase = (phase: ImportPhase): boolean => ACTIVE_PHASES.includes(phase);

const OUTCOMES: Readonly<Record<ImportResultRow['outcome'], string>> = {
  imported: 'Imported',
  duplicate: 'Duplicate',
  cancelled: 'Cancelled',
  failed: 'Failed',
};

export function importOutcomeLabel({ outcome, needsReview }: Pick<ImportResultRow, 'outcome' | 'needsReview'>): string {
  return `${OUTCOMES[outcome]}${needsReview ? ' · Review metadata' : ''}`;
}
