import type { CatalogPage } from '../../domain/library/online-songs.ts';
import { answerOrders } from '../../machine/ready-thread.ts';
import { failedPage } from './failed-page.ts';
import { type SnapshotWish, searchSnapshot } from './search-snapshot.ts';
import { SnapshotDatabase } from './snapshot-database.ts';

export interface SnapshotOrder {
  readonly path: string;
  readonly wish: SnapshotWish;
  readonly cursor: string | null;
}

let database: SnapshotDatabase | null = null;

answerOrders<SnapshotOrder, CatalogPage>(({ path, wish, cursor }) => {
  database ??= new SnapshotDatabase(path);
  try {
    const content = database.read();
    return content ? searchSnapshot(content, wish, cursor) : failedPage('uninitialized');
  } catch {
    database.close();
    database = null;
    return failedPage('unavailable');
  }
});
