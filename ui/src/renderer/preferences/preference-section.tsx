/*
 * Draws one collapsible section with its topics, showing those that the search finds. The parent
 * owns which sections are open; a click only reports the id and the Alt key. Memoizing helps as
 * long as the parent passes the same `terms` and `onToggle` between renders.
 */
import { memo } from 'react';
import { Summary } from '../../components/summary.tsx';
import { isTopicFound } from './open-sections.ts';
import styles from './preference-section.module.css';
import type { PreferenceSection as Section } from './preference-sections.ts';

interface PreferenceSectionProps {
  readonly section: Section;
  readonly terms: readonly string[];
  readonly open: boolean;
  /** Another section is open. */
  readonly dimmed: boolean;
  readonly onToggle: (id: string, altKey: boolean) => void;
}

/** What is closed or not found is only hidden: its fields keep what was typed, and are checked before a save. */
export const PreferenceSection = memo(function PreferenceSection({
  section,
  terms,
  open,
  dimmed,
  onToggle,
}: PreferenceSectionProps) {
  // Runs parallel to `section.topics`, so both must keep the same order; one match is enough to
  // show the section.
  const found = section.topics.map((topic) => isTopicFound(terms, section, topic));
  return (
    <details className={styles.section} open={open} hidden={!found.includes(true)} data-place={section.id}>
      <Summary
        className={dimmed ? styles.dimmed : undefined}
        onClick={(event) => {
          // Stops the browser from toggling the details element itself, which would put it out of
          // step with `open`.
          event.preventDefault();
          onToggle(section.id, event.altKey);
        }}
      >
        {section.title}
      </Summary>
      {section.topics.map(({ id, title, Controls }, index) => (
        <section key={title ?? ''} className={styles.topic} hidden={!found[index]} data-place={id} aria-label={title}>
          {title && <h3 tabIndex={-1}>{title}</h3>}
          {Controls && <Controls />}
        </section>
      ))}
    </details>
  );
});
