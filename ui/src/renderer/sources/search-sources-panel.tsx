/*
 * Shows a box for each source and writes every change straight to the settings. The boxes follow
 * the host's settings and keep no copy of their own, so a failed save leaves them as the settings
 * have them, with a sentence below.
 */
import { applySourceVisibility, effectiveSourceVisibility } from '../../../../src/domain/settings/source-visibility.ts';
import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';
import { Problem } from '../../components/signs.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { SourceToggles } from '../preferences/source-toggles.tsx';
import styles from './sources-view.module.css';

/** Which sources a search includes, saved at once. */
export function SearchSourcesPanel({ sources }: { readonly sources: readonly SourceId[] }) {
  const { settings: saved, state } = useHost();
  const visibility = effectiveSourceVisibility(useHostState(({ settings }) => settings));
  const { busy, message, run } = useAction();
  const show = (source: SourceId, shown: boolean) => {
    // Read at the click and not at the last render, so a change builds on the newest settings.
    // Only the clicked source is replaced; the others keep their effective visibility.
    const { settings } = state.current;
    const next = { ...effectiveSourceVisibility(settings), [source]: shown };
    void run(
      () => saved.write(applySourceVisibility(settings, next)),
      '',
      'Could not save source visibility. Please try again.',
    );
  };
  return (
    <section className={styles.shown} aria-label="Search sources" aria-busy={busy}>
      <h3>Show in Search</h3>
      {/* A box that is really disabled would lose the focus. A click meanwhile changes nothing. */}
      <SourceToggles sources={sources} visibility={visibility} disabled={false} onChange={show} />
      <Problem>{message}</Problem>
    </section>
  );
}
