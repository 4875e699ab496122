import type { Bridge } from './members.ts';
import { shell } from './shell.ts';
import { shortcuts } from './shortcuts.ts';
import { show } from './show.ts';

/** Everything that the host window can ask for and hear: `qmr` in its page. */
export const hostBridge = { ...show, ...shell, ...shortcuts };

export type HostBridge = Bridge<typeof hostBridge>;
