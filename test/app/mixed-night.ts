/*
 * Sets up a whole evening for tests: a profile with songs of four kinds, local services that
 * answer for KaraFun and Party Tyme, a script in place of yt-dlp, and the application with three
 * screens. `surround` builds what lies around the application, `MixedNight.start` opens the
 * application in it and signs in, and the methods then act as the host or cause trouble. A turn's
 * place in the list, counted from 1, links its song, file, video and catalog entry. Whatever must
 * be ended goes on one disposal stack.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, realpathSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import { makeKit, timedLine } from '../../src/catalog/karafun/kit.fixture.ts';
import type { Settings } from '../../src/domain/settings/settings.ts';
import { isActive } from '../../src/domain/show/request-status.ts';
import type { QueueRequest } from '../../src/domain/show/state.ts';
import type { StreamingSource } from '../../src/domain/songs/library-version.ts';
import { standInYtDlp } from '../fixtures/stand-in-yt-dlp.ts';
import { answerAsKaraFun, type KaraFunStandIn } from '../service/karafun.ts';
import { answerAsPartyTyme, type PartyTymeService } from '../service/party-tyme.ts';
import type { Trouble } from '../service/serve-questions.ts';
import { type Service, startService } from '../service/service.ts';
import { keyboard } from './hands.ts';
import { makeSong, prepareNight, type Song, songFile } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';
import { subscribedEnvironment, trustingBrowser } from './subscribed-host.ts';
import { RoomWatch } from './watch-room.ts';

/** Where a singer's song comes from. */
export type Kind = 'own' | 'karafun' | 'partytyme' | 'youtube';

export interface MixedNightOptions {
  /** Who sings, in the order of the requests. */
  readonly turns: readonly (readonly [singer: string, kind: Kind])[];
  /**
   * Also the length of the video and of the sound that the services hand out.
   */
  readonly seconds: number;
  /** The first song is one of the host's own, and may be longer. */
  readonly firstSeconds: number;
  /**
   * Laid over the settings of the night, so these win.
   */
  readonly settings: Partial<Settings>;
  /** Singers whose file is gone, or whose video can't be had. */
  readonly lackSong: readonly string[];
  /** The bus with the store for secrets; null: the sign-ins end with the run. */
  readonly secrets: string | null;
}

/**
 * The names are also keys of `qmr` in the host's window and of `services`, and the names of the
 * login files, so all of these have to change together.
 */
export type Account = 'karaFun' | 'partyTyme';
export const ACCOUNTS: readonly Account[] = ['karaFun', 'partyTyme'];
const LONGEST_WAIT_MS = 40_000;
const screen = { width: 1280, height: 800 };

/** What the application finds around it. */
interface Surroundings {
  /** With the host's logins in it, a file for each account. */
  readonly profile: string;
  readonly services: Readonly<Record<Account, Service>>;
  readonly karaFun: KaraFunStandIn;
  readonly partyTyme: PartyTymeService;
}

/**
 * Application and watch belong together: a restart replaces both at once.
 */
interface Run {
  readonly app: StartedApp;
  readonly watch: RoomWatch;
}

/** A night of short songs from everywhere. The host is signed in to both services, and all screens are watched. */
export class MixedNight implements AsyncDisposable {
  readonly profile: string;
  readonly services: Surroundings['services'];
  readonly karaFun: KaraFunStandIn;
  readonly partyTyme: PartyTymeService;
  readonly #singers: readonly string[];
  readonly #open: () => Promise<Run>;
  /**
   * Disposes in reverse order: the watch ends before its application is killed, then the services
   * stop, and the profile is removed last.
   */
  readonly #opened: AsyncDisposableStack;
  #run: Run;

  /**
   * Private, because `start` has to do the asynchronous work first and must clean up when that
   * fails.
   */
  private constructor(
    { profile, services, karaFun, partyTyme }: Surroundings,
    singers: readonly string[],
    open: () => Promise<Run>,
    opened: AsyncDisposableStack,
    run: Run,
  ) {
    this.profile = profile;
    this.services = services;
    this.karaFun = karaFun;
    this.partyTyme = partyTyme;
    this.#singers = singers;
    this.#open = open;
    this.#opened = opened;
    this.#run = run;
  }

  static async start(options: MixedNightOptions): Promise<MixedNight> {
    const opened = new AsyncDisposableStack();
    try {
      const surroundings = await surround(options, opened);
      const { profile } = surroundings;
      const environment = environmentIn(surroundings, options.secrets);
      // Kept for `restart`, which opens the same profile in the same environment. Each call adds
      // its own endings to the stack, so after a restart those of the earlier run come a second
      // time at disposal; `kill` and `end` have to bear that.
      const open = async (): Promise<Run> => {
        const app = await startApp({ profile, screens: [screen, screen, screen], environment });
        opened.defer(() => app.kill());
        const watch = await RoomWatch.start(app, profile);
        opened.defer(() => watch.end());
        return { app, watch };
      };
      const singers = options.turns.map(([singer]) => singer);
      // Signing in works through the host's page, so the night must exist, with a running
      // application, before the accounts can be connected.
      const night = new MixedNight(surroundings, singers, open, opened, await open());
      for (const account of ACCOUNTS) await night.signIn(account);
      return night;
    } catch (error) {
      // The caller gets no night to dispose of when something fails here, so what was opened so
      // far is ended before the error goes on.
      await opened.disposeAsync();
      throw error;
    }
  }

  get host(): Page {
    return this.#run.app.host;
  }

  get watch(): RoomWatch {
    return this.#run.watch;
  }

  /** With the file in which the host keeps his login. */
  async signIn(account: Account): Promise<void> {
    const { host } = this;
    // Not awaited yet: the call is settled only after a file has been chosen. Waiting for it here
    // would keep the next step, which chooses the file, from ever being reached.
    const signedIn = host.evaluate(
      (isKaraFun) => (isKaraFun ? qmr.karaFun.signInWithCredentials() : qmr.partyTyme.signIn()),
      account === 'karaFun',
    );
    await keyboard.chooseFile(host, `${account}.txt`, 'Choose');
    await signedIn;
    if (!(await this.isSignedIn(account))) throw new Error(`Nobody is signed in to ${account}.`);
  }

  signOut(account: Account): Promise<void> {
    return this.host.evaluate((name) => qmr[name].signOut(), account);
  }

  /** Of both services, at all that is asked of them; null: no more. */
  trouble(trouble: Trouble | null): void {
    for (const account of ACCOUNTS) this.services[account].trouble('/', trouble);
  }

  /** Who lacked his song can have it from now on. The host tries a video again. */
  async bringSong(singer: string): Promise<void> {
    // For the second turn this gives `own-2`, `youtube-2` and the marker `no-night-00002`. A
    // singer with several turns is found at the first of them.
    const number = this.#singers.indexOf(singer) + 1;
    const file = songFile(this.profile, `own-${number}`);
    // A file set aside means one of the host's own songs, and putting it back is enough. Otherwise
    // the marker that makes the yt-dlp script fail is removed, and the song is asked for again.
    if (existsSync(`${file}.away`)) return bringBack(file);
    rmSync(join(this.profile, `no-${videoIdOf(number)}`));
    const answer = await this.host.evaluate((versionId) => qmr.prepareSong(versionId), `youtube-${number}`);
    // A song that is still being prepared is no error; `songsHere` can wait for it.
    if (!answer.ok && !answer.preparing) throw new Error(answer.error);
  }

  /** The drive with the songs of these singers. Gives what plugs it in again. */
  pullDriveOf(singers: readonly string[]): () => void {
    // These singers must have songs of the host's own, with the files in place: renaming a file
    // that is not there throws.
    const files = singers.map((singer) => songFile(this.profile, `own-${this.#singers.indexOf(singer) + 1}`));
    files.forEach(takeAway);
    return () => files.forEach(bringBack);
  }

  /** Nothing is on its way any more. */
  async songsHere(): Promise<void> {
    // Failed songs stay in the list, so they count as settled. An empty list is settled too.
    await this.#becomes('all songs here', LONGEST_WAIT_MS, async () => {
      const coming = await this.host.evaluate(() => qmr.getComingSongs());
      return Object.values(coming).every(({ phase }) => phase === 'failed');
    });
  }

  /** Singers by what became of their turns, in the order of the requests. */
  async turns(): Promise<{ readonly sung: readonly string[]; readonly left: readonly string[] }> {
    const { requests } = await this.host.evaluate(() => qmr.getState());
    // Requests without a singer drop out. One whose status is neither completed nor active, such
    // as a skipped one would be, appears in neither list.
    const singersOf = (isMeant: (request: QueueRequest) => boolean) =>
      requests.filter(isMeant).flatMap(({ singerId }) => singerId ?? []);
    return {
      sung: singersOf(({ status }) => status === 'completed'),
      left: singersOf(({ status }) => isActive(status)),
    };
  }

  async ends(longestMs: number): Promise<void> {
    await this.#becomes('end of the night', longestMs, async () => (await this.turns()).left.length === 0);
  }

  async isSignedIn(account: Account): Promise<boolean> {
    return (await this.host.evaluate((name) => qmr[name].status(), account)).state === 'connected';
  }

  /** Nothing goes on by itself. */
  needsPlay(): Promise<boolean> {
    return this.host.evaluate(async () => {
      // True for a paused song, and also when nothing plays and no next song is due to start by
      // itself.
      const [{ playback }, advances] = await Promise.all([qmr.getState(), qmr.getAdvance()]);
      return playback?.status === 'paused' || (playback === null && !advances);
    });
  }

  /** As the host does it; throws his sentence when it is refused. */
  async play(): Promise<void> {
    const answer = await this.host.evaluate(() => qmr.playPause());
    if (!answer.ok) throw new Error(answer.error);
  }

  /** The host seeks to the last second of the song that is sung now. */
  async endSong(): Promise<void> {
    // Read once, before the waiting. If the song changes meanwhile, the comparison below ends the
    // wait instead of cutting the next song short.
    const generation = this.watch.now?.generation ?? '';
    await this.#becomes('way to the end of the song', LONGEST_WAIT_MS, () =>
      this.host.evaluate(async (song) => {
        const { generation, duration, seekable } = await qmr.getTimeline();
        if (generation !== song) return true;
        // A song of 30 seconds is sent to 29. While it can't be sought, or the seek is refused,
        // this gives false and is tried again.
        return seekable && (await qmr.seek({ generation, position: duration - 1 })).ok;
      }, generation),
    );
  }

  async skip(): Promise<void> {
    await this.host.evaluate(async () => {
      const { playback } = await qmr.getState();
      await qmr.command({ type: 'skip', generationId: playback?.generationId ?? '', confirmed: true });
    });
  }

  /** Quits in order, and starts with what lies on the disk. */
  async restart(): Promise<void> {
    // The watch looks at the running application, so it ends first. The services go on, and `host`
    // and `watch` give the new run afterwards; a page kept from before is of no use.
    await this.watch.end();
    await this.#run.app.quit();
    this.#run = await this.#open();
  }

  async sings(singer: string): Promise<void> {
    await this.#becomes(`song of ${singer}`, LONGEST_WAIT_MS, async () => this.watch.now?.sings === singer);
  }

  /**
   * Looks before it checks the time, so what is already so passes at once. The deadline is checked
   * between looks and doesn't interrupt one that hangs.
   */
  async #becomes(what: string, longestMs: number, look: () => Promise<boolean>): Promise<void> {
    const deadline = performance.now() + longestMs;
    while (!(await look())) {
      if (performance.now() > deadline) throw new Error(`There is no ${what}.`);
      await wait(50);
    }
  }

  [Symbol.asyncDispose](): Promise<void> {
    return this.#opened.disposeAsync();
  }
}

/**
 * Each thing is put on the stack as soon as it exists, so a later step that fails still leaves
 * nothing running and no folder behind.
 */
async function surround(options: MixedNightOptions, opened: AsyncDisposableStack): Promise<Surroundings> {
  const { turns, seconds } = options;
  const profile = realpathSync(mkdtempSync(join(tmpdir(), 'melvane-mixed-')));
  opened.defer(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  const services = {
    karaFun: opened.use(await startService({ names: [], port: 443 })),
    partyTyme: opened.use(await startService({ names: [], port: 0 })),
  };
  // With the turns own, karafun, youtube, karafun, the numbers for 'karafun' are '2' and '4'.
  const numbersOf = (kind: Kind) => turns.flatMap(([, own], index) => (own === kind ? [String(index + 1)] : []));

  const tone = toneOf(profile, seconds);
  const kits = numbersOf('karafun').map((id) => ({ id, title: id, artist: '', kit: kitOf(id, seconds, tone) }));
  const karaFun = answerAsKaraFun(services.karaFun, kits);
  const video = join(profile, 'video.mp4');
  makeSong(video, { id: 'video', seconds });
  const videos = numbersOf('partytyme').map((id) => ({ id, name: id, artist: '' }));
  const partyTyme = answerAsPartyTyme(services.partyTyme, videos, readFileSync(video));
  for (const [account, { username, password }] of [
    ['karaFun', karaFun.login],
    ['partyTyme', partyTyme.login],
  ] as const) {
    // `signIn` picks this file by the same name in the host's file dialog.
    writeFileSync(join(profile, `${account}.txt`), `${username}:${password}\n`);
  }
  fillProfile(profile, video, options);
  return { profile, services, karaFun, partyTyme };
}

/** `video`: what YouTube has, whatever is asked for. */
function fillProfile(
  profile: string,
  video: string,
  { turns, seconds, firstSeconds, settings, lackSong }: MixedNightOptions,
): void {
  // The id joins kind and number, as in `youtube-3`, and other methods build it again to find a
  // song. Only the host's own songs have no source.
  const songs = turns.map(([, kind], index): Song => {
    const source = sourceOf(kind, index + 1);
    return { id: `${kind}-${index + 1}`, seconds: index === 0 ? firstSeconds : seconds, ...(source && { source }) };
  });
  // The script fails while the marker file of the video exists, which is how a video can't be had.
  // Otherwise it copies the one video and appends its id, so that the files differ in content.
  const ytDlpExecutable = standInYtDlp(
    profile,
    // An empty box behind each video makes it another one.
    `echo "QMR_ID:$id"
    if [ -e '${profile}/no-'"$id" ]; then exit 2; fi
    cp '${video}' video.mp4; printf '\\000\\000\\000\\023free%s' "$id" >> video.mp4`,
  );
  prepareNight(profile, {
    songs,
    requests: turns.map(([singer], index) => [singer, songs[index]?.id ?? '']),
    settings: {
      hostHandle: 'lanterns',
      showNextSingers: true,
      localControlEnabled: true,
      karaokeNerdsCacheDirectory: join(profile, 'videos'),
      ytDlpExecutable,
      ...settings,
    },
  });
  // After `prepareNight`, since an own song's file has to exist before it can be set aside.
  for (const [index, [singer, kind]] of turns.entries()) {
    if (!lackSong.includes(singer)) continue;
    if (kind === 'own') takeAway(songFile(profile, `own-${index + 1}`));
    else writeFileSync(join(profile, `no-${videoIdOf(index + 1)}`), '');
  }
}

function environmentIn({ profile, services, karaFun, partyTyme }: Surroundings, secrets: string | null) {
  const certificate = join(profile, 'certificates.pem');
  // Both certificates go into one file, because the environment names a single path for them.
  writeFileSync(certificate, ACCOUNTS.map((account) => readFileSync(services[account].certificate, 'utf8')).join('\n'));
  return {
    ...subscribedEnvironment(profile, certificate, { karaFun: karaFun.places, partyTyme: partyTyme.places }),
    MELVANE_BROWSER: trustingBrowser(profile),
    ...(secrets !== null && { DBUS_SESSION_BUS_ADDRESS: secrets }),
  };
}

const takeAway = (file: string) => renameSync(file, `${file}.away`);
const bringBack = (file: string) => renameSync(`${file}.away`, file);
/**
 * Six characters and five digits make 11, as in `night-00003`. The script's box length counts on
 * that: 4 bytes of length, 4 of `free` and 11 of id are 19, octal 023.
 */
const videoIdOf = (number: number) => `night-${String(number).padStart(5, '0')}`;

/**
 * The numbers must be those under which `surround` offers its entries: turn 3 from KaraFun asks
 * for song '3', and the kit made for that turn has the id '3'.
 */
function sourceOf(kind: Kind, number: number): StreamingSource | null {
  switch (kind) {
    case 'own':
      return null;
    case 'karafun':
      return { provider: 'karafun', catalog: 'catalog', songId: String(number) };
    case 'partytyme':
      return { provider: 'partytyme', catalog: 'consumer', videoId: String(number) };
    case 'youtube':
      return { provider: 'youtube', videoId: videoIdOf(number) };
  }
}

/**
 * Made once by ffmpeg and shared by all kits, whose sound files may therefore be identical.
 */
function toneOf(folder: string, seconds: number): Buffer {
  const path = join(folder, 'tone.ogg');
  const source = `sine=frequency=300:sample_rate=44100:duration=${seconds}`;
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-c:a', 'libvorbis', path]);
  return readFileSync(path);
}

/**
 * Index 2 in the timing points to the entry numbered 2 below, the tone. The words last from 0 to
 * the end of the song, so there is text at any moment of it.
 */
function kitOf(words: string, seconds: number, tone: Buffer): Buffer {
  const timing = `<karaoke duration="${seconds}"><files><file index="2" label="ins.ogg"/></files>
    <page>${timedLine([[[words, 0, seconds]]])}</page></karaoke>`;
  return makeKit([
    [1, Buffer.from(timing)],
    [2, tone],
  ]);
}
