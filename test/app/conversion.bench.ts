/*
 * Compares the pictures that a playing song loses while a disc is converted with those lost when
 * nothing runs beside it. The song is played on the singer display, and the measuring helper is
 * given a callback that starts a conversion, lets it run for one stretch and stops it. The
 * conversion runs from this process, not through the application's bridge.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import '../../ui/src/window-bridges.ts';
import { convertCdg } from '../../src/main/library/lyric-pairs/convert-cdg.ts';
import { cdgDisc, writeTone } from '../../src/main/library/lyric-pairs/pairs.fixture.ts';
import type { Report } from '../../tools/bench.ts';
import { prepareNight } from './karaoke-night.ts';
import { lostPictures, STRETCH_MS } from './lost-pictures.ts';
import { startApp } from './start-app.ts';

const BACKDROP = join(import.meta.dirname, '../../assets/backdrops/qmr-karaoke-v3.mp4');

export const onlyWhenNamed = true;

/** How many pictures of a playing song are lost while a disc is converted, in turn with stretches without it. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-conversion-'));
  prepareNight(profile, {
    songs: [{ id: 'a', seconds: 120, size: '1920x1080' }],
    requests: [['Ana', 'a']],
    settings: {},
  });
  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const display = await app.display();
    await app.host.evaluate(() => qmr.playPause());
    // Counting begins after the first second, so the start of playback isn't measured.
    await display.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 1);
    let conversions = 0;
    const lost = await lostPictures(display, async () => {
      // Gives each conversion files of its own: disc-1.mp3, disc-1.cdg and disc-1.mp4, then disc-2
      // and so on.
      conversions += 1;
      const { end } = startConversion(profile, conversions);
      await wait(STRETCH_MS);
      await end();
    });
    report('pictures lost while a disc is converted', lost.beside, '%', `${lost.alone.toFixed(1)} % without`);
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

function startConversion(folder: string, number: number) {
  const [audio, lyrics, output] = ['mp3', 'cdg', 'mp4'].map((end) => join(folder, `disc-${number}.${end}`)) as [
    string,
    string,
    string,
  ];
  writeTone(audio, 300);
  writeFileSync(lyrics, cdgDisc(300, [{ at: 0, fill: 0 }]));
  const cancellation = new AbortController();
  // The rejection is caught right here, because the abort comes later and must not end the
  // benchmark.
  const ended = convertCdg({ audio, lyrics, output, backdrop: BACKDROP }, cancellation.signal, () => {}).catch(
    () => {},
  );
  return {
    // Waits until the conversion has really ended. Otherwise it could run on into the next
    // stretch, or write to the folder while that is removed.
    async end() {
      cancellation.abort();
      await ended;
    },
  };
}
