/*
 * Reads title and artist tags from a song's file on request and offers each for copying into the
 * surrounding form. The hook gives a reading its own id, which serves both to cancel it and to
 * recognise a reply that is no longer wanted. Nothing is saved here: taking over a tag only passes
 * its value to onTitle or onArtist.
 */
import { useEffect, useRef, useState } from 'react';
import type { EmbeddedMetadataResult } from '../../../../../src/bridges/library.ts';
import { Note, Problem, Spinner } from '../../../components/signs.tsx';
import { SteadyButton } from '../../../components/steady-button.tsx';
import { useHost } from '../../host/host.ts';
import styles from './embedded-tags.module.css';

/**
 * The type demands a text for each status other than ready, so a new status does not compile until
 * it has one.
 */
const MESSAGES: Readonly<Record<Exclude<EmbeddedMetadataResult['status'], 'ready'>, string>> = {
  busy: 'A previous tag check is finishing. Try again shortly.',
  cancelled: 'Tag check cancelled.',
  unavailable: 'Could not read embedded tags from this file. Check its availability and try again.',
  changed: 'The source differs from the imported recording. Relink the original video to read its tags.',
  unsupported: 'Embedded tag preview is available for original local MP4 files.',
  'tool-missing': 'FFprobe is unavailable. Add FFprobe to PATH to read embedded tags.',
};

interface EmbeddedTagsProps {
  readonly versionId: string;
  readonly disabled: boolean;
  readonly onTitle: (title: string) => void;
  readonly onArtist: (artist: string) => void;
}

/** What the song's file says of itself, to be taken over field by field. */
export function EmbeddedTags({ versionId, disabled, onTitle, onArtist }: EmbeddedTagsProps) {
  const { reading, result, read } = useEmbeddedTags(versionId);
  // Null unless the reading succeeded; a null or empty value gets no row to copy from.
  const title = result?.status === 'ready' ? result.title : null;
  const artist = result?.status === 'ready' ? result.artist : null;
  return (
    <section className={styles.tags} aria-label="Embedded metadata preview">
      <SteadyButton disabled={disabled || reading} onClick={read}>
        Read Embedded Tags
      </SteadyButton>
      <div className={styles.message}>
        <Note role="status">
          {reading && (
            <>
              <Spinner />
              Checking the original file…
            </>
          )}
          {result?.status === 'ready' &&
            (title || artist
              ? 'Effective container tags reported by FFprobe. Choose the fields to copy into this edit.'
              : 'FFprobe found no usable title or artist tags.')}
        </Note>
        {result && result.status !== 'ready' && <Problem>{MESSAGES[result.status]}</Problem>}
      </div>
      {title && <Tag name="Tagged Title" value={title} disabled={disabled} onUse={onTitle} />}
      {artist && <Tag name="Tagged Artist" value={artist} disabled={disabled} onUse={onArtist} />}
    </section>
  );
}

interface TagProps {
  readonly name: string;
  readonly value: string;
  readonly disabled: boolean;
  readonly onUse: (value: string) => void;
}

/**
 * The bdi element keeps a right-to-left value from reordering the label beside it.
 */
function Tag({ name, value, disabled, onUse }: TagProps) {
  return (
    <div className={styles.tag}>
      <p>
        {name}
        <bdi>{value}</bdi>
      </p>
      <SteadyButton disabled={disabled} onClick={() => onUse(value)}>
        {`Use ${name}`}
      </SteadyButton>
    </div>
  );
}

function useEmbeddedTags(versionId: string) {
  const { bridge } = useHost();
  const [reading, setReading] = useState(false);
  const [result, setResult] = useState<EmbeddedMetadataResult | null>(null);
  /** Of the reading that is under way. */
  const current = useRef('');
  useEffect(
    () => () => {
      // Leaving the form ends the reading; if even that request fails, nobody is left to be told.
      if (current.current) bridge.cancelEmbeddedMetadata(current.current).catch(() => {});
      // Emptied so that a reply still on its way fails the id check in read and sets no state.
      current.current = '';
    },
    [bridge],
  );
  const read = async () => {
    // The ref is checked rather than the reading state, because a second click before the next
    // render would still see the old state.
    if (current.current) return;
    const id = crypto.randomUUID();
    current.current = id;
    setReading(true);
    // The former tags go at once, so they cannot be copied while the file is being read again.
    setResult(null);
    // A rejected call becomes an ordinary status, so the lines below still run and free the
    // button.
    const reply = await bridge.readEmbeddedMetadata(versionId, id).catch(() => ({ status: 'unavailable' as const }));
    if (current.current !== id) return;
    current.current = '';
    setResult(reply);
    setReading(false);
  };
  return { reading, result, read };
}
