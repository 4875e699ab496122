/*
 * Brings the application up in a fixed order and fills `parts` on the way, which later steps read.
 * First come the files of the profile; then the splash, the stored show and some services side by
 * side; then the host window together with everything that its page can ask for; and at last the
 * page itself and the singer display. Steps after a wait look at `shuttingDown` first, since
 * quitting may have begun meanwhile. State read from the store gets a new host epoch before the
 * windows can ask for anything.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { hostTables } from '../bridges/host-bridge.ts';
import { shell } from '../bridges/shell.ts';
import { compactShow } from '../domain/show/compact-show.ts';
import { createInitialState } from '../domain/show/initial-state.ts';
import { removeLeftFolders } from '../machine/own-folder.ts';
import { removeUnfinishedFiles } from '../machine/replace-file.ts';
import type { ApplicationFacts } from '../platform/application.ts';
import type { Desktop } from '../platform/platform.ts';
import { sentenceOf } from '../shared/failure.ts';
import { audienceAnswers } from './audience/audience-channels.ts';
import { bumpersAnswers } from './bumpers/bumper-channels.ts';
import { localControlAnswers } from './control/local-control-channels.ts';
import { readDeployment, releasePage } from './deployment.ts';
import { desktopUpdatesAnswers } from './desktop-updates/update-channels.ts';
import { createDiagnosticLog } from './diagnostic-log.ts';
import { openDisplayLogo } from './displays/display-logo.ts';
import { createDisplayPublication } from './displays/display-publication.ts';
import { createSingerDisplay } from './displays/singer-display.ts';
import type { FirstSteps } from './first-steps.ts';
import { filenameMetadataAnswers } from './library/filename-metadata/filename-metadata-channels.ts';
import { libraryAnswers, lyricPairsAnswers } from './library/library-channels.ts';
import { createAbout } from './menu/about.ts';
import { createApplicationMenu } from './menu/application-menu.ts';
import { createMenuActions } from './menu/menu-actions.ts';
import { hearSingerDisplay } from './playback/display-messages.ts';
import { playbackAnswers, trackAdjustmentsAnswers, vocalMixAnswers } from './playback/playback-channels.ts';
import { openKeyboardShortcuts } from './preferences/keyboard-shortcuts.ts';
import { openPreferences } from './preferences/preferences.ts';
import { shortcutsAnswers } from './preferences/shortcut-channels.ts';
import { preparationAnswers } from './preparation/preparation-channels.ts';
import { mediaToolsAnswers } from './programs/media-tool-channels.ts';
import { karaokeProvidersAnswers } from './providers/provider-channels.ts';
import { remoteHostControllerAnswers } from './rooms/controller/controller-channels.ts';
import { lanRoomAnswers } from './rooms/lan/lan-room-channels.ts';
import { singerPreviewAnswers, singerScreensAnswers } from './rooms/mirror/singer-screen-channels.ts';
import { localShowPresenceAnswers } from './rooms/presence/presence-channels.ts';
import { internetRoomAnswers } from './rooms/relay/internet-room-channels.ts';
import type { Running } from './running.ts';
import type { RunningParts } from './running-parts.ts';
import type { Services } from './services.ts';
import { exportsAnswers } from './sessions/export-channels.ts';
import { sessionsAnswers } from './sessions/session-files.ts';
import { showReportsAnswers } from './sessions/show-report-channels.ts';
import { shellAnswers } from './shell-channels.ts';
import { createAvailabilityDeadline } from './show/availability-deadline.ts';
import { createHostView } from './show/host-view-of-show.ts';
import { createShowChanges } from './show/show-changes.ts';
import { showAnswers } from './show/show-channels.ts';
import { communityCatalogAnswers } from './sources/community/community-channels.ts';
import { foundSongsAnswers } from './sources/found-song-channels.ts';
import { providerCatalogsAnswers } from './sources/provider-catalog-channels.ts';
import { songRatingsAnswers } from './sources/song-rating-channels.ts';
import { youtubeDownloadsAnswers } from './sources/youtube/downloads/download-channels.ts';
import { youtubeSearchAnswers } from './sources/youtube/youtube-channels.ts';
import { collectionsAnswers } from './store/collection-channels.ts';
import { Store } from './store/store.ts';
import { createWindowChannels } from './window-channels.ts';
import type { HostEntrance } from './windows/host-entrance.ts';
import { openHostWindow } from './windows/host-window.ts';
import { openSplash } from './windows/startup-splash.ts';

/** The fixed order in which everything comes to be. Quitting may begin during every wait. */
export async function startShow(
  { application, desktop }: FirstSteps,
  running: Running,
  parts: RunningParts,
  services: Services,
  entrance: HostEntrance,
  isAfterRestore: boolean,
): Promise<void> {
  const { profileFolder, reportFault } = running;
  const { facts } = application;
  const inProfile = (name: string) => join(profileFolder, name);

  parts.deployment = readDeployment(facts.resourcesFolder);
  // With `recursive`, a folder that already exists is no error and missing parents are made. It
  // has to stand before the log, the shortcuts, the preferences and the store are opened in it.
  mkdirSync(profileFolder, { recursive: true });
  // The empty name stands for the profile folder itself, as `join` then adds nothing to the path.
  // The leftovers go before this run opens its own files there.
  for (const name of ['', 'shared-catalog-cache']) removeUnfinishedFiles(inProfile(name));
  for (const name of ['', 'show-restore-backups', 'show-upgrade-backups']) removeLeftFolders(inProfile(name));
  parts.diagnostics = createDiagnosticLog(profileFolder);
  parts.diagnostics.record('startup');
  parts.shortcuts = openKeyboardShortcuts(inProfile('keybindings.json'));
  parts.preferences = openPreferences(inProfile('settings.json'), localControlDefault(facts), facts.packaged);

  // The show is read while the browser comes up. When one of them fails, the start waits for the other before it says so.
  const steps = [
    showSplash(desktop, running, parts, entrance),
    openShow(running, parts, services),
    services.localShowPresence.open(),
    services.remoteController.open(),
    // Left by a run that was killed.
    services.mediaFolders.removeTemporary().catch(reportFault),
    services.videoDownloads.open().catch(reportFault),
  ];
  // All steps have begun at once, and each has ended when this loop runs. If several failed, the
  // first in the order of the list is thrown, not the first in time: when both the splash step and
  // the show fail, the caller gets the error of the splash step. The last two steps report their
  // own faults, so a failure there doesn't stop the start.
  for (const step of await Promise.allSettled(steps)) if (step.status === 'rejected') throw step.reason;
  // When quitting began during the steps, `openShow` may have returned without a store or a show,
  // so nothing below may run.
  if (running.shuttingDown) return;

  // The music that greets the room stays silent for a host who opens a session.
  if (isAfterRestore || entrance.sessionWaits) services.bumperMusic.skipLaunch();
  // The host window opens meanwhile, empty and hidden: its page needs all that it can ask for.
  const [host] = await Promise.all([openHostWindow(running, entrance), buildShell(running, parts, services, entrance)]);
  // `buildShell` waits too, so quitting may have begun since the last look. The window is then
  // neither kept in `parts` nor given its page.
  if (running.shuttingDown) return;
  // The order counts: the window is known first, then settings and show are sent out, and only
  // then does the page load. By now `buildShell` has registered the answers that the page will ask
  // for.
  parts.host = host;
  running.publishSettings();
  running.broadcast();
  host.loadPage().catch(reportFault);
  // The first save goes through all of the show: the host needn't wait for it, and nor need his first change.
  void entrance.whenReady().then(() => {
    // Nobody waits for this, so it may run long after `startShow` has ended, even while the
    // application is quitting. Hence its own look at `shuttingDown`.
    if (!running.shuttingDown) parts.changes?.saveOrTell(running.state);
  });
  services.karaokeProviders.restoreSignIns();
  // Under the splash: later it would take the keyboard from the host for a moment.
  running.ensureSingerDisplayReady(false).catch((error: unknown) => {
    // A display that fails because the application is closing is no fault worth telling. Otherwise
    // the fault is reported, and the host sees its sentence, or the fixed one when it has none,
    // where the bumper music shows its errors.
    if (running.shuttingDown) return;
    reportFault(error);
    services.bumperMusic.showError(sentenceOf(error) || 'The preview player could not start.');
  });
  // What went wrong is its status.
  await services.localControl.reconcile().catch(() => {});
  // These two begin only when the local control has settled, whether it succeeded or not.
  services.preparation.followQueue();
  services.videoDownloads.syncBulk();
}

/**
 * Puts the desktop into `parts` as soon as it is up, even when quitting has begun. A desktop that
 * doesn't come up rejects and so fails the start, while a splash that doesn't open is only
 * reported and leaves `entrance.splash` null.
 */
async function showSplash(
  starting: Promise<Desktop>,
  running: Running,
  parts: RunningParts,
  entrance: HostEntrance,
): Promise<void> {
  const desktop = await starting;
  parts.desktop = desktop;
  // The subscription outlives this function, so each call looks for itself whether the application
  // is closing.
  desktop.colourScheme.changed.subscribe((prefersDark) => {
    if (running.shuttingDown) return;
    running.tellHost(shell.onSystemDarkMode, prefersDark);
    // The display needs the news only when its appearance follows the system. `parts.display` is
    // set later, in `buildShell`, so a change of scheme during the start may find none.
    if (running.settings.appearance === 'system' && parts.display) running.publishDisplay();
  });
  if (running.shuttingDown) return;
  entrance.splash = await openSplash(running, running.deployment.website).catch((error: unknown) => {
    if (!running.shuttingDown) running.reportFault(error);
    return null;
  });
}

/**
 * Opens the logo and the database, installs the stored show and merges what a configuration
 * transfer left pending. The new host epoch comes last, so it is made from the show as it stands
 * after the merge. After each wait it stops if quitting has begun.
 */
async function openShow(running: Running, parts: RunningParts, services: Services): Promise<void> {
  const inProfile = (name: string) => join(running.profileFolder, name);
  parts.logo = await openDisplayLogo(running, inProfile('singer-display-logo'));
  if (running.shuttingDown) return;
  const store = await Store.openForHost(inProfile('show.sqlite'));
  // The store isn't in `parts` yet, so nothing else knows of it: it must be closed here or it
  // would stay open.
  if (running.shuttingDown) return store.close();
  parts.store = store;
  // A database without a show, as on a first start, gives null. The initial state with two new
  // random ids takes its place, and `renewHostEpoch` writes it.
  running.installShowState(store.load() ?? createInitialState(randomUUID(), randomUUID()));
  if (parts.shortcuts) await services.configurationTransfer.mergePending(parts.shortcuts);
  if (running.shuttingDown) return;
  renewHostEpoch(running);
}

/**
 * Whatever was asked of the show in an earlier run no longer counts, and a song that played then is paused. It holds from
 * here on, before anybody can ask for anything, and is saved later. If that never happens, the next start does the same.
 */
function renewHostEpoch({ store, state, installShowState }: Running): void {
  // `playback` is taken out so that it can be put back changed. With a song in it, only its status
  // is replaced: 'playing' becomes 'paused', and its other fields stay. Without a song it stays
  // null, rather than becoming an object that has nothing but a status.
  const { playback, ...show } = compactShow(state);
  const renewed = {
    ...show,
    hostEpoch: randomUUID(),
    playback: playback && { ...playback, status: 'paused' as const },
  };
  // The next start would refuse a database that has other records but no show.
  if (store.load() === null) store.save(renewed, [], null);
  else store.goOnFrom(renewed);
  // Installed only after the store has taken it: if the store throws, the running state keeps its
  // old epoch and the start fails.
  installShowState(renewed);
}

/** All that the windows can ask for stands before the first of them opens. */
async function buildShell(
  running: Running,
  parts: RunningParts,
  services: Services,
  entrance: HostEntrance,
): Promise<void> {
  const { desktop, reportFault } = running;
  const { preferences, shortcuts, logo } = parts;
  // `startShow` sets the preferences and shortcuts, `openShow` the logo. Called before both are
  // through, this function throws here, before it has opened anything.
  if (!preferences || !shortcuts || !logo) throw new Error('The shell needs the preferences first.');
  const releaseAddress = releasePage(running.deployment);
  // The same deadline and the same host view go to the show changes here and to the answers for
  // `show` further down. With a second pair, the two would no longer share what these hold.
  const deadline = createAvailabilityDeadline(running);
  const hostView = createHostView();
  parts.changes = createShowChanges(running, services, deadline, hostView);
  parts.publishDisplay = createDisplayPublication(running, services);
  const display = createSingerDisplay(running, services, entrance);
  parts.display = display;
  // `parts.host` is set only after this function has ended, so it is looked up at each call. Until
  // then the toggle does nothing.
  const toggleHostFullscreen = () => parts.host?.fullscreen.toggle();
  // Made before the menu, which needs it. The answers of the internet room get the same function,
  // so both lead to the same actions.
  const dispatchMenuAction = createMenuActions(running, services, {
    entrance,
    showAbout: createAbout(running, entrance),
    releasePage: releaseAddress,
    toggleHostFullscreen,
  });
  services.internetRoom.open();
  const menu = createApplicationMenu(running, services, releaseAddress, dispatchMenuAction);
  parts.menu = menu;

  services.desktopUpdates.open();
  // The only wait of this function itself. If quitting begins here, the rest is still built, and
  // `startShow` looks at `shuttingDown` afterwards.
  await services.singerScreens.open();
  services.bumperMusic.open();
  services.songOnDisplay.open();
  services.showReports.open();
  services.localControl.open(entrance.dispatch);
  const channels = createWindowChannels(running, services);
  services.queueDisplay.serve(channels);
  hearSingerDisplay(channels, running, services, {
    pageReportsReady: display.pageReportsReady,
    toggleFullscreen: display.toggleFullscreen,
    dispatch: entrance.dispatch,
  });
  // The page may report more than once, for instance when it is loaded again. Only the first
  // report starts the check for updates.
  let isFirstReport = true;
  channels.answer('host', hostTables, {
    show: showAnswers(running, services, deadline, hostView),
    shell: shellAnswers(running, {
      preferences,
      shortcuts,
      logo,
      menu,
      display,
      toggleHostFullscreen,
      // The entrance hears of the page first, and the page gets its answer only when the entrance
      // is ready. The check for updates runs beside it: it is not awaited, and its failure is only
      // reported.
      async hostPageReady() {
        entrance.pageReportsReady();
        if (isFirstReport) services.desktopUpdates.checkAtStart().catch(reportFault);
        isFirstReport = false;
        await entrance.whenReady();
      },
    }),
    shortcuts: shortcutsAnswers(running, shortcuts),
    collections: collectionsAnswers(running),
    exports: exportsAnswers(running, services),
    sessions: sessionsAnswers(services),
    showReports: showReportsAnswers(running, services),
    library: libraryAnswers(running, services),
    communityCatalog: communityCatalogAnswers(running, services),
    foundSongs: foundSongsAnswers(services),
    providerCatalogs: providerCatalogsAnswers(running, services),
    karaokeProviders: karaokeProvidersAnswers(services),
    vocalMix: vocalMixAnswers(services),
    lyricPairs: lyricPairsAnswers(services),
    filenameMetadata: filenameMetadataAnswers(running),
    mediaTools: mediaToolsAnswers(running, services),
    playback: playbackAnswers(services),
    preparation: preparationAnswers(running, services),
    youtubeDownloads: youtubeDownloadsAnswers(running, services),
    youtubeSearch: youtubeSearchAnswers(running, services),
    songRatings: songRatingsAnswers(running, services),
    trackAdjustments: trackAdjustmentsAnswers(services),
    bumpers: bumpersAnswers(channels, running, services),
    audience: audienceAnswers(channels, running, services),
    singerPreview: singerPreviewAnswers(channels, services),
    singerScreens: singerScreensAnswers(services),
    internetRoom: internetRoomAnswers(running, services, dispatchMenuAction),
    lanRoom: lanRoomAnswers(running, services),
    remoteHostController: remoteHostControllerAnswers(services),
    localShowPresence: localShowPresenceAnswers(services),
    localControl: localControlAnswers(running, services),
    desktopUpdates: desktopUpdatesAnswers(services),
  });

  // Subscribed last, so a monitor that comes or goes reaches the display when its messages and the
  // host's answers are in place.
  desktop.monitors.added.subscribe(display.monitorAdded);
  desktop.monitors.removed.subscribe(display.monitorRemoved);
}

/** Installers that are made for it switch the local interface on from the first start. */
function localControlDefault({ packaged, resourcesFolder }: ApplicationFacts): boolean {
  // All three must hold, and the disk is looked at last: on another platform, or when not
  // packaged, the result is false without a look. Only the presence of the file counts, not what
  // is in it.
  return process.platform === 'win32' && packaged && existsSync(join(resourcesFolder, 'qmr-melvane-local-api-default'));
}
