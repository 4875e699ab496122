/*
 * Answers a preview of metadata read from filenames, in parts of at most 500 versions, with names
 * it puts together itself. The real parser and template check from the domain code do the work, so
 * the proposals are those that the rules give for such names.
 */
import { filenameMetadata } from '../../src/bridges/filename-metadata.ts';
import { proposeMetadata } from '../../src/domain/library/metadata-proposal.ts';
import { validateMetadataTemplates } from '../../src/domain/library/metadata-template.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

const PART = 500;

/** Every local song lies in a file that is named after its DJ code, artist and title. Applying always works. */
export function answerFilenameMetadata({ answer }: AnsweredBridge, state: () => ShowState): void {
  answer(filenameMetadata.previewFilenameMetadata, async (draft, start) => {
    // Lets other work of the page run between two parts.
    await new Promise((resolve) => setTimeout(resolve));
    const templates = validateMetadataTemplates(draft?.metadataTemplates);
    const from = start ?? 0;
    const { versions } = state();
    const proposals = versions.slice(from, from + PART).flatMap((version) => {
      // "Kettle Song" becomes "SBN-0077 - Oona Brakespeare - Kettle Song.mp4".
      const filename = `${[version.djCode ?? 'PRL-7', version.artist, version.title].join(' - ')}.mp4`;
      const proposed = proposeMetadata(version, `/media/${filename}`, templates, 'filename');
      // A version without a proposal is left out, so a part can hold fewer than 500 rows; `next`
      // counts versions, not rows.
      if (!proposed) return [];
      const { next, ambiguous, fields } = proposed;
      const { id, artist: oldArtist, title: oldTitle } = version;
      const changed = fields.some(({ before, after }) => before !== after);
      const { artist, title } = next;
      return [{ id, filename, oldArtist, oldTitle, artist, title, ambiguous, token: id, changed, fields }];
    });
    return { proposals, next: from + PART < versions.length ? from + PART : null };
  });
  answer(filenameMetadata.applyFilenameMetadata, (selected) => ({ updated: selected.length, failedIds: [] }));
}
