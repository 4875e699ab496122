/*
 * Holds page sizes and a wording for each reason why a media file cannot be used.
 */
import type { MediaLocationReason } from '../../../../src/bridges/library.ts';

export const MEDIA_MANAGER_PAGE_SIZE = 40;
export const MEDIA_REVIEW_PAGE_SIZE = 40;

export const MISSING_FILE_REASONS: Readonly<Record<MediaLocationReason, string>> = {
  missing: 'File not found',
  unavailable: 'Storage unavailable',
  invalid: 'Empty or invalid file',
};
