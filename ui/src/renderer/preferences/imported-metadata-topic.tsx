/*
 * Edits the templates that read metadata from file and folder names, with a list that inserts a
 * field at the caret, a fallback format and a preview on the library. The typed text is kept apart
 * from the draft, which receives only the lines that linesOf makes of it. Inserting takes two
 * steps: insertField changes the text and notes where the caret belongs, then writeOn brings focus
 * and caret back to the text area.
 */
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { METADATA_TEMPLATE_FIELDS } from '../../../../src/domain/library/metadata-template.ts';
import { Choice } from './draft-rows.tsx';
import { FilenameMetadataPreview } from './filename-metadata-preview.tsx';
import { linesOf } from './lines.ts';
import { usePreferences } from './preferences-context.ts';
import { AreaRow, SelectRow } from './rows.tsx';

export function ImportedMetadataTopic() {
  const { draft, change } = usePreferences();
  const [text, setText] = useState(() => draft.metadataTemplates.join('\n'));
  const area = useRef<HTMLTextAreaElement>(null);
  // Set between an insertion and the return to the text area, otherwise null.
  const caretBehindField = useRef<number | null>(null);

  const edit = (next: string) => {
    setText(next);
    change({ metadataTemplates: linesOf(next) });
  };
  const insertField = (name: string) => {
    const field = area.current;
    // The empty name belongs to the list's first entry, which is a prompt and not a field.
    if (!field || name === '') return;
    const inserted = `\${${name}}`;
    // With the caret at 4 and Title chosen, the inserted text has 8 characters and the caret
    // belongs at 12. Measured before the edit, while the selection is still the old one.
    caretBehindField.current = field.selectionStart + inserted.length;
    // Replaces the selected text, if there is any. flushSync puts the new text into the page at
    // once; without it writeOn would set the caret in the old text, where the position may lie
    // past the end.
    flushSync(() => edit(text.slice(0, field.selectionStart) + inserted + text.slice(field.selectionEnd)));
  };
  const writeOn = () => {
    const caret = caretBehindField.current;
    if (caret === null) return;
    // Used up before the focus moves. The list calls writeOn whenever it gets the focus, and a
    // position left here would throw the user out of it each time.
    caretBehindField.current = null;
    area.current?.focus();
    area.current?.setSelectionRange(caret, caret);
  };
  return (
    <>
      <AreaRow
        ref={area}
        label="Filename and folder templates (1-per-line)"
        help={[
          'Filename templates help',
          `Use \${Artist}, \${Title} (or \${Track Name}), \${DJ Code} and \${Track Number}, and / for folders. A field that stands twice has to say the same twice. Any other name makes a field of its own. Put the most specific patterns first, and look at the preview before you apply changes.`,
        ]}
        rows={4}
        placeholder={`\${DJ Code} - \${Artist} - \${Track Name}\n\${Artist}/\${Title}.mp4`}
        value={text}
        onChange={(event) => edit(event.target.value)}
      />
      <SelectRow
        label="Insert metadata field"
        value=""
        onChange={(event) => {
          insertField(event.target.value);
          // An open list gives the focus back to its button when it closes, which comes after this.
          if (!event.target.matches(':open')) writeOn();
        }}
        onFocus={writeOn}
      >
        <option value="">Insert metadata field…</option>
        {METADATA_TEMPLATE_FIELDS.map((name) => (
          <option key={name}>{name}</option>
        ))}
      </SelectRow>
      <Choice
        of="metadataFormat"
        label="When no template matches"
        choices={[
          ['artist-title', 'Artist - Title'],
          ['title-artist', 'Title - Artist'],
          ['filename', 'Full filename as title'],
        ]}
      />
      <FilenameMetadataPreview />
    </>
  );
}
