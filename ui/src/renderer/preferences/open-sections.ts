import type { PreferenceSection, PreferenceTopic } from './preference-sections.ts';
import { matchesPreferenceTerms } from './preferences-search.ts';

/** The ids of the sections that are open. */
export type OpenSections = readonly string[];

export function isTopicFound(terms: readonly string[], section: PreferenceSection, topic: PreferenceTopic): boolean {
  return matchesPreferenceTerms(terms, section.title, topic.title ?? '', topic.keywords);
}

export function isSectionFound(terms: readonly string[], section: PreferenceSection): boolean {
  return section.topics.some((topic) => isTopicFound(terms, section, topic));
}

/** A search that leaves one section opens it; any other closes them all. */
export function openAfterSearch(sections: readonly PreferenceSection[], terms: readonly string[]): OpenSections {
  const found = sections.filter((section) => isSectionFound(terms, section));
  return terms.length > 0 && found.length === 1 ? found.map(({ id }) => id) : [];
}

export function openAfterClick(open: OpenSections, id: string, keepOthers: boolean): OpenSections {
  if (open.includes(id)) return open.filter((other) => other !== id);
  return keepOthers ? [...open, id] : [id];
}

/** The section with this id, or the one that holds the topic with it. */
export function sectionAt(sections: readonly PreferenceSection[], place: string): string | null {
  return sections.find(({ id, topics }) => id === place || topics.some((topic) => topic.id === place))?.id ?? null;
}
