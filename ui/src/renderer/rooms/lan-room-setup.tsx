/*
 * Gathers what a local room needs, opens it and makes the first invitation. The fields live in a
 * draft in the host state, so they outlast this form. Each render turns the draft into settings
 * and validates them; the resulting complaint both blocks the submit and is the reason given on
 * the button. Opening and choosing files run through one shared action, so they don't overlap.
 */
import type { LanRoomSettings, LanRoomStatus } from '../../../../src/bridges/lan-room.ts';
import { validateOpenLan } from '../../../../src/bridges/validate-open-lan.ts';
import { SelectField, TextField } from '../../components/field.tsx';
import { HelpButton } from '../../components/help-button.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import type { Action } from '../host/use-action.ts';
import styles from './lan-room.module.css';
import { RoomMessage } from './room-message.tsx';
import type { LanRoomDraft } from './rooms-state.ts';

/** As long as an invitation can last. */
export const INVITATION_SECONDS = 3600;

interface LanRoomProps {
  readonly status: LanRoomStatus;
  readonly action: Action;
}

export function LanRoomSetup({ status, action }: LanRoomProps) {
  const { bridge, state } = useHost();
  const draft = useHostState((current) => current.lanRoomDraft);
  // Merges into the current draft, not the rendered one. A file dialog may stay open across
  // renders, and the older draft would undo what was changed meanwhile.
  const change = (patch: Partial<LanRoomDraft>) =>
    state.change({ lanRoomDraft: { ...state.current.lanRoomDraft, ...patch } });
  const { remote } = bridge;
  const settings = settingsOf(draft);
  // Empty when the room can be opened, otherwise the sentence that tells what is lacking.
  const missing = validateOpenLan(settings, status.interfaces);
  // The room may be opening without a call of this form under way, so the status counts as well.
  const isBusy = action.busy || status.room === 'opening';

  const open = () =>
    action.run(async () => {
      // The order matters. If opening fails, the steps below are skipped and the chosen files stay
      // in the draft for another try. Once it succeeds they are dropped, even if the invitation
      // then fails, while address, hostname and port remain for the next time.
      await remote.openLan(settings);
      change({ certificate: null, privateKey: null });
      await remote.createInvitation(INVITATION_SECONDS);
    }, '');
  const choose = (file: 'certificate' | 'privateKey', ask: typeof remote.chooseCertificate) =>
    action.run(async () => {
      const chosen = await ask();
      // A dialog closed without a choice leaves the earlier file in place.
      if (chosen) change({ [file]: chosen });
    }, '');

  // A remembered address that is no longer among the interfaces would match no option, so the
  // field then shows the empty choice. The draft itself keeps the old id.
  return (
    <form
      className={styles.setup}
      aria-label="Local network room"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        // Enter in a field submits too, so the check can't be left to the look of the button.
        if (!missing && !isBusy) void open();
      }}
    >
      <SelectField
        label="Private network address"
        value={status.interfaces.some(({ id }) => id === draft.interfaceId) ? draft.interfaceId : ''}
        onChange={({ target: { value } }) => change({ interfaceId: value })}
      >
        <option value="">Choose an address</option>
        {status.interfaces.map(({ id, label }) => (
          <option key={id} value={id}>
            {label}
          </option>
        ))}
      </SelectField>
      <div className={styles.place}>
        <TextField
          label="Certificate hostname"
          value={draft.hostname}
          maxLength={253}
          placeholder="sing.example.com"
          autoCapitalize="none"
          autoComplete="off"
          spellCheck={false}
          onChange={({ target: { value } }) => change({ hostname: value })}
        />
        <TextField
          label="Port"
          value={draft.port}
          maxLength={5}
          inputMode="numeric"
          autoComplete="off"
          onChange={({ target: { value } }) => change({ port: value })}
        />
      </div>
      <div className={styles.files}>
        <SteadyButton disabled={isBusy} onClick={() => choose('certificate', remote.chooseCertificate)}>
          Choose TLS Certificate…
        </SteadyButton>
        <span title={draft.certificate?.label}>{draft.certificate?.label}</span>
        <SteadyButton disabled={isBusy} onClick={() => choose('privateKey', remote.choosePrivateKey)}>
          Choose TLS Private Key…
        </SteadyButton>
        <span title={draft.privateKey?.label}>{draft.privateKey?.label}</span>
      </div>
      <p className={styles.row}>
        <SteadyButton type="submit" tone="primary" disabled={isBusy} reason={isBusy ? null : missing}>
          Open Room
        </SteadyButton>
        <HelpButton
          label="Room connection help"
          text="The hostname must resolve to the selected address. Both Melvane and the singers’ phones must trust the matching certificate."
        />
      </p>
      <RoomMessage action={action} doing={status.room === 'opening' ? 'Opening the room…' : ''} />
    </form>
  );
}

/**
 * Tidies the draft on its way out and leaves the typed text as it is. A hostname of "
 * Sing.Example.com " goes out as "sing.example.com". A port of " 8443 " becomes 8443, while an
 * empty one, "84a" or "-1" becomes 0. A file not yet chosen gives an empty token.
 */
function settingsOf({ interfaceId, hostname, port, certificate, privateKey }: LanRoomDraft): LanRoomSettings {
  return {
    interfaceId,
    hostname: hostname.trim().toLowerCase(),
    port: /^\d+$/.test(port.trim()) ? Number(port) : 0,
    certificateToken: certificate?.token ?? '',
    privateKeyToken: privateKey?.token ?? '',
  };
}
