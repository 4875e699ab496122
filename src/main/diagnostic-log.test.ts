/*
 * Checks the diagnostic log with real files in a temporary folder, filling the log by hand to just
 * below or at its limit so that a single event decides whether it turns over.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createDiagnosticLog } from './diagnostic-log.ts';

const LINE = /^\{"time":"\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z","event":"startup"\}\n$/;
/**
 * Any `startup` line has this length, 54 bytes, since the ISO time always takes 24 characters
 * here.
 */
const LINE_LENGTH = '{"time":"2026-01-01T00:00:00.000Z","event":"startup"}\n'.length;
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('the log turns over before it grows beyond its size, and keeps one old file', () => {
  const log = createDiagnosticLog(folder);
  log.record('startup');
  expect(readFileSync(log.path, 'utf8')).toMatch(LINE);
  if (process.platform !== 'win32') expect(statSync(log.path).mode & 0o777).toBe(0o600);

  // 1,048,522 bytes and a line of 54 make exactly 1,048,576, which is still allowed; the next
  // event turns the log over.
  writeFileSync(log.path, 'a'.repeat(1048576 - LINE_LENGTH));
  log.record('startup');
  expect(statSync(log.path).size).toBe(1048576);
  log.record('startup');
  expect(readFileSync(log.path, 'utf8')).toMatch(LINE);
  expect(statSync(`${log.path}.1`).size).toBe(1048576);

  // An old file exists by now, and the new turn has to replace it.
  writeFileSync(log.path, 'b'.repeat(1048576));
  log.record('startup');
  expect(readFileSync(`${log.path}.1`, 'utf8')).toBe('b'.repeat(1048576));
});

test('nothing is written through a link, and a missing folder disturbs nobody', () => {
  const other = join(folder, 'other');
  writeFileSync(other, 'untouched');
  const log = createDiagnosticLog(folder);
  symlinkSync(other, log.path);
  log.record('startup');
  expect(readFileSync(other, 'utf8')).toBe('untouched');
  createDiagnosticLog(join(folder, 'missing')).record('startup');
});
