/*
 * Checks a list of unknown type and returns its names trimmed, in the given order, or throws a
 * Refusal at the first entry that doesn't fit.
 */
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { Refusal } from '../../shared/refusal.ts';

/** The Karaoke Nerds brands or artists whose recordings are fetched ahead: trimmed, each named once. */
export function validateCacheSelections(value: unknown, label: 'brand' | 'artist'): readonly string[] {
  if (!Array.isArray(value) || value.length > 500) throw new Refusal(`Invalid Karaoke Nerds ${label} list.`);
  const taken = new Set<string>();
  return value.map((entry: unknown) => {
    if (typeof entry !== 'string' || hasControlCharacters(entry)) {
      throw new Refusal(`Invalid Karaoke Nerds ${label} entry.`);
    }
    const name = entry.trim();
    const key = name.toLowerCase();
    // Length is counted after trimming. Following 'Blue', the entry ' BLUE ' is refused, not
    // silently dropped.
    if (name === '' || name.length > 200 || taken.has(key)) {
      throw new Refusal(`Invalid or duplicate Karaoke Nerds ${label} entry.`);
    }
    taken.add(key);
    return name;
  });
}
