/*
 * Asks the host to pick a screen by button and gives back the one picked, provided it is still
 * connected. Button and screen share an index, which is why "Cancel" has to stay last.
 */
import type { Screen } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import { warning } from '../windows/host-warning.ts';

/** Lets the host say where the singers look. Null: nowhere. */
export async function chooseScreen(running: Running): Promise<Screen | null> {
  const screens = running.desktop.screens.all();
  const answer = await running.askHost({
    kind: 'question',
    picture: null,
    title: 'Choose singer display',
    message: 'Choose the display for singers',
    detail: 'Playback will pause if this display is disconnected.',
    buttons: [...screens.map(screenLabel), 'Cancel'],
    default: screens.length,
    cancel: screens.length,
  });
  const chosen = screens[answer];
  // "Cancel" has the index `screens.length`, where there is no screen.
  if (!chosen || running.shuttingDown) return null;
  if (running.desktop.screens.all().some(({ id }) => id === chosen.id)) return chosen;
  await running.askHost(warning('That display is no longer available. Choose another display.', ''));
  return null;
}

/**
 * The number is the place in the list, counted from 1, and not the screen's id.
 */
function screenLabel({ primary, bounds }: Screen, index: number): string {
  return `${primary ? 'Primary' : `Display ${index + 1}`} (${bounds.width} × ${bounds.height})`;
}
