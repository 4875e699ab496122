/*
 * Holds the path data of the icons by name, some drawn here and some shared with the page
 * components, and derives the type of a valid name from it. `folder` is drawn here, while
 * `newFolder` takes the shared folder.
 */
import { ICON_PATHS } from '../components/icon-paths.ts';

/** Drawn in strokes on a field of 24 by 24. */
export const iconPaths = {
  check: ICON_PATHS.check,
  drive:
    'M5.5 8h13A2.5 2.5 0 0 1 21 10.5v3A2.5 2.5 0 0 1 18.5 16h-13A2.5 2.5 0 0 1 3 13.5v-3A2.5 2.5 0 0 1 5.5 8ZM17.2 12h.01',
  file: 'M13.5 3H7.2A2.2 2.2 0 0 0 5 5.2v13.6A2.2 2.2 0 0 0 7.2 21h9.6a2.2 2.2 0 0 0 2.2-2.2V8.5ZM13.5 3v5.5H19',
  folder:
    'M3 7.2A2.2 2.2 0 0 1 5.2 5h3.5a2 2 0 0 1 1.6.8L12 8h6.8A2.2 2.2 0 0 1 21 10.2v7.6a2.2 2.2 0 0 1-2.2 2.2H5.2A2.2 2.2 0 0 1 3 17.8Z',
  home: 'M3.5 11.5L12 4.5l8.5 7M6 9.8V17.8A2.2 2.2 0 0 0 8.2 20h7.6a2.2 2.2 0 0 0 2.2-2.2V9.8',
  information: ICON_PATHS.info,
  newFolder: ICON_PATHS.folder,
  next: 'M9.5 6.5L15 12l-5.5 5.5',
  question: 'M12 3a9 9 0 1 0 0 18a9 9 0 0 0 0 -18ZM9.6 9.6a2.5 2.5 0 1 1 3.6 2.3c-.8.4-1.2.9-1.2 1.7M12 16.5h.01',
  up: 'M12 19V5.5M6 11L12 5L18 11',
  warning: ICON_PATHS.warning,
} as const;

/**
 * Follows the keys above, so a new icon needs no second entry here.
 */
export type IconName = keyof typeof iconPaths;
