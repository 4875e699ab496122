/** Passes on the first value at once, and then the newest one each time the pause is over. */
export function paced<Value>(pauseMs: number, pass: (value: Value) => void): (value: Value) => void {
  let waiting: { readonly value: Value } | null = null;
  let timer: NodeJS.Timeout | null = null;
  const next = () => {
    timer = null;
    if (waiting !== null) passOn(waiting.value);
  };
  const passOn = (value: Value) => {
    waiting = null;
    timer = setTimeout(next, pauseMs).unref();
    pass(value);
  };
  return (value) => {
    if (timer === null) passOn(value);
    else waiting = { value };
  };
}
