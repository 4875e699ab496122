/*
 * Measures how much processor time the host's preview of the display costs, in percent of one
 * core. One started application goes through a still display, a running banner and a playing song,
 * each first without the preview and then with it. The time is read from /proc before and after a
 * stretch of three seconds, summed over all processes that descend from this one.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

const STRETCH_MS = 3000;
/** Until the banner's words come in. */
const ARRIVAL_MS = 4000;
const TICKS_PER_SECOND = 100;

/** What the host's preview costs: of a display that stands still, of one with a banner, and of a song. Linux only. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-preview-'));
  prepareNight(profile, {
    songs: [{ id: 'a', seconds: 120, size: '1920x1080' }],
    requests: [['Ana', 'a']],
    settings: { showNextSingers: true, bannerText: 'Soup of the evening is leek and potato. '.repeat(4) },
  });
  const screens = [
    { width: 1440, height: 900 },
    { width: 1920, height: 1080 },
  ];
  const app = await startApp({ profile, screens });
  try {
    const { host } = app;
    await app.display();
    await host.evaluate(() => qmr.openDisplay());
    const measure = async (preview: boolean, bannerEnabled: boolean) => {
      await host.evaluate(
        async (shown, banner) => {
          const { settings } = await qmr.getSettings();
          const hostVisiblePanels = { ...settings.hostVisiblePanels, preview: shown };
          await qmr.saveSettings({ hostVisiblePanels, bannerEnabled: banner });
        },
        preview,
        bannerEnabled,
      );
      await wait(ARRIVAL_MS);
      const before = usedSeconds();
      await wait(STRETCH_MS);
      // If 1.5 seconds of processor time were used in the 3 seconds, this gives 50. Several busy
      // processes together can exceed 100.
      return ((usedSeconds() - before) / (STRETCH_MS / 1000)) * 100;
    };
    for (const [what, banner] of [
      ['a display that stands still', false],
      ['a running banner', true],
      ['a song of 1920 × 1080', false],
    ] as const) {
      // The song comes last because it goes on playing through both of its measurements.
      if (what.startsWith('a song')) await host.evaluate(() => qmr.playPause());
      const without = await measure(false, banner);
      const watched = await measure(true, banner);
      report(`of a core with the preview of ${what}`, watched, '%', `${without.toFixed(0)} % without`);
    }
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

/** Of all processes that this one has started, and theirs. */
function usedSeconds(): number {
  const processes = new Map<number, { readonly parent: number; readonly ticks: number }>();
  for (const id of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      const status = readFileSync(`/proc/${id}/stat`, 'utf8');
      // The name of the program stands in parentheses and may contain spaces or parentheses
      // itself, so the fields are split after the last one.
      const [, parent, , , , , , , , , , user, system] = status.slice(status.lastIndexOf(')') + 2).split(' ');
      processes.set(Number(id), { parent: Number(parent), ticks: Number(user) + Number(system) });
    } catch {
      // It has ended meanwhile.
    }
  }
  // Climbs from parent to parent until it meets this process. A parent that isn't in the map ends
  // the climb, so this process itself doesn't count.
  const isOurs = (id: number): boolean => {
    const parent = processes.get(id)?.parent;
    return parent !== undefined && (parent === process.pid || isOurs(parent));
  };
  return [...processes].reduce((sum, [id, { ticks }]) => sum + (isOurs(id) ? ticks : 0), 0) / TICKS_PER_SECOND;
}
