/*
 * Shows the preferences for handling requests and for the online room. Most rows only name their
 * setting and leave reading and changing it to the row component. Where the stored value isn't
 * what the control shows or what was typed, the topic reads the draft itself and converts on the
 * way back through change. Nothing is stored by that before the preferences are saved.
 */
import { NumberPreference, Switch, TextPreference } from './draft-rows.tsx';
import { usePreferences } from './preferences-context.ts';
import { CheckRow, FieldRow } from './rows.tsx';

/**
 * The rotation is stored as a word, not as true or false, so it can't be a plain Switch. Ticked
 * stands for 'singer' and unticked writes 'fifo'. Any value other than 'singer' is shown unticked.
 */
export function QueueManagementTopic() {
  const { draft, change } = usePreferences();
  return (
    <>
      <CheckRow
        label="Rotate singers fairly"
        help={[
          'Singer rotation help',
          'Give each singer a turn before their next song. Turn this off to use request order. The next song stays first when changing modes.',
        ]}
        checked={draft.rotationMode === 'singer'}
        onChange={(event) => change({ rotationMode: event.target.checked ? 'singer' : 'fifo' })}
      />
      <Switch
        of="autoApprove"
        label="Automatically approve new requests"
        help={[
          'Request approval help',
          'Approved requests prepare automatically. Turn this off to review new singer requests before they enter the rotation. Existing pending requests stay pending.',
        ]}
      />
      <Switch
        of="autoAdvance"
        label="Automatically play the next song"
        help={[
          'Automatic playback help',
          'When a song ends or is skipped, start the next ready song after the configured pause. Press Stop to cancel automatic advance.',
        ]}
      />
      <Switch
        of="pointsEnabled"
        label="Enable singer points"
        help={['Singer points help', 'Award points for show participation such as queuing songs and sending applause.']}
      />
      <NumberPreference
        of="maxFutureRequestsPerSinger"
        label="Future requests per singer"
        help={[
          'Future request limits help',
          'Counts pending, accepted and prepared songs after the current song. Zero means unlimited. Lowering the limit keeps existing requests.',
        ]}
        min={0}
        max={50}
        empty={null}
      />
    </>
  );
}

/**
 * The host handle is lowered with each change, so "Your-Brand" enters the draft as "your-brand"
 * and the field shows it that way at once. Switching off autoCapitalize only spares touch
 * keyboards the capital and doesn't replace this step. maxLength limits what is typed, not a
 * longer value already in the draft.
 */
export function DadaRoravTopic() {
  const { draft, change } = usePreferences();
  return (
    <>
      <FieldRow
        label="Host handle"
        maxLength={48}
        placeholder="your-brand"
        autoCapitalize="none"
        spellCheck={false}
        value={draft.hostHandle}
        onChange={(event) => change({ hostHandle: event.target.value.toLowerCase() })}
      />
      <Switch
        of="showRoomQr"
        label="Show Dada Rorav QR code while online"
        help={[
          'Room QR code help',
          'Shows the join code while remote queueing is active. Guests can still use a copied link when this is off.',
        ]}
      />
      <TextPreference
        of="roomQrUrl"
        label="Custom QR destination"
        help={[
          'Custom QR destination help',
          'Leave this blank to open the active room. Use an address that singers can access.',
        ]}
        type="url"
        maxLength={500}
        placeholder="Use the current room link"
      />
      <Switch
        of="mobileRoomDiscovery"
        label="Suggest my active internet room to nearby mobile singers"
        help={[
          'Nearby room discovery help',
          'Lets singers on the same internet connection discover the active room. Use the Dada Rorav button in the toolbar to start or stop accepting requests.',
        ]}
      />
    </>
  );
}
