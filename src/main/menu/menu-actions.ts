/*
 * Carries out what is chosen in the menu. Actions that are objects go to the panels, the Queue
 * Display or the internet room; those that are strings go through a switch, and what it doesn't
 * know is passed to the host window. Nothing here is awaited by the menu, so each piece of work
 * takes its own failure along: to an error box, to a notice, or just to the fault report. Changes
 * to the settings are worked out from the record that `changeSettings` hands in, not from one read
 * beforehand.
 */
import { displayBridge } from '../../bridges/display-bridge.ts';
import { DEFAULT_HOST_VISIBLE_PANELS, type HostPanel } from '../../domain/settings/host-layout.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { HOST_ZOOM_LEVELS } from '../../domain/settings/workspace.ts';
import { SHORT_NAME } from '../../shared/product-names.ts';
import { queueOnSingerDisplay } from '../displays/queue-view.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { failureAnswer } from '../show/failure-answer.ts';
import type { HostEntrance } from '../windows/host-entrance.ts';
import type { ShowAbout } from './about.ts';
import type { DispatchMenuAction, QueueDisplayAction } from './menu-items.ts';

export interface MenuActionPorts {
  readonly entrance: HostEntrance;
  readonly showAbout: ShowAbout;
  readonly releasePage: string | null;
  toggleHostFullscreen(): void;
}

/** Does what belongs to the main process; the host window does the rest, as for its own buttons and keys. */
export function createMenuActions(
  running: Running,
  services: Uses<'configurationTransfer' | 'documentation' | 'internetRoom' | 'queueDisplay' | 'underWay'>,
  { entrance, showAbout, releasePage, toggleHostFullscreen }: MenuActionPorts,
): DispatchMenuAction {
  const { application, reportFault } = running;

  /** Where the work fails, a box says so: the menu itself doesn't wait for it. */
  const orTell = (work: Promise<unknown>, title: string, text: string) => {
    // The first catch handles the work, the second an error box that can't be shown. Without the
    // second, that failure would be an unhandled rejection.
    work
      .catch((error: unknown) => {
        reportFault(error);
        return application.showErrorBox(title, text);
      })
      .catch(reportFault);
  };
  // For failures that can be told in passing: a notice instead of a box that has to be closed.
  const orNotice = (work: Promise<unknown>, otherwise: string) => {
    work.catch((error: unknown) => {
      running.showNotice(failureAnswer(error, otherwise, reportFault).error, 'error');
    });
  };

  const zoom = (action: 'zoomIn' | 'zoomOut' | 'resetZoom') =>
    orTell(
      running.changeSettings(({ hostZoom }) => {
        // Worked out from the zoom at the time of the change, so quick steps add up: 110 and two
        // steps in give 120, then 130.
        const next = nextZoom(hostZoom, action);
        // Null leaves the settings alone, so nothing is saved or told at either end of the scale.
        return next === hostZoom ? null : { hostZoom: next };
      }),
      'Zoom could not be saved',
      `Check that ${SHORT_NAME} can write to its settings file.`,
    );

  /** Null shows them all again. */
  const togglePanel = (id: HostPanel | null) =>
    orTell(
      running.changeSettings(({ hostVisiblePanels }) => ({
        hostVisiblePanels: id ? { ...hostVisiblePanels, [id]: !hostVisiblePanels[id] } : DEFAULT_HOST_VISIBLE_PANELS,
      })),
      'Panels could not be saved',
      `Check that ${SHORT_NAME} can write to its settings file.`,
    );

  const turnPage = (direction: -1 | 1) => {
    // The Queue Display comes first. Only when it doesn't take the turn, and the queue is on the
    // singer display, does the page turn there.
    if (services.queueDisplay.turnPage(direction) || !queueOnSingerDisplay(running, services)) return;
    running.tellSingerDisplay(displayBridge.onQueuePage, direction);
  };
  const steerQueueDisplay = (action: QueueDisplayAction) => {
    const { queueDisplay } = services;
    if (action === 'previousPage') return turnPage(-1);
    if (action === 'nextPage') return turnPage(1);
    if (action === 'toggleFullscreen') return queueDisplay.toggleFullscreen();
    // Only `open` and `move` are left here. Both are asynchronous and share one text for their
    // failure.
    orNotice(action === 'open' ? queueDisplay.open() : queueDisplay.move(), 'Could not open the Queue Display.');
  };

  const about = (subject: 'product' | 'publisher') =>
    orTell(showAbout(subject), 'About unavailable', `${SHORT_NAME} could not open the About dialog.`);

  return (action) => {
    // Asked at each choice, because the menu can still be used while the application closes.
    if (running.shuttingDown) return;
    if (typeof action !== 'string') {
      if (action.type === 'togglePanel') return togglePanel(action.id);
      if (action.type === 'queueDisplay') return steerQueueDisplay(action.action);
      // The remaining kind of object is `liveQueue`; a new kind needs its own line above, or it
      // would be run as a room action.
      return orNotice(services.internetRoom.runMenuAction(action.action), 'Could not complete the Dada Rorav action.');
    }
    switch (action) {
      case 'importConfiguration':
        return services.configurationTransfer.start('import');
      case 'exportConfiguration':
        return services.configurationTransfer.start('export');
      case 'documentation':
        // A failure here is only reported; the host sees no box from this place.
        return void services.documentation.open(null).catch(reportFault);
      case 'about':
        return about('product');
      case 'aboutPublisher':
        return about('publisher');
      case 'whatsNew':
        // The address is resolved against the release page, so a final slash matters: `a/b/` leads
        // to `a/b/latest/RELEASE_NOTES.md`, but `a/b` to `a/latest/RELEASE_NOTES.md`.
        if (!releasePage) return;
        return orTell(
          running.desktop.programs.openAddress(new URL('latest/RELEASE_NOTES.md', releasePage).href),
          'Release notes unavailable',
          `${SHORT_NAME} could not open the release notes in your browser.`,
        );
      case 'showHostWindow':
        return void entrance.bringForward();
      case 'zoomIn':
      case 'zoomOut':
      case 'resetZoom':
        return zoom(action);
      case 'toggleHostFullscreen':
        // Without a host window to bring forward there is nothing to switch to full screen.
        if (entrance.bringForward()) toggleHostFullscreen();
        return;
      case 'resetVisiblePanels':
        return togglePanel(null);
      // A new string action without a case ends up here and has to be understood by the host
      // window.
      default:
        entrance.dispatch(action);
    }
  };
}

/**
 * Moves one place along `HOST_ZOOM_LEVELS`, which has to be in rising order for "in" to mean
 * larger.
 */
function nextZoom(current: Settings['hostZoom'], action: 'zoomIn' | 'zoomOut' | 'resetZoom'): Settings['hostZoom'] {
  if (action === 'resetZoom') return 100;
  const place = HOST_ZOOM_LEVELS.indexOf(current) + (action === 'zoomIn' ? 1 : -1);
  // Past either end there is no entry and the zoom stays: from 80, the lowest level, a step out
  // looks at place -1 and gives 80 again.
  return HOST_ZOOM_LEVELS[place] ?? current;
}
