/*
 * Turns help texts, imported as raw HTML, into topics whose headings can be linked to. Each text
 * goes through `topic` once, while the module loads, and `slugOf` makes the anchors from the words
 * of the headings. The topic's id stands before each anchor, so the same heading may occur in two
 * topics, though not twice in one.
 */
import cdgImport from './topics/cdg-import.html?raw';
import hostWorkspace from './topics/host-workspace.html?raw';
import importJobs from './topics/import-jobs.html?raw';
import installation from './topics/installation.html?raw';
import internetSessions from './topics/internet-sessions.html?raw';
import keyboardShortcuts from './topics/keyboard-shortcuts.html?raw';
import localControlApi from './topics/local-control-api.html?raw';
import metadataTemplates from './topics/metadata-templates.html?raw';
import mobileApp from './topics/mobile-app.html?raw';
import overview from './topics/overview.html?raw';
import playbackControls from './topics/playback-controls.html?raw';
import queueManagement from './topics/queue-management.html?raw';
import showDatabaseSafety from './topics/show-database-safety.html?raw';
import singerGuide from './topics/singer-guide.html?raw';

export interface DocumentationTopic {
  readonly id: string;
  readonly title: string;
  readonly html: string;
}

/** The first one is the entry. A capability that is built brings its topic here. */
export const DOCUMENTATION_TOPICS: readonly [DocumentationTopic, ...DocumentationTopic[]] = [
  topic('help', 'Overview', overview),
  topic('installation', 'Installation Guide', installation),
  topic('host-workspace', 'Host Workspace', hostWorkspace),
  topic('queue-management', 'Queue Management', queueManagement),
  topic('playback-controls', 'Playback Controls', playbackControls),
  topic('keyboard-shortcuts', 'Keyboard Shortcuts', keyboardShortcuts),
  topic('import-jobs', 'Import Jobs', importJobs),
  topic('cdg-import', 'CD+G and LRC Imports', cdgImport),
  topic('metadata-templates', 'Filename Metadata Templates', metadataTemplates),
  topic('show-database-safety', 'Show Backups', showDatabaseSafety),
  topic('singer-guide', 'Singer Guide', singerGuide),
  topic('mobile-app', 'Mobile Guide', mobileApp),
  topic('local-control-api', 'Local API and CLI', localControlApi),
  topic('internet-sessions', 'Internet Sessions', internetSessions),
];

/** Every heading can be linked to as "#TOPIC/HEADING" and takes the focus there. */
function topic(id: string, title: string, source: string): DocumentationTopic {
  // Only a heading without attributes and on a single line is found, since the dot stops at a line
  // break. The negative tabindex lets a script focus it without making it a stop for the Tab key.
  const html = source.replace(
    /<(h[1-3])>(.*?)<\/\1>/g,
    (_, tag, text) => `<${tag} id="${id}/${slugOf(text)}" tabindex="-1">${text}</${tag}>`,
  );
  return { id, title, html };
}

function slugOf(heading: string): string {
  // Tags and entities go first, or their letters would stay in the anchor. "CD+G &amp; LRC"
  // becomes "cd+g  lrc", then loses the plus sign, and the two spaces become one hyphen:
  // "cdg-lrc".
  const text = heading.replace(/<[^>]*>|&\w+;/g, '').toLowerCase();
  return text.replace(/[^\p{L}\p{N} -]/gu, '').replace(/[ -]+/g, '-');
}
