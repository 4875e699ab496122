import { test as anyTest, expect } from 'vitest';
import { DEFAULT_SOURCE_VISIBILITY } from '../../src/domain/settings/default-settings.ts';
import { MixedNight, type MixedNightOptions } from './mixed-night.ts';
import { type Moment, reportOf } from './watch-room.ts';

/** Recordings of KaraFun lie at the usual port, which only root may serve. */
const test = anyTest.runIf(process.getuid?.() === 0);

async function startNight(options: Partial<MixedNightOptions> & Pick<MixedNightOptions, 'turns'>): Promise<MixedNight> {
  const night = await MixedNight.start({
    // Each song lasts until the host ends it, however long his steps take.
    seconds: 60,
    firstSeconds: 60,
    settings: {},
    lackSong: [],
    secrets: null,
    ...options,
  });
  await night.songsHere();
  await night.play();
  await night.sings('Ana');
  return night;
}

/** A look at all screens takes less, unless the computer is busy. */
const LONGEST_LOOK_MS = 250;
/** No computer is so busy: then the application stands still, and the room with it. */
const STANDSTILL_MS = 8_000;

/** As if the computer had nothing else to do: what goes slowly then is no fault of the show. */
function inQuietTime(moments: readonly Moment[]): readonly Moment[] {
  let at = 0;
  return moments.map((moment, place) => {
    const took = moment.at - (moments[place - 1]?.at ?? moment.at);
    at += took < STANDSTILL_MS ? Math.min(took, LONGEST_LOOK_MS) : took;
    return { ...moment, at };
  });
}

/**
 * The songs that are left are sung to their ends. Then everybody has sung in this order, nobody was called for nothing, and
 * the room was never silent for longer.
 */
async function expectSung(night: MixedNight, singers: readonly string[], longestSilence: number): Promise<void> {
  const { left } = await night.turns();
  for (const singer of singers.slice(-left.length)) {
    await night.sings(singer);
    await night.endSong();
  }
  await night.ends(40_000);
  const { sang, silence, calledInVain } = reportOf(inQuietTime(night.watch.moments));
  expect({ sang, calledInVain }).toEqual({ sang: singers, calledInVain: [] });
  expect(silence.seconds).toBeLessThan(longestSilence);
}

test('while the line is dead whoever can sings, and the others sing once it is back', async () => {
  await using night = await startNight({
    turns: [
      ['Ana', 'own'],
      ['Bo', 'karafun'],
      ['Cem', 'partytyme'],
      ['Dora', 'own'],
      ['Eve', 'youtube'],
    ],
  });
  night.trouble({ answer: 'cut' });
  await night.endSong();
  await night.sings('Dora');
  await night.endSong();
  await night.sings('Eve');
  night.trouble(null);
  await expectSung(night, ['Ana', 'Dora', 'Eve', 'Bo', 'Cem'], 3);
  expect(await night.watch.notices()).toEqual(['Bo', 'Cem'].map((name) => expect.stringContaining(`: ${name}. `)));
});

test('whose account is signed out or has expired lets the others sing, until the host has signed in again', async () => {
  await using night = await startNight({
    turns: [
      ['Ana', 'own'],
      ['Bo', 'karafun'],
      ['Cem', 'partytyme'],
      ['Dora', 'own'],
    ],
  });
  night.karaFun.forgetSessions();
  await night.signOut('partyTyme');
  await night.endSong();
  await night.sings('Dora');
  await night.signIn('karaFun');
  await night.signIn('partyTyme');
  await expectSung(night, ['Ana', 'Dora', 'Bo', 'Cem'], 3);
});

test('whose file is gone, also of a source that the host hides, or whose video can’t be had, is not called', async () => {
  await using night = await startNight({
    turns: [
      ['Ana', 'own'],
      ['Bo', 'own'],
      ['Cem', 'youtube'],
      ['Dora', 'karafun'],
    ],
    lackSong: ['Bo', 'Cem'],
    settings: { sourceVisibility: { ...DEFAULT_SOURCE_VISIBILITY, local: false } },
  });
  const named = { host: 'Dora', display: 'Dora', board: 'Dora', scripts: 'Dora' };
  await expect.poll(() => night.watch.now).toMatchObject({ sings: 'Ana', next: named });
  await night.endSong();
  await night.sings('Dora');
  await night.bringSong('Bo');
  await night.bringSong('Cem');
  await expectSung(night, ['Ana', 'Dora', 'Bo', 'Cem'], 3);
});
