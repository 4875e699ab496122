// A show that is stored must still open tomorrow: the tables of a schema version never change again.
import { createHash } from 'node:crypto';
import { columnsOf, SHOW_SCHEMA_VERSION, SHOW_TABLES } from '../src/main/store/schema.ts';

const MARKS: Readonly<Record<number, string>> = {
  11: '33ef0881ebf69d3f',
};

/**
 * Tables and columns with a later `since` are left out, so adding them keeps the older marks
 * valid. Order counts too, because the mark is taken from the JSON text.
 */
function markOf(version: number): string {
  const tables = SHOW_TABLES.filter(({ since }) => since <= version).map((table) => [
    table.name,
    columnsOf(table).filter(({ since }) => since <= version),
    table.key,
  ]);
  return createHash('sha256').update(JSON.stringify(tables)).digest('hex').slice(0, 16);
}

/**
 * One above the highest mark: 12 while 11 is the last.
 */
const next = Math.max(...Object.keys(MARKS).map(Number)) + 1;
for (const [version, mark] of Object.entries(MARKS)) {
  if (markOf(Number(version)) === mark) continue;
  console.error(
    `src/main/store/schema.ts: the tables of version ${version} changed, and shows that were stored with it would not open.\n` +
      `Give a new table "since: ${next}", and a new column "{ since: ${next}, definition: … }".`,
  );
  process.exitCode = 1;
  break;
}
// Reached without an exit code only if all marks held. Version 11 passes; 12 fails until its mark
// is entered, which moves `next` to 13.
if (process.exitCode === undefined && SHOW_SCHEMA_VERSION >= next) {
  console.error(
    `Version ${SHOW_SCHEMA_VERSION} of the schema is new. When it is complete, add to the marks in tools/check-schema.ts:\n` +
      `  ${SHOW_SCHEMA_VERSION}: '${markOf(SHOW_SCHEMA_VERSION)}',`,
  );
  process.exitCode = 1;
}
