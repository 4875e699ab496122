import { DatabaseSync } from 'node:sqlite';

export interface SnapshotItemGiven {
  readonly Artist: string;
  readonly Title: string;
  readonly Brand?: string;
  /** The id of the video. */
  readonly video?: string;
  readonly Watch?: string;
  readonly Created?: string | null;
}

/** The database as the program that fetches the catalog writes it. */
export class WrittenSnapshot implements Disposable {
  readonly #db: DatabaseSync;

  constructor(path: string) {
    this.#db = new DatabaseSync(path);
    this.#db.exec(`PRAGMA journal_mode = WAL;
      CREATE TABLE community_catalog (id INTEGER PRIMARY KEY, snapshot TEXT, last_success INTEGER);
      CREATE TABLE community_brand_mappings (upstream_brand TEXT, display_name TEXT, slug TEXT);
      CREATE TABLE community_video_metadata
        (youtube_id TEXT, brand_slug TEXT, producer_track_code TEXT, code_source TEXT);`);
  }

  items(items: readonly SnapshotItemGiven[], lastSuccess: bigint | number | null = 1): void {
    const written = items.map(({ video, ...item }, place) => ({
      Id: place + 1,
      Brand: 'KFUN',
      Watch: `https://www.youtube.com/watch?v=${video ?? String(place).padStart(11, 'v')}`,
      Created: null,
      ...item,
    }));
    this.text(JSON.stringify({ Items: written }), lastSuccess);
  }

  text(snapshot: string | null, lastSuccess: bigint | number | null = 1): void {
    this.#db.prepare('INSERT OR REPLACE INTO community_catalog VALUES (1, ?, ?)').run(snapshot, lastSuccess);
  }

  brand(code: string, name: string, slug: string | null): void {
    this.#db.prepare('INSERT INTO community_brand_mappings VALUES (?, ?, ?)').run(code, name, slug);
  }

  number(video: string, slug: string, number: string, evidence: string): void {
    this.#db.prepare('INSERT INTO community_video_metadata VALUES (?, ?, ?, ?)').run(video, slug, number, evidence);
  }

  run(statement: string): void {
    this.#db.exec(statement);
  }

  [Symbol.dispose](): void {
    this.#db.close();
  }
}
