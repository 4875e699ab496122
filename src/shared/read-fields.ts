import { isRecord } from './record.ts';

/** What a field from outside holds; undefined: it may not hold that. */
export type ReadField<Value> = (value: unknown) => Value | undefined;

/** How to read each field of a record: the compiler asks for those that are missing here. */
export type FieldsOf<Fields> = {
  readonly [Key in keyof Fields]-?: Partial<Pick<Fields, Key>> extends Pick<Fields, Key>
    ? { readonly optional: ReadField<Exclude<Fields[Key], undefined>> }
    : ReadField<Fields[Key]>;
};

/** A record from outside with only the fields that it may have; null: one of them is missing or not as it should be. */
export function readFields<Fields extends object>(value: unknown, fields: FieldsOf<Fields>): Fields | null {
  if (!isRecord(value)) return null;
  const found: Record<string, unknown> = {};
  for (const [key, field] of Object.entries<ReadField<unknown> | { readonly optional: ReadField<unknown> }>(fields)) {
    const isOptional = typeof field !== 'function';
    if (isOptional && value[key] === undefined) continue;
    const read = (isOptional ? field.optional : field)(value[key]);
    if (read === undefined) return null;
    found[key] = read;
  }
  return found as Fields;
}

/** From a check, which leaves the value as it is. */
export function fieldThat<Value>(fits: (value: unknown) => value is Value): ReadField<Value> {
  return (value) => (fits(value) ? value : undefined);
}
