import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { readSmallFileNow } from '../machine/read-file.ts';
import { replaceFileNow } from '../machine/replace-file.ts';
import { isRecord } from '../shared/record.ts';
import { PAGE_HOST } from './page-server.ts';

const MAX_BYTES = 64 * 1024 * 1024;

/** The browser's name for the window that it opens by itself. */
const FIRST_WINDOW = `${PAGE_HOST}_/start`;

/** For the very first start: small, in the middle of the usual monitor. */
const USUAL_PLACE = {
  left: 650,
  top: 360,
  right: 1270,
  bottom: 720,
  maximized: false,
  work_area_left: 0,
  work_area_top: 0,
  work_area_right: 1920,
  work_area_bottom: 1080,
};

/** Sets what the browser has no switch for; all else in the file is its own. */
export function writePreferences(browserFolder: string): void {
  const file = join(browserFolder, 'Default/Preferences');
  // On Linux the browser's own colours then come from the theme too, instead of its usual white.
  const preferences = readRecord(file) ?? { extensions: { theme: { system_theme: 1 } } };
  const browser = recordIn(preferences, 'browser');
  const places = recordIn(browser, 'app_window_placement');
  // It opens where it stood last, and not somewhere else first. The browser keeps that place by itself, but takes the
  // dots of the name for steps, and then looks for the whole name.
  const steps = FIRST_WINDOW.split('.');
  const last = steps.reduce(recordIn, places);
  const place = 'left' in last ? last : USUAL_PLACE;
  if (JSON.stringify(places[FIRST_WINDOW]) === JSON.stringify(place)) return;
  const app_window_placement = { ...places, [FIRST_WINDOW]: place };
  mkdirSync(join(browserFolder, 'Default'), { recursive: true, mode: 0o700 });
  replaceFileNow(file, JSON.stringify({ ...preferences, browser: { ...browser, app_window_placement } }));
}

type Members = Readonly<Record<string, unknown>>;

function recordIn(record: Members, name: string): Members {
  const value = record[name];
  return isRecord(value) ? value : {};
}

/** Null for a new profile, and for a file that the browser could not read either. */
function readRecord(file: string): Members | null {
  try {
    const value: unknown = JSON.parse(readSmallFileNow(file, MAX_BYTES).toString());
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
