import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const THEME = 'application';

/** Where the two versions of GTK keep the dark theme that comes with them: title bars that the browser draws need it. */
const darkThemes = { 'gtk-3.0': 'Adwaita/gtk-contained-dark.css', 'gtk-4.0': 'Default/gtk-dark.css' };

/**
 * On Linux a window shows the colour of the desktop's theme until the browser has drawn it, whenever it opens or comes
 * back: a white flash, seen by everybody in a dark room. So the browser gets a theme of its own, in our colour. Gives
 * the variables that it has to be started with.
 *
 * Pages still follow the system's choice of light or dark, which comes another way. Desktops too old for that count as
 * dark.
 */
export function giveWindowsColour(browserFolder: string, colour: string): Readonly<Record<string, string>> {
  if (process.platform !== 'linux') return {};
  const prefix = join(browserFolder, 'theme');
  for (const [version, darkTheme] of Object.entries(darkThemes)) {
    const folder = join(prefix, 'share/themes', THEME, version);
    const lines = [
      `@import url("resource:///org/gtk/libgtk/theme/${darkTheme}");`,
      `window, .background, .view, textview text { background-color: ${colour}; }`,
    ];
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'gtk.css'), `${lines.join('\n')}\n`);
  }
  return { GTK_DATA_PREFIX: prefix, GTK_THEME: THEME };
}
