/*
 * Draws the bar across the top of the host window: the logo, the configured name and version, what
 * the stage is doing, a note during busy work, and the action buttons. Each part selects its own
 * values from the host state with useHostState and keeps none of its own. The status line is
 * worked out by a plain function of the whole state, which serves as a selector. The buttons act
 * through what useHost hands out, and take their tips from the current shortcuts.
 */
import { IconButton } from '../../components/button.tsx';
import { Dot, Spinner } from '../../components/signs.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { type HostState, isBusy } from '../host/host-state.ts';
import { shortcutHint } from '../host/shortcuts.ts';
import { playingRequest } from '../playback/can-play.ts';
import { LiveQueueToggle } from '../rooms/live-queue-toggle.tsx';
import { singerLabel } from '../show/describe-request.ts';
import { announcedTurn } from '../show/waiting-turns.ts';
import { Logo } from './logo.tsx';
import styles from './top-bar.module.css';

export function TopBar() {
  const name = useHostState((state) => state.settings.melvaneName);
  const version = useHostState((state) => state.version);
  const busy = useHostState(isBusy);
  return (
    <header className={styles.bar}>
      <Logo />
      <div className={styles.identity}>
        <h1 dir="auto">{name}</h1>
        {version && (
          <span role="note" aria-label="Application version">
            v{version}
          </span>
        )}
      </div>
      <StageStatus />
      {busy && (
        <p className={styles.working}>
          <Spinner />
          Working…
        </p>
      )}
      <Actions />
    </header>
  );
}

/**
 * The cases are tried in order. A playback whose request is found gives "On stage · Ana & Ben", or
 * "Paused · Ana & Ben" for the status 'paused'. Otherwise the announced turn is named, but only if
 * it is marked as next. Without a show, or with nobody next, "Player ready" is left.
 */
function stageText(state: HostState): string {
  const { show } = state;
  const playing = playingRequest(state);
  if (show?.playback && playing) {
    return `${show.playback.status === 'paused' ? 'Paused' : 'On stage'} · ${singerLabel(show, playing)}`;
  }
  const turn = announcedTurn(state);
  return show && turn?.isNext ? `Next · ${singerLabel(show, turn.request)}` : 'Player ready';
}

function StageStatus() {
  // The dot follows the playback status alone, apart from the text: without a playback, or with a
  // status other than playing or paused, it is idle.
  const playback = useHostState(({ show }) => show?.playback?.status);
  const text = useHostState(stageText);
  return (
    <p className={styles.status} role="status">
      <Dot state={playback === 'playing' ? 'live' : playback === 'paused' ? 'paused' : 'idle'} />
      <span>{text}</span>
    </p>
  );
}

function Actions() {
  const { bridge, runAction, openPreferences, focusLibrarySearch } = useHost();
  const shortcuts = useHostState((state) => state.shortcuts);
  // Holds back the two buttons that open the preferences while either condition lasts. The search
  // and display buttons stay usable.
  const settingsWait = useHostState((state) => state.settingsPath === '' || state.accentCycling);
  return (
    <div className={styles.actions}>
      <IconButton
        icon="palette"
        label="Appearance"
        tip={shortcutHint(shortcuts, 'Appearance', 'appearance')}
        disabled={settingsWait}
        onClick={() => openPreferences('appearance')}
      />
      <IconButton
        icon="search"
        label="Open library search"
        tip={shortcutHint(shortcuts, 'Search', 'search')}
        onClick={focusLibrarySearch}
      />
      <IconButton
        icon="display"
        label="Singer display"
        tip={shortcutHint(shortcuts, 'Singer Display', 'singerDisplay')}
        onClick={() => runAction(bridge.openDisplay, null)}
      />
      <IconButton
        icon="fullscreen"
        label="Toggle singer display fullscreen"
        tip={shortcutHint(shortcuts, 'Toggle singer display fullscreen', 'toggleFullscreen')}
        onClick={() => runAction(bridge.toggleDisplayFullscreen, null)}
      />
      <LiveQueueToggle />
      <IconButton
        icon="settings"
        label="Preferences"
        tip={shortcutHint(shortcuts, 'Preferences', 'preferences')}
        disabled={settingsWait}
        onClick={() => openPreferences('general')}
      />
    </div>
  );
}
