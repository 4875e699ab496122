import { spawnSync } from 'node:child_process';
import { resolve } from 'node:path';
import { median } from '../../../test/fixtures/median.ts';
import type { Report } from '../../../tools/bench.ts';

const TIMES = 40;
const TOOL = resolve(import.meta.dirname, '../../../build/control/cli.mjs');

/** Whoever presses Tab waits for it. */
export default function (report: Report): void {
  const timeOf = (...words: string[]) => {
    const start = performance.now();
    spawnSync(process.execPath, words);
    return performance.now() - start;
  };
  const times = Array.from({ length: TIMES }, () => ({
    empty: timeOf('--input-type=module', '--eval', ''),
    tab: timeOf(TOOL, '__complete', '@cursor=qu'),
  }));
  const [empty, tab] = [median(times.map((time) => time.empty)), median(times.map((time) => time.tab))];
  report('answer to Tab in the terminal', tab, 'ms', `an empty script: ${empty.toFixed(0)} ms`);
  report('  in times of the empty script', tab / empty, '×', null);
}
