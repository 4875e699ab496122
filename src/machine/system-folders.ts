/*
 * Works out for each platform the folder where a user's application data or cache belongs. The
 * result depends on the arguments alone, and whether the folder exists isn't checked.
 */
import { isAbsolute, join } from 'node:path';

export type Environment = Readonly<Record<string, string | undefined>>;

export function findApplicationDataFolder(platform: NodeJS.Platform, environment: Environment, home: string): string {
  if (platform === 'win32') return environment.APPDATA || join(home, 'AppData', 'Roaming');
  if (platform === 'darwin') return join(home, 'Library', 'Application Support');
  const chosen = environment.XDG_CONFIG_HOME;
  // An unset, empty or relative value is passed over: `conf` with the home `/home/a` gives
  // `/home/a/.config`.
  return chosen && isAbsolute(chosen) ? chosen : join(home, '.config');
}

export function findCacheFolder(platform: NodeJS.Platform, environment: Environment, home: string): string {
  if (platform === 'win32') return environment.LOCALAPPDATA || join(home, 'AppData', 'Local');
  if (platform === 'darwin') return join(home, 'Library', 'Caches');
  const chosen = environment.XDG_CACHE_HOME;
  return chosen && isAbsolute(chosen) ? chosen : join(home, '.cache');
}
