const MOST_UNFINISHED = 8192;

/** For `ProgramRun.hear`: cuts what a program writes into lines. Of one without an end only the last part is kept. */
export function heardLines(hear: (line: string) => void): (output: Buffer) => void {
  let unfinished = '';
  return (output) => {
    const lines = (unfinished + output.toString('latin1')).split('\n');
    unfinished = lines.pop()?.slice(-MOST_UNFINISHED) ?? '';
    for (const line of lines) hear(line.trim());
  };
}
