const format = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

/** A time as the host reads it; what isn't one stays as it is written. */
export function dateTimeText(time: number | string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? String(time) : format.format(date);
}

const dayFormat = new Intl.DateTimeFormat();

export const dateText = (time: number): string => dayFormat.format(time);
