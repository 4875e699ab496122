/*
 * Draws the host's controls for the internet room from a status that is read and subscribed to
 * over the bridge. The status decides which parts appear: the form can start a stopped room, the
 * link and the singers show while it is online, and the end button covers the states from starting
 * to failed. Start, file choice, copying and removal go through one shared action, whose busy flag
 * locks the controls and whose message RoomCondition shows. Ending uses the action's separate end
 * path, so a start that still runs doesn't block it.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { validateSessionSlug } from '../../../../src/shared/session-link.ts';
import { TextField } from '../../components/field.tsx';
import { calmHastyHands } from '../../components/hasty-hands.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useTold } from '../host/told.ts';
import { useAction } from '../host/use-action.ts';
import { ConnectedSingers } from './connected-singers.tsx';
import styles from './live-queue-panel.module.css';
import { LiveQueueSharing } from './live-queue-sharing.tsx';
import { RoomCondition } from './room-condition.tsx';

/** Starts the internet room, invites its singers, and ends it. */
export function LiveQueuePanel({ relayOrigin }: { readonly relayOrigin: string }) {
  const { internetSessions } = useHost().bridge;
  const { value: status, failure } = useTold(internetSessions.status, internetSessions.subscribe);
  const action = useAction();
  /** Null: the host hasn't touched it, and it follows the room. */
  const [typedCode, setTypedCode] = useState<string | null>(null);
  // What the host typed wins, then the code of the room, then the suggested one. An emptied field
  // stays empty, since ?? passes over null and undefined but not over ''. With nothing typed, no
  // slug and 'tarnwick' suggested, the field reads 'tarnwick'.
  const code = typedCode ?? status?.slug ?? status?.suggestedSlug ?? '';
  const codeField = useRef<HTMLInputElement>(null);

  // Null while no status is known; then the room can neither be started nor ended from here.
  const state = status?.state ?? null;
  const mayStart = status?.available === true && state === 'stopped';
  // True for starting, online, reconnecting and stopping. A failed room isn't live, yet it keeps
  // the end button through a check of its own below.
  const isLive = state !== null && state !== 'stopped' && state !== 'failed';
  // Reconnecting gives null too, so the link and the list of singers go away until the room is
  // online again.
  const link = state === 'online' ? (status?.joinUrl ?? null) : null;

  // When the button that started or ended the room goes with the focus, the field gets it: there no key does harm.
  const focused = useRef<Element | null>(null);
  // Has no dependency list on purpose: a button can vanish with a change of status as well as with
  // a press, so the check follows each commit.
  useLayoutEffect(() => {
    // With nothing focused in the panel the chain gives undefined, not false, and the focus stays
    // where it is elsewhere in the window.
    if (focused.current?.isConnected === false) codeField.current?.focus();
  });

  const start = () =>
    action.run(async () => {
      // A refusal is thrown inside the action, so it ends like a failed bridge call and start
      // isn't reached with a code that was turned down.
      const refusal = validateSessionSlug(code);
      if (refusal !== null) throw new Error(refusal);
      await internetSessions.start({ slug: code });
    }, '');

  return (
    // biome-ignore lint/a11y/useSemanticElements: it is more than a form.
    <div
      ref={calmHastyHands}
      className={styles.session}
      role="group"
      aria-label="Dada Rorav"
      onFocus={({ target }) => {
        // React lets focus events bubble, so this one handler hears of the controls nested in the
        // panel too.
        focused.current = target;
      }}
      onBlur={() => {
        focused.current = null;
      }}
    >
      <header>
        <p>Let singers browse your songs and send requests from their phones. Keep Melvane open and online.</p>
        <RoomCondition status={status} isUnavailable={failure !== null} action={action} />
      </header>
      <form
        className={styles.address}
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // Enter in the field can submit the form although the start button isn't drawn, so the
          // state is checked here as well.
          if (mayStart) void start();
        }}
      >
        <TextField
          ref={codeField}
          label="Session address"
          value={code}
          maxLength={48}
          autoCapitalize="none"
          autoComplete="off"
          spellCheck={false}
          aria-describedby="session-address-note"
          readOnly={!mayStart || action.busy}
          onChange={({ target: { value } }) => setTypedCode(value)}
        />
        <p id="session-address-note">
          {`Choose a room code to share, such as tarnwick. Singers can enter it on ${new URL(relayOrigin).host}.`}
        </p>
        {mayStart && (
          <div className={styles.row}>
            <SteadyButton type="submit" tone="primary" disabled={action.busy}>
              Start Session
            </SteadyButton>
            {status.canImportConnection && (
              <SteadyButton
                disabled={action.busy}
                onClick={() => action.run(internetSessions.chooseConnectionFile, '')}
              >
                Choose Connection File
              </SteadyButton>
            )}
          </div>
        )}
      </form>
      {status && link !== null && (
        <>
          <LiveQueueSharing status={status} link={link} action={action} />
          <ConnectedSingers
            className={styles.guests}
            guests={status.guests}
            disabled={action.busy}
            onRemove={(singerId) => action.run(() => internetSessions.revokeGuest(singerId), '')}
          />
        </>
      )}
      <footer>
        {(isLive || state === 'failed') && (
          <SteadyButton
            tone="danger"
            disabled={state === 'stopping'}
            // Also while the room starts, which this cancels.
            onClick={() => action.end(internetSessions.stop)}
          >
            End Session
          </SteadyButton>
        )}
        {isLive && (
          <p>
            Ending this session removes internet singer access. Your local songs, queue and separate local-network room
            stay available.
          </p>
        )}
      </footer>
    </div>
  );
}
