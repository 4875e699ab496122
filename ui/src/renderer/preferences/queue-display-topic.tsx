/*
 * Shows the preferences for the queue that the audience sees in a window of its own. Each row
 * names the setting it edits with "of", and no value or handler is passed here.
 */
import { Choice, Switch } from './draft-rows.tsx';

/**
 * The 15 seconds and the menu path stand here as plain text. Nothing in this topic sets them, so
 * the text must follow when the behaviour changes.
 */
export function QueueDisplayTopic() {
  return (
    <>
      <Choice
        of="queueDisplayContent"
        label="Content"
        help={[
          'Queue Display content help',
          'Open the separate audience window from Window → Queue Display. All Singers includes active singers with nothing queued.',
        ]}
        choices={[
          ['rotation', 'Upcoming queue'],
          ['all-singers', 'All Singers'],
        ]}
      />
      <Switch of="showQueueDisplayPoints" label="Show points" />
      <Switch of="showQueueDisplaySongsSung" label="Show songs sung" />
      <Switch
        of="queueDisplayLargeText"
        label="Larger TV text"
        help={[
          'Larger TV text help',
          'Shows fewer turns on each page so the audience can read the names at a distance.',
        ]}
      />
      <Switch
        of="queueDisplayAutoCycle"
        label="Cycle pages automatically"
        help={[
          'Queue Display paging help',
          'Cycles both queue views every 15 seconds and respects reduced motion. Use Window → Queue Display to browse pages manually.',
        ]}
      />
    </>
  );
}
