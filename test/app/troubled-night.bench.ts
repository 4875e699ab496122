/*
 * Plays whole nights in the real application, brings a trouble into each, and reports the longest
 * silence. `NIGHTS` describes the troubles, and the exported function lets a few loops take nights
 * from one shared list. `run` then starts a night, waits until Ana sings, lets the trouble happen
 * and waits for the end. An error in the trouble or in the wait for the end becomes part of the
 * night's line, so the figure is reported all the same.
 */
import { globSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { DEFAULT_SOURCE_VISIBILITY } from '../../src/domain/settings/default-settings.ts';
import type { Report } from '../../tools/bench.ts';
import { canKeepSecrets, startSecretService } from '../fixtures/secret-service.ts';
import { json } from '../service/exchange.ts';
import type { Trouble } from '../service/serve-questions.ts';
import { MixedNight, type MixedNightOptions } from './mixed-night.ts';
import { reportOf } from './watch-room.ts';

const MINUTE_MS = 60_000;
/** Longer than any trouble, and a rest after it. */
const PATIENCE_MS = 3 * MINUTE_MS;
/** So many nights run beside each other: most of the time they wait. */
const AT_ONCE = 3;

/**
 * What a night gives besides its name, `needsSecrets` and `trouble` goes to `MixedNight.start` and
 * replaces the defaults in `run`.
 */
interface TroubledNight extends Partial<Omit<MixedNightOptions, 'secrets'>> {
  readonly name: string;
  /**
   * Such a night gets a secret service of its own, and is left out where `canKeepSecrets` is
   * false.
   */
  readonly needsSecrets?: boolean;
  /** While Ana sings. At its end all is well again. */
  trouble(night: MixedNight): Promise<void>;
}

/**
 * The troubles below wait for singers by name and count on this order. Whoever moves a turn has to
 * check which songs then fall into which trouble.
 */
const TURNS: MixedNightOptions['turns'] = [
  ['Ana', 'own'],
  ['Bo', 'karafun'],
  ['Cem', 'partytyme'],
  ['Dora', 'own'],
  ['Eve', 'youtube'],
  ['Fay', 'karafun'],
  ['Gus', 'own'],
  ['Hal', 'partytyme'],
];

/**
 * Resolves only when the trouble is over, so the patience for the rest of the night begins after
 * it.
 */
const forAWhile = async (night: MixedNight, trouble: Trouble, ms: number) => {
  night.trouble(trouble);
  await wait(ms);
  night.trouble(null);
};

const NIGHTS: readonly TroubledNight[] = [
  {
    name: 'both services are cut off for a minute',
    trouble: (night) => forAWhile(night, { answer: 'cut' }, MINUTE_MS),
  },
  {
    name: 'both services hang for a minute',
    trouble: (night) => forAWhile(night, { answer: 'never' }, MINUTE_MS),
  },
  {
    name: 'both services answer 503 for five minutes',
    trouble: (night) => forAWhile(night, { answer: json({}, 503) }, 5 * MINUTE_MS),
  },
  {
    name: 'both sign-ins expire, and the host signs in again during the next song',
    async trouble(night) {
      night.karaFun.forgetSessions();
      night.partyTyme.forgetSessions();
      // Bo and Cem, with a song from either service, stand between Ana and Dora, so their turns
      // come up while the sessions are gone. Fay and Hal come after the new sign-ins.
      await night.sings('Dora');
      await night.signIn('karaFun');
      await night.signIn('partyTyme');
    },
  },
  {
    name: 'the host signs out of both, and in again during the next song',
    async trouble(night) {
      await night.signOut('karaFun');
      await night.signOut('partyTyme');
      await night.sings('Dora');
      await night.signIn('karaFun');
      await night.signIn('partyTyme');
    },
  },
  {
    name: 'the host signs out while a song of the account is sung, skips it, and signs in again',
    async trouble(night) {
      // Bo's song is from KaraFun, so the sign-out hits the account whose song is playing.
      await night.sings('Bo');
      await night.signOut('karaFun');
      await wait(1000);
      await night.skip();
      await wait(1000);
      await night.signIn('karaFun');
    },
  },
  {
    name: 'a session is renewed without an answer while a song of the account is sung',
    needsSecrets: true,
    async trouble(night) {
      await night.sings('Cem');
      night.partyTyme.forgetSessions();
      // Has to be set before the search, which makes the request that meets the forgotten session.
      // The first two attempts to sign in again are cut off.
      night.services.partyTyme.trouble('/authenticate', { answer: 'cut', times: 2 });
      await night.host.evaluate(() => qmr.partyTyme.search('umbrella'));
    },
  },
  {
    name: 'a new sign-in, whose kits take ten seconds',
    turns: [
      ['Ana', 'own'],
      ['Bo', 'karafun'],
      ['Cem', 'karafun'],
      ['Dora', 'own'],
    ],
    async trouble(night) {
      // Set before the sign-in, so that the kits it asks for are already late.
      night.services.karaFun.trouble('/kits/', { lateMs: 10_000 });
      await night.signOut('karaFun');
      await night.signIn('karaFun');
    },
  },
  {
    name: 'of a hidden source a file is gone for a while',
    settings: { sourceVisibility: { ...DEFAULT_SOURCE_VISIBILITY, local: false } },
    async trouble(night) {
      // Dora's file is away from Ana's song until Eve, who follows Dora, sings. Her turn therefore
      // comes up without it.
      const plugIn = night.pullDriveOf(['Dora']);
      await night.sings('Eve');
      plugIn();
    },
  },
  {
    name: 'a video can’t be had at first',
    turns: [
      ['Ana', 'own'],
      ['Bo', 'youtube'],
      ['Cem', 'own'],
      ['Dora', 'youtube'],
    ],
    lackSong: ['Bo'],
    async trouble(night) {
      // Bo's video is lacking from the start and is brought only when Cem, who stands after him,
      // sings.
      await night.sings('Cem');
      await night.bringSong('Bo');
    },
  },
  {
    name: 'the drive with a third of the songs is pulled',
    turns: [
      ['Ana', 'own'],
      ['Bo', 'own'],
      ['Cem', 'own'],
      ['Dora', 'own'],
      ['Eve', 'youtube'],
      ['Fay', 'karafun'],
      ['Gus', 'own'],
      ['Hal', 'partytyme'],
      ['Ida', 'own'],
    ],
    async trouble(night) {
      // Three of nine songs, and the next three in line. They come back when Gus sings, so Eve and
      // Fay have to fill the gap from other sources.
      const plugIn = night.pullDriveOf(['Bo', 'Cem', 'Dora']);
      await night.sings('Gus');
      plugIn();
    },
  },
  {
    name: 'a restart, with a song of an account as the next one',
    needsSecrets: true,
    async trouble(night) {
      // Set before the restart, so that the new start already meets slow answers.
      night.trouble({ lateMs: 2000 });
      await night.restart();
      await night.play();
      // Ana was singing when the application went down, and her song is expected once more. The
      // services are quick again only from then on.
      await night.sings('Ana');
      night.trouble(null);
    },
  },
  {
    name: 'a restart, after which one kept recording is damaged and the others are exchanged',
    needsSecrets: true,
    async trouble(night) {
      night.partyTyme.edition += 1;
      night.services.partyTyme.trouble('/p/', { lateMs: 5000 });
      // One kept file is cut to 1000 bytes before the restart. If none matches, the path is that
      // of the profile folder, truncating it throws, and the night reports the error.
      const [kit = ''] = globSync('**/catalog-2-*.kit', { cwd: night.profile });
      truncateSync(join(night.profile, kit), 1000);
      await night.restart();
      await night.play();
    },
  },
  {
    name: 'a restart without a line, which comes back after twenty seconds',
    needsSecrets: true,
    async trouble(night) {
      night.trouble({ answer: 'cut' });
      await night.restart();
      // The host presses play while the line is still cut, twenty seconds before it comes back.
      await night.play();
      await wait(20_000);
      night.trouble(null);
    },
  },
];

export const onlyWhenNamed = true;

/**
 * Nights with real troubles, in real time. The figure is the longest silence in the room: nobody sings, and no music
 * plays. It takes eight minutes. `MELVANE_NIGHTS=` chooses those whose name has these words.
 */
export default async function (report: Report): Promise<void> {
  const words = process.env.MELVANE_NIGHTS ?? '';
  // The words must stand in the name as one piece: "restart" chooses three nights. All three need
  // secrets, so none of them runs where these can't be kept.
  const left = NIGHTS.filter(({ name, needsSecrets }) => name.includes(words) && (canKeepSecrets || !needsSecrets));
  const runSome = async () => {
    // Taking a night off the list has no `await` in it, so no two loops get the same one.
    for (let next = left.shift(); next; next = left.shift()) await run(next, report);
  };
  await Promise.all(Array.from({ length: AT_ONCE }, runSome));
}

async function run({ name, needsSecrets, trouble, ...options }: TroubledNight, report: Report): Promise<void> {
  // Disposed of in reverse order when the function ends, also by an error: first the night, then
  // the secret service it uses.
  using secrets = needsSecrets ? await startSecretService() : null;
  // The options come last, so a night's own turns, settings or missing songs win over these.
  await using night = await MixedNight.start({
    turns: TURNS,
    seconds: 4,
    firstSeconds: 12,
    settings: {},
    lackSong: [],
    secrets: secrets?.address ?? null,
    ...options,
  });
  await night.songsHere();
  await night.play();
  await night.sings('Ana');
  // If the trouble itself fails, the end is not waited for. The error becomes text here, because
  // what was heard until then is still worth a report.
  const failure = await trouble(night)
    .then(() => night.ends(PATIENCE_MS))
    .then(
      () => '',
      (error: unknown) => ` ${error}`,
    );
  const { sang, silence, calledInVain, disagreement } = reportOf(night.watch.moments);
  const notices = await night.watch.notices();
  const { left } = await night.turns();
  // The first line is always there, with the error if there was one. The others appear only when
  // they have something to say, and screens that disagree for up to one second are passed over.
  const lines = [
    `sang: ${sang.join(', ')}${failure}`,
    ...(left.length > 0 ? [`still waiting: ${left.join(', ')}`] : []),
    ...(calledInVain.length > 0 ? [`called in vain: ${calledInVain.join(', ')}`] : []),
    ...(disagreement.seconds > 1
      ? [`for ${disagreement.seconds.toFixed(1)} s the screens named ${JSON.stringify(disagreement.last?.next)}`]
      : []),
    ...notices,
  ];
  report(`longest silence when ${name}`, silence.seconds, 's', lines.join('; '));
}
