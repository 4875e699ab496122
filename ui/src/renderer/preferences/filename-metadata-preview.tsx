/*
 * Lets the user try the draft's filename templates on the library and apply the results to chosen
 * songs. useFilenameMetadata holds the proposals, the selection and the running work; this
 * component adds paging and decides what may be pressed. A preview fills the proposals, the table
 * ticks songs by id, and apply works on that selection. Previewing works with unsaved templates,
 * applying needs them saved. Once the templates no longer match the proposals, the table gives way
 * to a request to preview again.
 */
import { useState } from 'react';
import type { FilenameMetadataProposal } from '../../../../src/bridges/filename-metadata.ts';
import { HelpButton } from '../../components/help-button.tsx';
import { Note, Problem, Spinner } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHostState } from '../host/host.ts';
import { Pager } from '../library/files/pager.tsx';
import styles from './filename-metadata-preview.module.css';
import { FilenameMetadataTable } from './filename-metadata-table.tsx';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow } from './rows.tsx';
import { type PreviewMessage, useFilenameMetadata } from './use-filename-metadata.ts';

/** In songs: one with several fields counts once. */
const FILENAME_PREVIEW_PAGE_SIZE = 25;

/** What the templates would make of the songs that are in the library already. */
export function FilenameMetadataPreview() {
  const { metadataTemplates, metadataFormat } = usePreferences().draft;
  const saved = useHostState((state) => state.settings);
  const [page, setPage] = useState(0);
  const { proposals, isStale, selected, setSelected, work, message, preview, apply } = useFilenameMetadata({
    metadataTemplates,
    metadataFormat,
  });
  // Compares by content, since draft and saved settings may hold different arrays with the same
  // lines. The order of the templates counts too: swapping two lines blocks Apply until the
  // preferences are saved.
  const canApply =
    JSON.stringify([metadataTemplates, metadataFormat]) ===
    JSON.stringify([saved.metadataTemplates, saved.metadataFormat]);
  const busy = work !== null;
  // Taken from all proposals, not from the page in view: Select changed songs also ticks songs on
  // other pages, and the count on the Apply button includes them.
  const changed = proposals.filter((proposal) => proposal.changed);
  // With 60 proposals and page 2, first is 50 and shown holds the last 10. The pager reads 51–60
  // of 60 and offers no next page, as 50 + 10 isn't below 60.
  const first = page * FILENAME_PREVIEW_PAGE_SIZE;
  const shown = proposals.slice(first, first + FILENAME_PREVIEW_PAGE_SIZE);

  // Builds a new Set instead of changing the old one, because React takes the same object for no
  // change. The id is removed first and added again only when ticked.
  const select = ({ id }: FilenameMetadataProposal, isSelected: boolean) => {
    const others = [...selected].filter((one) => one !== id);
    setSelected(new Set(isSelected ? [...others, id] : others));
  };
  // Goes back to the first page before either action, since the new list may be shorter: staying
  // on page 3 with 20 proposals left would show an empty table.
  const begin = (action: () => Promise<void>) => {
    setPage(0);
    void action();
  };
  return (
    <div className={styles.preview}>
      <div>
        <ButtonRow>
          <SteadyButton disabled={busy} onClick={() => begin(preview)}>
            Preview filename metadata changes
          </SteadyButton>
          <HelpButton
            info
            label="Filename metadata preview help"
            text="Shows which fields your current templates extract from library filenames, including values already saved. Previewing makes no changes. Save edited templates before applying changes to existing tracks."
          />
        </ButtonRow>
        <div className={styles.message}>
          {busy ? (
            <Note role="status">
              <Spinner />
              {work === 'previewing' ? 'Reading filenames…' : 'Updating songs…'}
            </Note>
          ) : (
            <Outcome {...(proposals.length > 0 && isStale ? STALE : message)} />
          )}
        </div>
      </div>
      {proposals.length > 0 && !isStale && (
        <>
          <ButtonRow>
            <Note role="status">{`${proposals.length} matched · ${changed.length} with changes`}</Note>
            {changed.length > 0 && (
              <>
                <SteadyButton disabled={busy} onClick={() => setSelected(new Set(changed.map(({ id }) => id)))}>
                  Select changed songs
                </SteadyButton>
                <SteadyButton disabled={busy || selected.size === 0} onClick={() => setSelected(new Set())}>
                  Clear selection
                </SteadyButton>
                <SteadyButton disabled={busy || selected.size === 0 || !canApply} onClick={() => begin(apply)}>
                  {`Apply ${selected.size} selected`}
                </SteadyButton>
              </>
            )}
            {!canApply && (
              <HelpButton
                info
                label="Apply preview help"
                text="Save preferences, reopen the preview, and select the songs you want to update."
              />
            )}
          </ButtonRow>
          <FilenameMetadataTable proposals={shown} selected={selected} disabled={busy} onSelect={select} />
          {proposals.length > FILENAME_PREVIEW_PAGE_SIZE && (
            <Pager
              text={`${first + 1}–${first + shown.length} of ${proposals.length}`}
              onPrevious={page > 0 && !busy ? () => setPage(page - 1) : null}
              onNext={first + shown.length < proposals.length && !busy ? () => setPage(page + 1) : null}
            />
          )}
        </>
      )}
    </div>
  );
}

/**
 * Stands in for the hook's own message while old proposals are around but outdated. It is read
 * only when the component renders, after the module has been evaluated, so it can be declared
 * below its use.
 */
const STALE: PreviewMessage = { text: 'The templates changed. Run Preview again.', failed: false };

function Outcome({ text, failed }: PreviewMessage) {
  return failed ? <Problem>{text}</Problem> : <Note role="status">{text}</Note>;
}
