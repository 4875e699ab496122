/** Begins each work when the one before has ended, also when that failed. A work must not wait for a later one. */
export type InTurn = <Result>(work: () => Result | Promise<Result>) => Promise<Result>;

export function inTurn(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}
