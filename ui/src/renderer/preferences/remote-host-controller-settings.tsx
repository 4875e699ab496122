/*
 * Sets the controller's sign-in, starts and stops it, and opens it in a browser. Every action but
 * opening answers with a fresh status, which replaces the one held here; its url decides whether
 * the running controller or the form for starting it is shown. The typed place is held by the
 * outer component, because the form is unmounted while the controller runs. None of this goes
 * through the preferences draft.
 */
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { RemoteControllerStatus } from '../../../../src/bridges/remote-host-controller.ts';
import { HelpButton } from '../../components/help-button.tsx';
import { Note, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import styles from './remote-host-controller-settings.module.css';
import { ButtonRow, FieldRow, SelectRow } from './rows.tsx';

/** Where the controller is to listen. It outlasts a start. */
interface PlaceDraft {
  readonly address: string;
  readonly hostname: string;
  /**
   * Kept as text, so that an empty or half-typed port can stand in the field; it becomes a number
   * only at the start.
   */
  readonly port: string;
}

/**
 * Resolves to whether the action succeeded, which saving needs to know before it drops the
 * password.
 */
type Act = (action: () => Promise<RemoteControllerStatus>, done: string) => Promise<boolean>;

/** The page on which the host controls the show from another device. All of it acts at once. */
export function RemoteHostControllerSettings() {
  const { remoteHostController: controller } = useHost().bridge;
  const [status, setStatus] = useState<RemoteControllerStatus | null>(null);
  const [username, setUsername] = useState('');
  const [password, setPassword] = useState('');
  const [draft, setDraft] = useState<PlaceDraft>({ address: '', hostname: '', port: '8444' });
  const { busy, message, hasFailed, run } = useAction();
  /** By itself: the browser may keep it busy for seconds. */
  const opening = useAction();
  const [isUnreadable, setIsUnreadable] = useState(false);
  // A failed action comes before a failed first reading. The latter is no longer reported once
  // some action has brought a status.
  const problem = hasFailed ? message : isUnreadable && !status ? 'Could not read controller settings.' : '';

  useEffect(() => {
    // An answer that comes after the page was left, or after the bridge changed, must not touch
    // the state.
    let isWanted = true;
    controller.status().then(
      (found) => {
        if (!isWanted) return;
        setStatus(found);
        // The field begins with the saved name, so that a new password can be set without typing
        // the name again.
        setUsername(found.username);
      },
      () => isWanted && setIsUnreadable(true),
    );
    return () => {
      isWanted = false;
    };
  }, [controller]);

  // The status is stored as part of the action, so the success message belongs to a page that
  // already has the new status.
  const act: Act = (action, done) => run(() => action().then(setStatus), done);

  // The button that started or stopped it is gone: who works by keyboard goes on at what has taken its place.
  const place = useRef<HTMLDivElement>(null);
  // False both before the first status and while the controller is stopped.
  const isRunning = Boolean(status?.url);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then.
  useLayoutEffect(() => {
    // Removing the focused button drops the focus to the body. If the focus is anywhere else, the
    // host is working there and it stays. The first match is the URL line while the controller
    // runs, and the address list once it has stopped. Before the first status nothing matches.
    if (document.activeElement === document.body)
      place.current?.querySelector<HTMLElement>('[tabindex], select')?.focus();
  }, [isRunning]);

  // Names only the first thing that is lacking. The password is counted as typed, spaces included:
  // 11 characters are refused, 12 will do.
  const missing =
    username.trim() === ''
      ? 'Enter a host username'
      : password.length < 12
        ? 'Enter a password of at least 12 characters'
        : null;
  // Handed to both fields as what they wait for, so that the preferences aren't saved over a
  // sign-in that was typed but not applied. The name waits only if it is neither empty nor the
  // saved one, the password whenever there is one.
  const nextStep = missing ?? 'Choose “Save Host Sign-In”';
  const canSave = !busy && missing === null;
  const save = async () => {
    const isSaved = await act(
      () => controller.setCredentials({ username, password }),
      'Sign-in saved. Remote browsers need to sign in again.',
    );
    // Emptying it also ends the field's waiting. After a failure the password stays, for another
    // try.
    if (isSaved) setPassword('');
  };
  const saveByEnter = byEnter(() => canSave && void save());
  // Runs under its own busy state, so a slow browser blocks only the open button and the
  // controller can still be stopped.
  const open = () => opening.run(controller.open, '', 'Could not open the controller in your browser.');
  return (
    <>
      <Note>Control playback and approve song requests from a browser on your private network.</Note>
      <FieldRow
        label="Host username"
        maxLength={64}
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        value={username}
        awaits={busy || ['', status?.username].includes(username.trim()) ? null : nextStep}
        onChange={(event) => setUsername(event.target.value)}
        onKeyDown={saveByEnter}
      />
      <FieldRow
        label="New host password"
        type="password"
        maxLength={256}
        autoComplete="new-password"
        value={password}
        awaits={password === '' ? null : nextStep}
        readOnly={busy}
        onChange={(event) => setPassword(event.target.value)}
        onKeyDown={saveByEnter}
      />
      <ButtonRow>
        <SteadyButton disabled={!canSave} onClick={save}>
          Save Host Sign-In
        </SteadyButton>
        <HelpButton
          label="Host sign-in help"
          text="Choose a password of at least 12 characters. Saving applies immediately on this computer and signs out existing controller sessions."
        />
      </ButtonRow>
      <div ref={place} className={styles.place}>
        {status?.url && (
          <>
            <p className={styles.url} tabIndex={-1}>
              Controller URL <code>{status.url}</code>
            </p>
            <ButtonRow>
              <SteadyButton disabled={busy || opening.busy} onClick={open}>
                Open Controller
              </SteadyButton>
              <SteadyButton disabled={busy} onClick={() => act(controller.stop, 'Remote host controller stopped.')}>
                Stop Controller
              </SteadyButton>
            </ButtonRow>
          </>
        )}
        {status?.url === null && (
          <ControllerStart status={status} draft={draft} change={setDraft} busy={busy} act={act} />
        )}
      </div>
      <div className={styles.message}>
        <Note role="status">{hasFailed ? '' : message}</Note>
        <Problem>{problem}</Problem>
        <Problem>{opening.message}</Problem>
      </div>
    </>
  );
}

interface ControllerStartProps {
  readonly status: RemoteControllerStatus;
  readonly draft: PlaceDraft;
  /**
   * Takes the whole draft, so each field has to pass the other two along.
   */
  change(draft: PlaceDraft): void;
  readonly busy: boolean;
  readonly act: Act;
}

/**
 * Shown only for a status whose url is null. A successful start brings a status with a url, which
 * takes this form away.
 */
function ControllerStart({ status, draft, change, busy, act }: ControllerStartProps) {
  const { remoteHostController: controller } = useHost().bridge;
  const { address, hostname, port } = draft;
  // The pattern comes first because Number alone would also accept texts such as "1e3" or " 80".
  // "65536" has five digits but fails the range; "08444" passes and becomes 8444.
  const isPort = /^\d{1,5}$/.test(port) && Number(port) >= 1 && Number(port) <= 65_535;
  // A drafted address counts only while the status still lists it, since the networks may have
  // changed since it was chosen.
  const isPlace = status.interfaces.includes(address) && hostname.trim() !== '' && isPort;
  const isReady = isPlace && status.certificate !== '' && status.privateKey !== '';
  // Goes by the saved username, not by what stands in the field above, so a sign-in that is only
  // typed doesn't permit a start.
  const missing =
    status.username === ''
      ? 'Save a controller username and password first.'
      : isReady
        ? null
        : 'Choose a private interface, HTTPS hostname, port, certificate and private key.';
  // Cleans the hostname only for the call: " Sing.Example" is sent as "sing.example", while the
  // field keeps what was typed.
  const start = () =>
    act(
      () => controller.start({ address, hostname: hostname.trim().toLowerCase(), port: Number(port) }),
      'Controller is ready.',
    );
  // Enter bypasses the button, so it has to repeat the button's conditions.
  const startByEnter = byEnter(() => !busy && missing === null && void start());
  return (
    <>
      <SelectRow
        label="Private network address"
        value={address}
        onChange={(event) => change({ ...draft, address: event.target.value })}
      >
        <option value="">Choose an address</option>
        {status.interfaces.map((one) => (
          <option key={one}>{one}</option>
        ))}
      </SelectRow>
      <FieldRow
        label="Certificate hostname"
        maxLength={253}
        placeholder="host.example.com"
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        value={hostname}
        onChange={(event) => change({ ...draft, hostname: event.target.value })}
        onKeyDown={startByEnter}
      />
      <FieldRow
        label="Port"
        maxLength={5}
        inputMode="numeric"
        autoComplete="off"
        value={port}
        onChange={(event) => change({ ...draft, port: event.target.value })}
        onKeyDown={startByEnter}
      />
      <div className={styles.file}>
        <SteadyButton disabled={busy} onClick={() => act(() => controller.chooseFile('certificate'), '')}>
          Choose TLS Certificate…
        </SteadyButton>
        <span title={status.certificate}>{status.certificate}</span>
      </div>
      <div className={styles.file}>
        <SteadyButton disabled={busy} onClick={() => act(() => controller.chooseFile('privateKey'), '')}>
          Choose TLS Private Key…
        </SteadyButton>
        <span title={status.privateKey}>{status.privateKey}</span>
      </div>
      <ButtonRow>
        <SteadyButton disabled={busy} reason={missing} onClick={start}>
          Start Controller
        </SteadyButton>
        <HelpButton
          label="Controller connection help"
          text="The hostname must resolve to the selected address. Both Melvane and the controller browser must trust the matching certificate."
        />
      </ButtonRow>
    </>
  );
}

/** Enter does what the button below the fields does. It would save the preferences and close them. */
function byEnter(act: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    // Also done when the action then declines, or Enter on incomplete fields would reach the
    // dialog.
    event.preventDefault();
    act();
  };
}
