import { Dirent, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { candidates } from './import-candidates.ts';

/** As Windows lists what a cloud keeps for the host. */
vi.mock('node:fs/promises', async (original) => {
  const files = await original<typeof import('node:fs/promises')>();
  const opendir = async (path: string) =>
    (await files.readdir(path)).map((name) => Object.assign(new Dirent(), { name, isSymbolicLink: () => true }));
  return { ...files, opendir };
});

test('songs that a cloud keeps are found, though their folder calls them links; real links are left out', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'melvane-cloud-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'Songs'));
  for (const name of ['One.mp4', 'Songs/Two.mp4']) writeFileSync(join(folder, name), name);
  symlinkSync(folder, join(folder, 'Songs', 'back'));
  symlinkSync(join(folder, 'One.mp4'), join(folder, 'Three.mp4'));
  const found: string[] = [];
  for await (const { path, error } of candidates('folder', [folder], new AbortController().signal, () => {}, [])) {
    expect(error).toBe(false);
    found.push(path);
  }
  expect(found.sort()).toEqual([join(folder, 'One.mp4'), join(folder, 'Songs/Two.mp4')]);
});
