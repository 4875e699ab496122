/*
 * Proposes metadata for library songs from their filenames and applies the proposals that the host
 * has selected. A preview walks the library part by part and publishes what it has found so far,
 * together with a key of the draft it was made from. Applying sends the selected ids and tokens in
 * batches, then keeps only the proposals that are still open. Both share the work and message
 * states, and both end with an empty selection or begin with one.
 */
import { useEffect, useRef, useState } from 'react';
import type { FilenameMetadataDraft, FilenameMetadataProposal } from '../../../../src/bridges/filename-metadata.ts';
import { MAX_FILENAME_METADATA_BATCH } from '../../../../src/domain/library/filename-metadata.ts';
import { failureText } from '../host/action-runner.ts';
import { useHost } from '../host/host.ts';

export interface PreviewMessage {
  readonly text: string;
  readonly failed: boolean;
}

interface Preview {
  /** Null: there was none yet, or it failed. */
  readonly proposals: readonly FilenameMetadataProposal[] | null;
  /** What it was made from. */
  readonly key: string;
}

const NO_MESSAGE: PreviewMessage = { text: '', failed: false };

/** Looks at the whole library part by part, and changes what the host has chosen of it. */
export function useFilenameMetadata(draft: FilenameMetadataDraft) {
  const { bridge } = useHost();
  const [{ proposals, key }, setPreview] = useState<Preview>({ proposals: null, key: '' });
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const [work, setWork] = useState<'previewing' | 'applying' | null>(null);
  const [message, setMessage] = useState(NO_MESSAGE);
  // A ref and not state, because the preview loop outlives the render that started it and has to
  // see the current value. After unmounting it asks for no further part.
  const isShown = useRef(true);
  useEffect(
    () => () => {
      isShown.current = false;
    },
    [],
  );

  const preview = async () => {
    setWork('previewing');
    setMessage(NO_MESSAGE);
    setSelected(new Set());
    // Taken once at the start, so all parts carry the key of the draft they were asked with.
    // Editing the draft meanwhile makes the result stale.
    const asked = JSON.stringify(draft);
    let found: readonly FilenameMetadataProposal[] = [];
    try {
      // The bridge names where the next part starts. Replies with next 200, then 400, then null
      // make three calls, from 0, 200 and 400.
      for (let start: number | null = 0; start !== null && isShown.current; ) {
        const part: Awaited<ReturnType<typeof bridge.previewFilenameMetadata>> = await bridge.previewFilenameMetadata(
          draft,
          start,
        );
        found = [...found, ...part.proposals];
        setPreview({ proposals: found, key: asked });
        start = part.next;
      }
      if (found.length === 0) setMessage({ text: 'No library filenames matched these templates.', failed: false });
    } catch (error) {
      // Parts already shown are dropped too, so a failed preview can't be applied by halves.
      setPreview({ proposals: null, key: '' });
      setMessage({ text: `Preview failed: ${failureText(error)}`, failed: true });
    }
    setWork(null);
  };

  const apply = async () => {
    const chosen = (proposals ?? []).filter(({ id }) => selected.has(id));
    setWork('applying');
    setMessage(NO_MESSAGE);
    let updated = 0;
    let failure = '';
    const failed = new Set<string>();
    // A failed batch doesn't stop the later ones. With a maximum of 100, 250 chosen songs would go
    // out as 100, 100 and 50.
    for (let start = 0; start < chosen.length; start += MAX_FILENAME_METADATA_BATCH) {
      const batch = chosen.slice(start, start + MAX_FILENAME_METADATA_BATCH).map(({ id, token }) => ({ id, token }));
      try {
        const reply = await bridge.applyFilenameMetadata(batch);
        updated += reply.updated;
        for (const id of reply.failedIds) failed.add(id);
      } catch (error) {
        // Keeps the first error only. The whole batch counts as failed, since no reply says which
        // of its songs went through.
        failure ||= failureText(error);
        for (const { id } of batch) failed.add(id);
      }
    }
    setMessage({ text: resultText(updated, failed.size, failure), failed: false });
    // With A, B and C proposed, A and B selected and B failed, B and C remain. The key stays, as
    // they still come from the same draft.
    setPreview({ proposals: (proposals ?? []).filter(({ id }) => !selected.has(id) || failed.has(id)), key });
    setSelected(new Set());
    setWork(null);
  };

  return {
    proposals: proposals ?? [],
    isStale: key !== JSON.stringify(draft),
    selected,
    setSelected,
    work,
    message,
    preview,
    apply,
  };
}

/**
 * One updated and two failed give "1 song updated. 2 could not be applied. Preview again before
 * retrying." Empty parts are filtered out before joining.
 */
function resultText(updated: number, failed: number, failure: string): string {
  return [
    `${updated} ${updated === 1 ? 'song' : 'songs'} updated.`,
    failed > 0 ? `${failed} could not be applied. Preview again before retrying.` : '',
    failure,
  ]
    .filter(Boolean)
    .join(' ');
}
