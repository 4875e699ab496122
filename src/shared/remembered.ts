/** Works its answer out once for each thing, which never changes. */
export function remembered<Thing extends object, Value extends NonNullable<unknown> | null>(
  workOut: (thing: Thing) => Value,
): (thing: Thing) => Value {
  const known = new WeakMap<Thing, Value>();
  return (thing) => {
    const before = known.get(thing);
    if (before !== undefined) return before;
    const value = workOut(thing);
    known.set(thing, value);
    return value;
  };
}
