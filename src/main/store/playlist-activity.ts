import type { DatabaseSync } from 'node:sqlite';
import { createShowTables } from './schema.ts';

/** Every song that was ever put on a playlist stays known when it is removed from it. */
export function ensurePlaylistActivity(db: DatabaseSync): void {
  createShowTables(db, ['playlist_activity']);
  db.exec(`
    CREATE TRIGGER IF NOT EXISTS remember_playlist_addition AFTER INSERT ON playlist_items BEGIN
      INSERT OR IGNORE INTO playlist_activity (version_id) VALUES (NEW.version_id);
    END;
  `);
  db.exec('INSERT OR IGNORE INTO playlist_activity (version_id) SELECT version_id FROM playlist_items ORDER BY rowid');
}
