/** Neither a gap nor a sign that only changes others. Some of those count as letters. */
const SEEN = /[^\s\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** False: in the queue and on the displays the name would look like none. */
export function isVisibleName(value: unknown): value is string {
  return typeof value === 'string' && SEEN.test(value);
}
