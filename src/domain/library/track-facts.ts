/** The calendar day in a date as tags and catalogs write it, as YYYY-MM-DD. */
export function libraryDate(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const parts = /^(\d{4})(-?)(\d\d)\2(\d\d)(?:$|T)/.exec(value);
  if (parts === null) return null;
  const [, year = '', , month = '', day = ''] = parts;
  return isCalendarDay(Number(year), Number(month), Number(day)) ? `${year}-${month}-${day}` : null;
}

const DAYS_IN_MONTH = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

function isCalendarDay(year: number, month: number, day: number): boolean {
  const isLeapDay = month === 2 && day === 29 && year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0);
  return isLeapDay || (day >= 1 && day <= (DAYS_IN_MONTH[month - 1] ?? 0));
}

/** True for a day in the form in which shows store it, or none. */
export function validTrackDate(value: unknown): value is string | undefined {
  return value === undefined || (typeof value === 'string' && libraryDate(value) === value);
}

export function libraryBpm(value: unknown): number | null {
  const tempo = typeof value === 'number' ? value : decimalNumber(value);
  return tempo !== null && tempo > 0 && tempo <= 1000 ? tempo : null;
}

function decimalNumber(value: unknown): number | null {
  return typeof value === 'string' && /^\s*\d+(?:\.\d+)?\s*$/.test(value) ? Number(value) : null;
}

const NOTE = /^[A-G][#♯b♭]?(?:\s*(?:major|minor|maj|min|m))?$/i;
const WHEEL_POSITION = /^\d{1,2}[AB]$/i;

export function libraryMusicalKey(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const key = value.trim();
  return NOTE.test(key) || WHEEL_POSITION.test(key) ? key : null;
}

const SECONDS_IN_DAY = 86_400;

/** Seconds of a duration written as seconds, minutes and seconds, or hours, minutes and seconds. */
export function libraryDurationSeconds(text: unknown): number | null {
  const seconds = decimalNumber(text) ?? clockSeconds(text);
  return seconds !== null && seconds > 0 && seconds <= SECONDS_IN_DAY ? seconds : null;
}

function clockSeconds(text: unknown): number | null {
  const parts = typeof text === 'string' ? /^\s*(?:(\d+):)?(\d+):([0-5]\d)\s*$/.exec(text) : null;
  if (parts === null) return null;
  return (Number(parts[1] ?? 0) * 60 + Number(parts[2])) * 60 + Number(parts[3]);
}
