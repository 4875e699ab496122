import type { Services } from './services.ts';

/** A service that has something to end offers `shutdown`, which is called once. A promise is waited for, this long. */
type Patience<Service> = Service extends { shutdown(): Promise<unknown> }
  ? number
  : Service extends { shutdown(): void }
    ? 'at once'
    : 'nothing to end';

/** The host saves the night on a stick and quits: the file may take its time, and he leaves with it. */
const WHOLE_FILE_MS = 60_000;

/** In milliseconds, and in the order in which they are told. */
const PATIENCE: { readonly [Name in keyof Services]: Patience<Services[Name]> } = {
  localShowPresence: 750,
  showReports: 'at once',
  showAutomation: 'at once',
  bumperMusic: 'at once',
  playbackStart: 'at once',
  playbackTimeline: 5_000,
  mediaReview: 'at once',
  embeddedMetadata: 'at once',
  mediaTools: 5_000,
  mediaChecks: 'at once',
  queueDisplay: 'at once',
  karaokeProviders: 12_000,
  communityCatalog: 'at once',
  songSources: 'nothing to end',
  youtubeSearch: 'at once',
  youtubePlayer: 'nothing to end',
  songRatings: 'nothing to end',
  providerCatalogs: 5_000,
  videoDownloads: 12_000,
  singerScreens: 12_000,
  remoteController: 6_000,
  // The rooms have deadlines of 5 seconds themselves, and tell what came of it.
  lanRoom: 6_000,
  internetRoom: 6_000,
  localControl: 12_000,
  libraryImports: 5_000,
  lyricPairImport: 12_000,
  sessionFiles: WHOLE_FILE_MS,
  configurationTransfer: WHOLE_FILE_MS,
  exports: WHOLE_FILE_MS,
  desktopUpdates: 5_000,
  audienceOutput: 'nothing to end',
  remoteAuthority: 'nothing to end',
  documentation: 'nothing to end',
  foundSongs: 'nothing to end',
  // The temporary one is removed when the singer display has let go of its files.
  mediaFolders: 'nothing to end',
  preparation: 'nothing to end',
  trackAdjustments: 'nothing to end',
  transportActions: 'nothing to end',
  executeHostCommand: 'nothing to end',
  applyPreferences: 'nothing to end',
  songOnDisplay: 'nothing to end',
  vocalMix: 'nothing to end',
  underWay: 'nothing to end',
};

/** The end of the application is in order whatever becomes of these. */
const MAY_STAY: readonly (keyof Services)[] = ['localShowPresence', 'lyricPairImport', 'desktopUpdates'];

/** Ends all of them at once. Gives the names of those that didn't end well. */
export async function endServices(
  services: Readonly<Services>,
  reportFault: (error: unknown) => void,
): Promise<readonly string[]> {
  const names = Object.keys(PATIENCE) as (keyof Services)[];
  const ended = names.map(async (name) => {
    const service = services[name];
    const patience = PATIENCE[name];
    if (!('shutdown' in service)) return true;
    const isInOrder = await endsWell(() => service.shutdown(), patience, reportFault);
    return isInOrder || typeof patience !== 'number' || MAY_STAY.includes(name);
  });
  const areInOrder = await Promise.all(ended);
  return names.filter((_, index) => !areInOrder[index]);
}

async function endsWell(
  shutdown: () => unknown,
  patience: number | string,
  reportFault: (error: unknown) => void,
): Promise<boolean> {
  const { promise: tooLate, resolve } = Promise.withResolvers<false>();
  const timer = typeof patience === 'number' ? setTimeout(resolve, patience, false) : undefined;
  try {
    return (await Promise.race([shutdown(), tooLate])) !== false;
  } catch (error) {
    reportFault(error);
    return false;
  } finally {
    clearTimeout(timer);
  }
}
