/*
 * Keeps the look of the page in step with the state. `markAppearance` follows theme, accent and
 * font and writes them to the root element; `themeOf` works out night or day from the setting and
 * what the system prefers.
 */
import { appearanceFontStack } from '../../../../src/domain/settings/vocabularies.ts';
import { resolveMelvaneTheme } from '../../../../src/domain/settings/workspace.ts';
import { follow, type LiveRecord } from '../../components/live-record.ts';
import type { HostState } from './host-state.ts';

export const themeOf = ({ settings, systemPrefersDark }: HostState): 'night' | 'day' =>
  resolveMelvaneTheme(settings.appearance, systemPrefersDark);

/** The styles read theme, accent and font from the root of the page. */
export function markAppearance(state: LiveRecord<HostState>): void {
  // Entries of `dataset` become attributes such as `data-theme`, which style rules can select by.
  const { dataset, style } = document.documentElement;
  follow(
    state,
    (current) => [themeOf(current), current.settings.accentColor, current.settings.fontFamily],
    ([theme, accent, font]) => {
      dataset.theme = theme;
      dataset.accent = accent;
      style.setProperty('--melvane-font-family', appearanceFontStack(font) ?? '');
    },
  );
}
