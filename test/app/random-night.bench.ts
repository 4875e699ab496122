/*
 * Plays a whole night against made-up services while two loops run beside it: one causes troubles
 * and takes them back, the other acts as the host who repairs what doesn't mend itself. Both loops
 * draw from the same seeded chance and stop at a shared signal once the night ends or its time is
 * up. Afterwards the moments that were watched are turned into figures for the report.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Report } from '../../tools/bench.ts';
import { type Chance, chanceFrom } from '../fixtures/chance.ts';
import { json } from '../service/exchange.ts';
import type { Trouble } from '../service/serve-questions.ts';
import { ACCOUNTS, type Kind, MixedNight } from './mixed-night.ts';
import { reportOf, type Stretch } from './watch-room.ts';

const SINGERS = 100;
const KINDS: readonly Kind[] = ['own', 'karafun', 'partytyme', 'youtube'];
/** So often the host looks at his window, and does what is left for him. */
const HOST_LOOKS_MS = 5000;
const LONGEST_MS = 25 * 60_000;

type Note = (what: string) => void;

export const onlyWhenNamed = true;

/**
 * A hundred short songs from everywhere, with troubles that come at random and pass again. At its end everybody has sung,
 * and nobody twice. It takes seven minutes. `RANDOM_SEED=` repeats one.
 */
export default async function (report: Report): Promise<void> {
  const seed = Number(process.env.RANDOM_SEED ?? 1 + Math.floor(Math.random() * 1_000_000));
  console.log(`A random night, RANDOM_SEED=${seed}`);
  const chance = chanceFrom(seed);
  // The first singer has a file of the host, so the night can open without a service. The same
  // singer is later kept out of the pulled drives.
  const turns = Array.from(
    { length: SINGERS },
    (_, index) => [`Singer${index + 1}`, index === 0 ? 'own' : chance.oneOf(KINDS)] as const,
  );
  const singersOf = (kind: Kind) => turns.flatMap(([singer, own]) => (own === kind ? [singer] : []));
  // About one in four of the YouTube singers comes without a song, which the host has to find
  // during the night.
  const lackSong = singersOf('youtube').filter(() => chance.below(4) === 0);
  const settings = { pauseIntervalSeconds: chance.oneOf([0, 2]) };
  await using night = await MixedNight.start({
    turns,
    seconds: 3,
    firstSeconds: 10,
    settings,
    lackSong,
    secrets: null,
  });

  const began = performance.now();
  const secondsTo = (at: number) => `${((at - began) / 1000).toFixed(0).padStart(5)} s`;
  const note: Note = (what) => console.log(`${secondsTo(performance.now())}  ${what}`);
  await night.play();
  const end = new AbortController();
  const troubles = makeTroubles(night, chance, singersOf('own').slice(1), note, end.signal);
  const hostPresses = hostNight(night, chance, lackSong, note, end.signal);
  // A night that doesn't end in time is noted, not thrown, so the figures are still reported.
  await night.ends(LONGEST_MS).catch((error: unknown) => note(String(error)));
  // Both loops look at the signal only at the top of a round. A trouble under way therefore still
  // runs its course and is taken back before the figures are read.
  end.abort();
  await troubles;

  const { sung } = await night.turns();
  const { sang, silence, calledInVain, disagreement } = reportOf(night.watch.moments);
  const describe = ({ last }: Stretch) => last && `until${secondsTo(last.at)}, next: ${JSON.stringify(last.next)}`;
  report('have sung', new Set(sung).size, `of ${SINGERS}`, `seed ${seed}`);
  // With 102 names sung by 100 different singers, this gives 2.
  report('have sung twice', sung.length - new Set(sung).size, 'singers', `${sang.length} starts`);
  report('the longest silence', silence.seconds, 's', describe(silence));
  report('called in vain', calledInVain.length, 'singers', calledInVain.join(', ') || null);
  report('the screens named different singers', disagreement.seconds, 's', describe(disagreement));
  report('the host had to press Play', await hostPresses, 'times', null);
}

/** One after the other. Each passes, or is left to the host. */
async function makeTroubles(
  night: MixedNight,
  chance: Chance,
  withFiles: readonly string[],
  note: Note,
  ended: AbortSignal,
): Promise<void> {
  // The account is drawn when the trouble begins, and the function that ends it holds on to that
  // same service. A second draw could relieve the wrong one.
  const atOne = (trouble: Trouble) => () => {
    const service = night.services[chance.oneOf(ACCOUNTS)];
    service.trouble('/', trouble);
    return () => service.trouble('/', null);
  };
  const atBoth = (trouble: Trouble) => () => {
    night.trouble(trouble);
    return () => night.trouble(null);
  };
  // Each entry starts a trouble and may give back a function that ends it.
  const troubles: Readonly<Record<string, () => (() => void) | Promise<void>>> = {
    'both services are cut off': atBoth({ answer: 'cut' }),
    'both services hang': atBoth({ answer: 'never' }),
    'a service answers 503': atOne({ answer: json({}, 503) }),
    'a service is slow': atOne({ lateMs: 4000 }),
    'a sign-in expires': async () => night[chance.oneOf(ACCOUNTS)].forgetSessions(),
    'the host signs out': () => night.signOut(chance.oneOf(ACCOUNTS)),
    'a drive is pulled': () =>
      night.pullDriveOf(withFiles.filter((singer) => singer !== night.watch.now?.sings && chance.below(2) === 0)),
  };
  while (!ended.aborted) {
    await wait(chance.below(15_000));
    const [name, begin] = chance.oneOf(Object.entries(troubles));
    note(name);
    const pass = await begin();
    // A trouble lasts from 5 to just under 30 seconds.
    await wait(5000 + chance.below(25_000));
    if (!pass) continue;
    pass();
    note('… and it is over');
  }
}

/** Signs in again, finds videos, and presses Play where nothing goes on by itself. Gives how often he had to. */
async function hostNight(
  night: MixedNight,
  chance: Chance,
  lackSong: readonly string[],
  note: Note,
  ended: AbortSignal,
): Promise<number> {
  // A copy, because singers are taken off it one by one.
  const missing = [...lackSong];
  let heard = 0;
  let presses = 0;
  // The work has already begun when it is passed in. A failure becomes part of the note, so one
  // vain attempt doesn't end the host's rounds.
  const tryTo = async (what: string, work: Promise<void>) => {
    const trouble = await work.then(
      () => '',
      (error: unknown) => `, in vain: ${error}`,
    );
    note(`the host ${what}${trouble}`);
  };
  while (!ended.aborted) {
    await wait(HOST_LOOKS_MS);
    const notices = await night.watch.notices();
    // The list is expected to grow at its end: with three heard and five there now, the last two
    // are noted.
    for (const notice of notices.slice(heard)) note(notice);
    heard = notices.length;
    for (const account of ACCOUNTS) {
      if (!(await night.isSignedIn(account))) await tryTo(`signs in to ${account}`, night.signIn(account));
    }
    // One look in four, until the list is used up. A singer whose video couldn't be brought isn't
    // tried again.
    const singer = chance.below(4) === 0 ? missing.shift() : undefined;
    if (singer !== undefined) await tryTo(`finds the video of ${singer}`, night.bringSong(singer));
    if (!(await night.needsPlay())) continue;
    // Counts the need to press, also when the press fails.
    presses += 1;
    await tryTo('has to press Play', night.play());
  }
  return presses;
}
