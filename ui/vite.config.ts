import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type UserConfig } from 'vite';

const sources = join(import.meta.dirname, 'src');

/** Every folder with an `index.html` is one. `globSync` finds none where a cloud keeps the project. */
const pagesIn = (folder: string) =>
  readdirSync(folder)
    .map((name) => join(folder, name, 'index.html'))
    .filter((page) => existsSync(page));

const common: UserConfig = {
  root: sources,
  publicDir: false,
  logLevel: 'warn',
  // The files come from this computer, so size costs nothing, and the stack of a fault stays readable.
  build: { minify: false },
};

const pages: UserConfig = {
  ...common,
  plugins: [react()],
  build: {
    ...common.build,
    modulePreload: { polyfill: false },
    rolldownOptions: { input: pagesIn(sources) },
  },
};

/** For phones and other browsers in the venue: each page of `ui/src/remote` travels over a network that many share. */
const remote: UserConfig = {
  ...common,
  plugins: [react()],
  build: {
    minify: true,
    // Guests' phones get no updates after some years.
    target: ['safari13', 'chrome80'],
    // The policy of these pages lets nothing in that stands in a page or a style sheet.
    assetsInlineLimit: 0,
    modulePreload: false,
    manifest: 'manifest.json',
    rolldownOptions: { input: pagesIn(join(sources, 'remote')) },
  },
};

/** What the platform puts into every window: one script that holds all it needs. */
const system: UserConfig = {
  ...common,
  build: {
    ...common.build,
    assetsInlineLimit: Number.MAX_SAFE_INTEGER,
    rolldownOptions: {
      input: join(sources, 'system/index.ts'),
      output: { format: 'iife', entryFileNames: 'system.js' },
    },
  },
};

const configurations: Readonly<Record<string, UserConfig>> = { pages, remote, system };

export default defineConfig(({ mode }) => configurations[mode] ?? pages);
