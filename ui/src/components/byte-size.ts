/**
 * Turns byte counts into short texts with binary units. Both formatters share one loop of
 * divisions by 1024, and differ in their largest unit and in rounding.
 */
const LARGER_UNITS = ['KiB', 'MiB', 'GiB', 'TiB'];

/** Steady while it counts up: "3.4 MiB". Never above GiB. */
export function formatByteSize(bytes: number): string {
  // NaN and the infinities count as 0, like negative numbers.
  const { value, unit } = inLargestUnit(Number.isFinite(bytes) ? Math.max(0, bytes) : 0, 'GiB');
  return unit === 'B' ? `${Math.round(value)} B` : `${value.toFixed(1)} ${unit}`;
}

/** As people here write numbers: "1,2 GiB". */
export function formatFileSize(bytes: number): string {
  const { value, unit } = inLargestUnit(bytes, 'TiB');
  return `${unit === 'B' ? value : value.toLocaleString(undefined, { maximumFractionDigits: 1 })} ${unit}`;
}

function inLargestUnit(bytes: number, largest: string): { readonly value: number; readonly unit: string } {
  let [value, unit] = [bytes, 'B'];
  for (const larger of LARGER_UNITS) {
    // 5 * 1024 ** 4 stops at 5120 with 'GiB', but at 5 with 'TiB'.
    if (value < 1024 || unit === largest) break;
    [value, unit] = [value / 1024, larger];
  }
  return { value, unit };
}
