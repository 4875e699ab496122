import { dirname, join } from 'node:path';
import type { Running } from '../running.ts';

/** Null: the host gave up, or there is no window to ask in. */
export interface SessionDialogs {
  chooseNew(): Promise<string | null>;
  chooseSaved(): Promise<string | null>;
}

/** They begin where the last session was saved or loaded in this run, wherever songs were imported from since. */
export function createSessionDialogs(running: Running): SessionDialogs {
  let folder: string | null = null;
  const remember = (path: string | null) => {
    if (path !== null) folder = dirname(path);
    return path;
  };
  return {
    async chooseNew() {
      const { hostWindow, desktop } = running;
      if (hostWindow === null) return null;
      const path = await desktop.files.saveAs(hostWindow, {
        title: 'Save Session As',
        button: 'Save',
        startAt: join(folder ?? '', 'karaoke-session.json.zsn'),
        filters: [{ name: 'Melvane Session', extensions: ['zsn'] }],
        askBeforeOverwrite: true,
      });
      return remember(path);
    },
    async chooseSaved() {
      const { hostWindow, desktop } = running;
      if (hostWindow === null) return null;
      const path = await desktop.files.openFile(hostWindow, {
        title: 'Load Session',
        button: 'Load',
        startAt: folder,
        filters: [{ name: 'Melvane Sessions', extensions: ['zsn', 'sqlite'] }],
      });
      return remember(path);
    },
  };
}
