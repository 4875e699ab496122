/*
 * Plays the part of the singer display: it answers music commands and turns each new song into a
 * series of messages to `songOnDisplay`. A change published through `parts.publishDisplay` may
 * start a song, which then runs by itself until it is over. Songs and answers wait out a
 * standstill through the shared `movesAt`. The window and the desktop are put in place before the
 * bumper music opens.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Chance } from '../../../test/fixtures/chance.ts';
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { BumperCommand } from '../../bridges/display-sounds.ts';
import type { AppWindow, Desktop } from '../../platform/platform.ts';
import type { SingerDisplay } from '../displays/singer-display.ts';
import type { SongTrial } from './song.fixture.ts';

const SECOND_MS = 1_000;

export interface NightDisplay {
  /** It answers nothing for so long. */
  standStill(ms: number): void;
}

interface Listener {
  tell(event: string): void;
  begins(requestId: string): void;
  ends(): void;
  /** After each change of the show that the screens tell. */
  hears(): void;
}

/** The singer display: it plays what it is told to, and says how far it is. */
export async function openNightDisplay(
  { running, parts, services }: SongTrial,
  chance: Chance,
  { tell, begins, ends, hears }: Listener,
): Promise<NightDisplay> {
  let movesAt = 0;
  // The standstill is measured when the wait begins: with 2000 ms of it left, a wait of 50 takes
  // 2050. One that starts during a wait holds up only the next.
  const afterStandstill = (ms: number) => wait(Math.max(0, movesAt - Date.now()) + ms);

  const answer = async ({ id, action }: BumperCommand) => {
    tell(action === 'start' ? '  music' : '  no music');
    await afterStandstill(50 + chance.below(SECOND_MS));
    services.bumperMusic.hearAnswer({ id, ok: true });
  };
  const window: Partial<AppWindow> = {
    send(channel, command) {
      if (channel === displayBridge.onBumperCommand.channel) void answer(command as BumperCommand);
    },
    sendRecord() {},
  };
  const ensureReady = () => wait(chance.below(500));
  parts.display = { window, ready: true, ensureReady } as Partial<SingerDisplay> as SingerDisplay;
  parts.desktop = { ...parts.desktop, serveMedia() {} } as Partial<Desktop> as Desktop;

  const sing = async (generation: string) => {
    const { follow } = services.songOnDisplay;
    const length = 10 + chance.below(50);
    // A length of 23 gives checkpoints at 0, 5, 10, 15 and 20, and without a standstill the end is
    // told after 25 seconds.
    for (let position = 0; position < length; position += 5) {
      follow({ type: 'checkpoint', generation, position });
      await afterStandstill(5 * SECOND_MS);
      if (running.state.playback?.status !== 'paused') continue;
      tell('  Its account is lost, and the host skips it.');
      running.perform({ type: 'skip', generationId: generation, confirmed: true }, 'host');
      // Leaves only the loop: a skipped song, too, still reports its end and its silence.
      break;
    }
    ends();
    follow({ type: 'ended', generation, position: length });
    await afterStandstill(chance.below(500));
    follow({ type: 'silenced', generation });
  };
  let heard: string | null = null;
  parts.publishDisplay = () => {
    const { playback } = running.state;
    // Changes during a song come here as well; only a generation other than the last one heard
    // starts singing.
    if (playback && playback.generationId !== heard) {
      heard = playback.generationId;
      begins(playback.requestId);
      void sing(heard);
    }
    hears();
  };

  // The track list is written to the folder that now counts as the resources, before the music
  // opens.
  Object.assign(running.application.facts, { resourcesFolder: running.profileFolder });
  const tracks = [{ id: 'waltz', name: 'Waltz', path: '/waltz.mp3' }];
  writeFileSync(join(running.profileFolder, 'bumper-tracks.json'), JSON.stringify(tracks));
  services.bumperMusic.open();
  services.bumperMusic.displayReady();
  await services.bumperMusic.setOutputAvailable(true);
  return {
    standStill(ms) {
      movesAt = Date.now() + ms;
    },
  };
}
