import type { FolderView } from '../../../src/shared/drawn-files.ts';
import { create, icon, onPress } from './elements.ts';

const mostShown = 4;

/** The way from the root to the folder; of a long one the end, after an ellipsis that leads to what lies above. */
export function drawTrail(trail: FolderView['trail'], go: (path: string) => void): readonly Element[] {
  const hidden = trail.length > mostShown ? trail.slice(0, 1 - mostShown) : [];
  const above = hidden.at(-1);
  const shown = trail.slice(hidden.length);
  return [...(above ? [{ name: '…', path: above.path }] : []), ...shown].flatMap(({ name, path }, index, all) => {
    const isHere = index === all.length - 1;
    const step = create('button', { class: 'step', title: path, 'aria-current': isHere ? 'location' : null }, name);
    if (name === '…') step.ariaLabel = path;
    onPress(step, () => go(path));
    return index === 0 ? [step] : [icon('next'), step];
  });
}
