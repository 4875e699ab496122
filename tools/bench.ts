// Runs the *.bench.ts, or those whose path holds one of the words given, and prints one row a figure.
import { globSync } from 'node:fs';
import { basename, join } from 'node:path';

/** `beside` is what the figure is held against, measured in the same run; null for none. */
export type Report = (name: string, value: number, unit: string, beside: string | null) => void;

/** What a *.bench.ts exports by default. It closes what it opens. */
export type Bench = (report: Report) => void | Promise<void>;

interface BenchFile {
  readonly default: Bench;
  /** It takes long, and is left out where no words are given. */
  readonly onlyWhenNamed?: true;
}

const report: Report = (name, value, unit, beside) => {
  const figure = value.toLocaleString('en', { maximumSignificantDigits: 3 });
  console.log(`${`${figure} ${unit}`.padStart(14)}  ${name}${beside === null ? '' : ` (${beside})`}`);
};

if (import.meta.main) {
  const root = join(import.meta.dirname, '..');
  const words = process.argv.slice(2);
  const files = globSync('{src,ui,test}/**/*.bench.ts', { cwd: root }).sort();
  const leftOut: string[] = [];
  for (const file of files.filter((file) => words.length === 0 || words.some((word) => file.includes(word)))) {
    const bench: BenchFile = await import(join(root, file));
    if (words.length === 0 && bench.onlyWhenNamed) leftOut.push(basename(file, '.bench.ts'));
    else await bench.default(report);
  }
  if (leftOut.length > 0)
    console.log(`Each of these takes a minute or more, and runs when it is named: ${leftOut.join(', ')}`);
}
