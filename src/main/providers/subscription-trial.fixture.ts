import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { answerAsKaraFun, type KaraFunStandIn } from '../../../test/service/karafun.ts';
import { answerAsPartyTyme, type PartyTymeService } from '../../../test/service/party-tyme.ts';
import { type Service, startService } from '../../../test/service/service.ts';
import { makeKit, oggPage } from '../../catalog/karafun/kit.fixture.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import type { OutsideAnswer, OutsidePage } from '../../platform/outside-page.ts';
import { createSignal } from '../../platform/signal.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { createSongPreparation } from '../preparation/song-preparation.ts';
import { UNCONNECTED } from '../preparation/unconnected-songs.fixture.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { ProviderCredentials } from './credentials.ts';
import { createKaraFun, type KaraFun } from './karafun/karafun.ts';
import { createPartyTyme, type PartyTyme } from './party-tyme/party-tyme.ts';
import { secretsInMemory } from './secrets.fixture.ts';
import { VaultKey } from './vault-key.ts';

interface StandIn {
  readonly login: ProviderCredentials;
}

/** The main process with one of the host's subscriptions, at a service that answers as the real one does. */
export interface SubscriptionTrial<Provider = KaraFun | PartyTyme, Own = StandIn> extends RunningTrial {
  readonly service: Service;
  readonly standIn: Own;
  readonly secrets: ReturnType<typeof secretsInMemory>;
  /** The one of this run. */
  readonly provider: Provider;
  /** Only what lies on the disk is still known. */
  restart(): Provider;
  readonly kind: 'karafun' | 'partytyme';
  /** How the paths of recordings begin. */
  readonly recordings: string;
  /** Another one takes the place of song 17. */
  replaceRecording(): void;
  /** How often paths that begin so were asked for. */
  asked(path: string): number;
  /** Finds a song and puts it into the queue, from where it is brought. */
  request(songId: string): Promise<LibraryVersion>;
  /** The same. Resolves when nothing is on its way any more. */
  queue(songId: string): Promise<LibraryVersion>;
  end(): Promise<void>;
}

interface Kind<Provider, Own> extends Pick<SubscriptionTrial, 'kind' | 'recordings' | 'replaceRecording'> {
  readonly standIn: Own;
  open(trial: RunningTrial, key: VaultKey): Provider;
}

/**
 * The number goes into the kit's first entry, so `kitOf(17)` and `kitOf(19)` differ in their bytes
 * and can stand for an old and a new recording.
 */
export const kitOf = (seconds: number) =>
  makeKit([
    [1, Buffer.from(`<karaoke duration="${seconds}"/>`)],
    [2, oggPage('OpusHead')],
  ]);
/**
 * Begins like an MP4 file and goes on with filler: 12 bytes and 100,000 more, 100,012 in all.
 */
export const VIDEO = Buffer.concat([Buffer.from('\0\0\0\x20ftypisom'), Buffer.alloc(100_000, 7)]);
/**
 * Both titles contain the word that `request` searches for, so one search serves either song.
 * KaraFun's kits also take their seconds from the id.
 */
const SONGS = [
  { id: '17', title: 'Seventeen Umbrellas', artist: 'The Unhurried Postmen' },
  { id: '18', title: 'Umbrella Song', artist: 'Céline Marsh' },
];

/** Recordings lie at the usual port, which only root may serve. */
export async function karaFunTrial(): Promise<SubscriptionTrial<KaraFun, KaraFunStandIn>> {
  const service = await startService({ names: [], port: 443 });
  const standIn = answerAsKaraFun(
    service,
    SONGS.map((song) => ({ ...song, kit: kitOf(Number(song.id)) })),
  );
  return startTrial(service, {
    kind: 'karafun',
    standIn,
    recordings: '/kits/',
    // The id stays 17 while the kit changes from 17 to 19 seconds, so a copy kept from before no
    // longer matches.
    replaceRecording: () => standIn.replace({ id: '17', title: 'Seventeen Umbrellas', artist: '', kit: kitOf(19) }),
    open({ running, services, parts }, key) {
      parts.deployment = { karaFun: standIn.places } as never;
      return createKaraFun(running, services, key);
    },
  });
}

export async function partyTymeTrial(): Promise<SubscriptionTrial<PartyTyme, PartyTymeService>> {
  // Port 0 lets the system pick a free one, so this trial needs no root.
  const service = await startService({ names: [], port: 0 });
  const songs = SONGS.map(({ id, title, artist }) => ({ id, name: title, artist }));
  const standIn = answerAsPartyTyme(service, songs, VIDEO);
  return startTrial(service, {
    kind: 'partytyme',
    standIn,
    recordings: '/p/',
    replaceRecording() {
      // Only the edition counts up. No other bytes are handed over, in contrast to KaraFun's new
      // kit.
      standIn.edition += 1;
    },
    open({ running, services, parts }, key) {
      parts.deployment = { partyTyme: standIn.places } as never;
      return createPartyTyme(running, services, fingerprintMedia, key);
    },
  });
}

function startTrial<Provider extends KaraFun | PartyTyme, Own extends StandIn>(
  service: Service,
  { kind, standIn, recordings, replaceRecording, open }: Kind<Provider, Own>,
): SubscriptionTrial<Provider, Own> {
  const trial = runningTrial();
  const { running, services } = trial;
  const secrets = secretsInMemory();
  // Plays the host's choice in the file dialog. The login is written as one `username:password`
  // line whenever the dialog is asked for, so `signInWithFile` has a real file to read.
  const openFile = async () => {
    const path = join(running.profileFolder, 'login.txt');
    writeFileSync(path, `${standIn.login.username}:${standIn.login.password}\n`);
    return path;
  };
  trial.parts.desktop = { files: { openFile }, openOutsidePage: async () => signInPage(service) } as never;
  // KaraFun's public list of songs, which is read in a thread.
  const karaFunDuets = async () => ({ 18: true });
  services.providerCatalogs = { ...services.providerCatalogs, karaFunDuets };
  // Runs at the beginning and with each restart. The preparation is built after the provider
  // because it takes the songs of that very one; the other suppliers stay those of `UNCONNECTED`.
  const start = () => {
    const opened = open(trial, new VaultKey(secrets));
    // The services know the provider as `karaFun` or `partyTyme`, while the preparation goes by
    // `kind`.
    const member = kind === 'karafun' ? 'karaFun' : 'partyTyme';
    services.karaokeProviders = { ...services.karaokeProviders, [member]: opened };
    services.preparation = createSongPreparation(running, services, { ...UNCONNECTED, [kind]: opened.songs });
    return opened;
  };
  let provider = start();
  const request = async (songId: string) => {
    const { searchId = '' } = await provider.search.search('umbrella');
    const version = provider.search.version(searchId, songId, `song-${songId}`);
    if (!version) throw new Error('It was not found.');
    // The request names the version by its id, so the version is added first, and `followQueue`
    // comes after both.
    running.perform({ type: 'addVersion', version }, 'host');
    running.perform({ type: 'request', requestId: `r-${songId}`, singerId: null, versionId: version.id }, 'host');
    services.preparation.followQueue();
    return version;
  };
  return {
    ...trial,
    service,
    standIn,
    secrets,
    kind,
    recordings,
    replaceRecording,
    // A getter, because `restart` puts another provider in the variable; a plain property would go
    // on showing the first.
    get provider() {
      return provider;
    },
    // Closes the old account without signing it out. The new provider isn't signed in until the
    // test calls `restore` or signs in.
    restart() {
      provider.account.close();
      provider = start();
      return provider;
    },
    asked: (path) => service.seen.filter((seen) => seen.path.startsWith(path)).length,
    request,
    async queue(songId) {
      const version = await request(songId);
      await provider.songs.idle();
      return version;
    },
    async end() {
      // Some tests have already shut the provider down, so this can be the second call.
      await provider.shutdown();
      trial.close();
      await service[Symbol.asyncDispose]();
    },
  };
}

/** KaraFun's page as the platform shows it. The host signs in at once, or closes it when it doesn't work. */
function signInPage(service: Service): OutsidePage {
  const signals = {
    closed: createSignal<void>(console.error),
    ready: createSignal<string>(console.error),
    answered: createSignal<OutsideAnswer>(console.error),
    linkFollowed: createSignal<string>(console.error),
  };
  const address = `${service.origin}/session/open?client=12&login=ana`;
  return {
    async load() {
      // The host's sign-in is this one request: a good answer is passed on through `answered`, any
      // other closes the page.
      const answer = await fetch(address);
      if (!answer.ok) return signals.closed.emit();
      // Read when a listener asks for it, and once at most, as the body of a fetch answer can't be
      // read twice.
      const body = async () => Buffer.from(await answer.arrayBuffer());
      signals.answered.emit({ method: 'GET', address, kind: 'Fetch', status: answer.status, sent: null, body });
    },
    async focus() {},
    hasFocus: async () => true,
    run: async () => null,
    close: async () => signals.closed.emit(),
    ...signals,
  };
}
