/*
 * Answers the host window's two questions about file names: what they would change, and to change
 * it for chosen songs. What comes from the window is checked here before FilenameMetadata sees it,
 * and a wrong shape ends in a Refusal. A preview works on the saved settings or on a draft of
 * them, while applying uses the saved ones alone.
 */
import type { FilenameMetadataSelection, filenameMetadata } from '../../../bridges/filename-metadata.ts';
import type { Answers } from '../../../bridges/members.ts';
import { MAX_FILENAME_METADATA_BATCH } from '../../../domain/library/filename-metadata.ts';
import { applySettingsPatch } from '../../../domain/settings/parse-settings.ts';
import { isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { LibraryRunning } from '../library-running.ts';
import { FilenameMetadata } from './filename-metadata.ts';

const MAX_ID_LENGTH = 200;

export function filenameMetadataAnswers(running: LibraryRunning): Answers<typeof filenameMetadata> {
  const metadata = new FilenameMetadata(running);
  return {
    previewFilenameMetadata: (draft, start) => {
      const from = start ?? 0;
      if (typeof from !== 'number' || !Number.isSafeInteger(from) || from < 0) throw new Refusal('Invalid preview.');
      // Without a draft only songs that would change are listed; with one, also those that stay as
      // they are.
      if (draft === undefined || draft === null) return metadata.preview(running.settings, false, from);
      const { metadataTemplates, metadataFormat } = isRecord(draft) ? draft : {};
      // The draft is laid over the settings for this preview only; nothing is saved.
      return metadata.preview(applySettingsPatch(running.settings, { metadataTemplates, metadataFormat }), true, from);
    },
    applyFilenameMetadata: (selected) => {
      if (running.shuttingDown) throw new Refusal('The application is closing.');
      return metadata.apply(parseSelection(selected));
    },
  };
}

function parseSelection(selected: unknown): FilenameMetadataSelection {
  // The order matters: the ids are only taken out once each item is known to be a record. The set
  // shrinks when an id comes twice, which refuses the whole selection.
  const isSelection =
    Array.isArray(selected) &&
    selected.length >= 1 &&
    selected.length <= MAX_FILENAME_METADATA_BATCH &&
    selected.every(isSelected) &&
    new Set(selected.map(({ id }) => id)).size === selected.length;
  if (!isSelection) throw new Refusal('Invalid filename metadata selection.');
  return selected;
}

function isSelected(item: unknown): item is FilenameMetadataSelection[number] {
  if (!isRecord(item)) return false;
  const { id, token } = item;
  // A token is a SHA-256 digest as 64 lower-case hex digits, just as the preview hands it out.
  return (
    typeof id === 'string' && id.length <= MAX_ID_LENGTH && typeof token === 'string' && /^[\da-f]{64}$/.test(token)
  );
}
