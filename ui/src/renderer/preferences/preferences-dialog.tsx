/*
 * Runs the Preferences dialog: it holds the search text and the open sections, provides the draft
 * to the controls and writes the changes on save. Typing a search sets the open sections anew, and
 * clicks then change them one by one. A request for a place, or an invalid field on save, goes
 * through `reveal`, which clears the search so that the target can be seen. All sections stay
 * mounted while closed or filtered out, which keeps their input and lets `save` check every field.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { IconButton } from '../../components/button.tsx';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { HelpButton } from '../../components/help-button.tsx';
import { EmptyNote } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { isSectionFound, type OpenSections, openAfterClick, openAfterSearch, sectionAt } from './open-sections.ts';
import { PreferenceSection } from './preference-section.tsx';
import { preferenceSections } from './preference-sections.ts';
import { PreferencesContext } from './preferences-context.ts';
import styles from './preferences-dialog.module.css';
import { preferenceSearchTerms } from './preferences-search.ts';
import { SearchField } from './search-field.tsx';
import { usePreferencesEdit } from './use-preferences-edit.ts';

/** Everything that the host can choose once. Nothing of it acts before it is saved, except where a button says so. */
export function PreferencesDialog({ section: place, request, close }: OpenDialog<'preferences'>) {
  const { state, settings, whileBusy } = useHost();
  // Built once per mounted dialog, so a relay that comes or goes meanwhile doesn't add or remove
  // controls under the user's hands.
  const [sections] = useState(() => preferenceSections(state.current.relayOrigin));
  const [searchText, setSearchText] = useState('');
  const [open, setOpen] = useState<OpenSections>([]);
  /** What a button of a section couldn't do. */
  const [failure, setFailure] = useState('');
  const { busy: saving, message: problem, run, forget } = useAction();
  // Drops the message of the last save, so that only the newer failure is left.
  const tell = useCallback(
    (text: string) => {
      forget();
      setFailure(text);
    },
    [forget],
  );
  const { preferences, changes } = usePreferencesEdit(tell);
  const list = useRef<HTMLDivElement>(null);

  // Keeps the same array while the text is unchanged; a new one on each render would redraw every
  // memoized section.
  const terms = useMemo(() => preferenceSearchTerms(searchText), [searchText]);
  const search = (text: string) => {
    setSearchText(text);
    setOpen(openAfterSearch(sections, preferenceSearchTerms(text)));
  };
  // Works from `current`, so the callback never changes and the sections needn't be redrawn for
  // it.
  const toggle = useCallback(
    (id: string, altKey: boolean) => setOpen((current) => openAfterClick(current, id, altKey)),
    [],
  );
  /** Opens one section alone, which is drawn when this returns. */
  const reveal = useCallback((id: string) => {
    // Both updates must be in the document before the caller goes on, since a field in a closed or
    // hidden section can't take the focus.
    flushSync(() => {
      setSearchText('');
      setOpen([id]);
    });
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another request asks for the place again.
  useEffect(() => {
    const id = sectionAt(sections, place);
    if (id === null) return;
    // Waits for a frame because `flushSync` can't flush while React is still running effects. The
    // cleanup cancels the frame if the place changes or the dialog goes first.
    const frame = requestAnimationFrame(() => {
      reveal(id);
      const target = list.current?.querySelector(`[data-place="${place}"]`);
      target?.scrollIntoView({ block: 'start' });
      target?.querySelector<HTMLElement>('summary, h3')?.focus({ preventScroll: true });
    });
    return () => cancelAnimationFrame(frame);
  }, [sections, place, request, reveal]);

  /** False: there is none. */
  const revealInvalidField = (): boolean => {
    // Comes in document order, so the topmost invalid field is the one shown, even if its section
    // is closed.
    const fields = [...(list.current?.querySelectorAll<HTMLInputElement>('input, select, textarea') ?? [])];
    const [first] = fields.filter((field) => !field.checkValidity());
    if (!first) return false;
    const section = first.closest('details');
    // Only a field out of sight needs `reveal`; otherwise the search and the other open sections
    // stay as they are. `[hidden]` covers topics that the search filtered out of an open section.
    if (section && (!section.open || first.closest('[hidden]'))) reveal(section.dataset.place ?? '');
    first.focus();
    return true;
  };
  const save = () => {
    // Nothing is written while a save is running or a field is invalid.
    if (saving || revealInvalidField()) return;
    setFailure('');
    void run(
      () =>
        whileBusy(async () => {
          // If the write fails, `close` isn't reached, so the dialog stays with the draft and
          // `run` supplies the message.
          await settings.write(changes());
          // Preferences that were asked for meanwhile open when the window isn't busy any more.
          close();
        }),
      '',
      (reason, isClosed) => (isClosed ? `Could not save preferences: ${reason}` : reason),
    );
  };

  // Hidden sections are still rendered, so the empty note needs its own test of the same terms.
  const isNothingFound = !sections.some((section) => isSectionFound(terms, section));
  return (
    <Dialog
      title="Preferences"
      tools={
        <>
          <HelpButton
            label="Saving preferences help"
            text="Expand one section or hold Alt or Option while opening another. Save to apply preferences. Logo selection and keyboard shortcuts save separately."
          />
          <span className={styles.close}>
            <IconButton icon="close" label="Close preferences" disabled={saving} onClick={close} />
          </span>
        </>
      }
      width={720}
      tall
      // A failed save has to be seen here.
      onCancel={saving ? null : close}
      onSubmit={save}
    >
      <div className={styles.search}>
        <SearchField autoFocus label="Search preferences" value={searchText} onChange={search} />
        <SteadyButton disabled={open.length === 0} onClick={() => setOpen([])}>
          Collapse all
        </SteadyButton>
      </div>
      <div ref={list} className={styles.list}>
        {/* What is typed while they are saved would go with the dialog. */}
        <fieldset className={styles.sections} disabled={saving}>
          <PreferencesContext value={preferences}>
            {sections.map((section) => (
              <PreferenceSection
                key={section.id}
                section={section}
                terms={terms}
                open={open.includes(section.id)}
                dimmed={open.length > 0 && !open.includes(section.id)}
                onToggle={toggle}
              />
            ))}
          </PreferencesContext>
        </fieldset>
        {isNothingFound && <EmptyNote>No preferences match your search.</EmptyNote>}
      </div>
      <DialogButtons>
        <p className={styles.failure} role="alert">
          {failure || problem}
        </p>
        <SteadyButton disabled={saving} onClick={close}>
          Cancel
        </SteadyButton>
        <SteadyButton type="submit" tone="primary" disabled={saving}>
          Save preferences
        </SteadyButton>
      </DialogButtons>
    </Dialog>
  );
}
