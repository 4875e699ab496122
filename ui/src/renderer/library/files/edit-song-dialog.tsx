/*
 * Shows a form for one song's details and saves it in two steps: first the details with one
 * command, then the host's rating through its own hook. The fields are local state, filled once
 * from the version that was looked up when the dialog opened. Songs without a source also get
 * embedded tags, host tags and notes. If a step fails, the form stays open with the reason; a save
 * closes it only when both steps succeed.
 */
import { useState } from 'react';
import { byId } from '../../../../../src/domain/show/keyed-lists.ts';
import { parseHostSongAnnotations } from '../../../../../src/domain/songs/host-annotations.ts';
import type { LibraryVersion } from '../../../../../src/domain/songs/library-version.ts';
import { Dialog, DialogButtons } from '../../../components/dialog.tsx';
import { CheckBox, TextField } from '../../../components/field.tsx';
import { Note } from '../../../components/signs.tsx';
import { SteadyButton } from '../../../components/steady-button.tsx';
import type { OpenDialog } from '../../host/dialogs.ts';
import { useHost } from '../../host/host.ts';
import { useAction } from '../../host/use-action.ts';
import { EmbeddedTags } from './embedded-tags.tsx';
import { HostRatingField } from './host-rating-field.tsx';
import { TextArea } from './text-area.tsx';
import { useHostRating } from './use-host-rating.ts';

export function EditSongDialog({ versionId, close }: OpenDialog<'editSong'>) {
  const { state } = useHost();
  // As it was when the host asked for it: what is being typed stays.
  const [version] = useState(() => {
    const { show } = state.current;
    return show && byId.find(show.versions, versionId);
  });
  // With no show, or no version found for the id, nothing is drawn, so the form can rely on having
  // a version.
  return version && <SongForm version={version} close={close} />;
}

interface SongFormProps {
  readonly version: LibraryVersion;
  readonly close: () => void;
}

function SongForm({ version, close }: SongFormProps) {
  const { bridge } = useHost();
  const [title, setTitle] = useState(version.title);
  const [artist, setArtist] = useState(version.artist);
  // A version may lack this flag; the box then starts unticked and a save sends false.
  const [isDuet, setIsDuet] = useState(version.isDuet ?? false);
  // Tags are edited as one text: two tags a and b appear as "a, b", and tagsIn takes them apart
  // again on saving.
  const [tags, setTags] = useState(version.hostAnnotations?.tags.join(', ') ?? '');
  const [notes, setNotes] = useState(version.hostAnnotations?.notes ?? '');
  const [refused, setRefused] = useState<'tags' | 'notes' | 'rating' | null>(null);
  const rating = useHostRating(version.id);
  const { busy: saving, message: problem, run } = useAction();
  const isLocal = version.source === undefined;
  // A title of spaces alone blocks saving, whereas an empty artist is accepted.
  const canSave = !saving && title.trim() !== '';

  const save = () => {
    if (!canSave) return;
    setRefused(null);
    // The opening words of a failure message. They are replaced further down, once the details are
    // stored and only the rating can still fail.
    let lead = 'Could not save song details';
    const saveAll = async () => {
      // Two empty outcomes differ here: undefined means that the song has a source and sends no
      // annotations, null means that the parser refused the input.
      const hostAnnotations = isLocal ? parseHostSongAnnotations({ tags: tagsIn(tags), notes }) : undefined;
      if (hostAnnotations === null) {
        // Parsed again without the notes to find the culprit: if the tags pass alone, the notes
        // are marked, otherwise the tags, even if both are bad.
        setRefused(parseHostSongAnnotations({ tags: tagsIn(tags), notes: '' }) ? 'notes' : 'tags');
        throw new Error('Enter up to 32 tags of 80 characters each, and use plain text for notes.');
      }
      const reply = await bridge.command({
        type: 'editVersion',
        id: version.id,
        title: title.trim(),
        artist: artist.trim(),
        isDuet,
        ...(hostAnnotations && { hostAnnotations }),
      });
      // A refusal arrives as a normal reply, so it is thrown to take the same way as other
      // failures; the rating is then not attempted.
      if (!reply.ok) throw new Error(reply.error || 'The song could not be updated.');
      // Comes last because the details are not taken back when it fails. Throwing on skips the
      // close, so the chosen stars stay and the host can try again.
      await rating.save().catch((error: unknown) => {
        setRefused('rating');
        lead = 'The song details are saved, but not your rating';
        throw error;
      });
      close();
    };
    // Once closed, the form no longer shows which song is meant, so the message names it: Could
    // not save song details of “Fog”, then the reason.
    void run(saveAll, '', (reason, isClosed) => `${lead}${isClosed ? ` of “${version.title}”` : ''}: ${reason}`);
  };
  // While saving, cancelling is switched off and the fields are locked, so what is shown stays
  // what was sent.
  return (
    <Dialog title="Edit song details" onCancel={saving ? null : close} onSubmit={save}>
      <TextField
        autoFocus
        required
        label="Title"
        dir="auto"
        maxLength={500}
        value={title}
        disabled={saving}
        onChange={(event) => setTitle(event.target.value)}
      />
      <TextField
        label="Artist"
        dir="auto"
        maxLength={500}
        value={artist}
        disabled={saving}
        onChange={(event) => setArtist(event.target.value)}
      />
      {isLocal && <EmbeddedTags versionId={version.id} disabled={saving} onTitle={setTitle} onArtist={setArtist} />}
      <CheckBox label="Duet" checked={isDuet} disabled={saving} onChange={(event) => setIsDuet(event.target.checked)} />
      <HostRatingField rating={rating} disabled={saving} />
      {isLocal && (
        <>
          <TextArea
            label="Host tags"
            help="Separate tags with commas or new lines. You can use words or phrases."
            rows={2}
            maxLength={2624}
            aria-invalid={refused === 'tags'}
            value={tags}
            disabled={saving}
            onChange={(event) => setTags(event.target.value)}
          />
          <TextArea
            label="Private notes"
            help="Visible only in the desktop host library."
            rows={3}
            maxLength={3000}
            aria-invalid={refused === 'notes'}
            value={notes}
            disabled={saving}
            onChange={(event) => setNotes(event.target.value)}
          />
        </>
      )}
      <Note>Changes apply to your local library.</Note>
      <DialogButtons problem={problem}>
        <SteadyButton disabled={saving} onClick={close}>
          Cancel
        </SteadyButton>
        <SteadyButton type="submit" tone="primary" disabled={!canSave}>
          Save details
        </SteadyButton>
      </DialogButtons>
    </Dialog>
  );
}

/**
 * Cuts at commas and line breaks and drops blanks: "a, , b" gives a and b. Repeated tags and
 * spaces inside a tag pass through unchanged.
 */
function tagsIn(text: string): readonly string[] {
  return text
    .split(/[,\r\n]/)
    .map((tag) => tag.trim())
    .filter(Boolean);
}
