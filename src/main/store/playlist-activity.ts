import type { DatabaseSync } from 'node:sqlite';
import { createShowTables } from './schema.ts';

const REMEMBER_ADDITION = `
  CREATE TRIGGER IF NOT EXISTS remember_playlist_addition AFTER INSERT ON playlist_items BEGIN
    INSERT OR IGNORE INTO playlist_activity (version_id) VALUES (NEW.version_id);
  END;
`;

/** Whether a trigger, as a database keeps it, is this one, however it is written. */
export function remembersPlaylistAddition(trigger: string): boolean {
  return plain(trigger) === plain(REMEMBER_ADDITION);
}

function plain(trigger: string): string {
  return trigger.toLowerCase().replace(/\bif not exists\b|\bfor each row\b|["`[\];\s]/g, '');
}

/** Every song that was ever put on a playlist stays known when it is removed from it. */
export function ensurePlaylistActivity(db: DatabaseSync): void {
  createShowTables(db, ['playlist_activity']);
  db.exec(REMEMBER_ADDITION);
  db.exec('INSERT OR IGNORE INTO playlist_activity (version_id) SELECT version_id FROM playlist_items ORDER BY rowid');
}
