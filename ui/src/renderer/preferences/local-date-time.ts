/** What a field for date and time holds: the computer's own time, without its zone. */
export function toLocalDateTimeInput(isoTime: string): string {
  const time = new Date(isoTime);
  if (isoTime === '' || Number.isNaN(time.getTime())) return '';
  const [month, day, hours, minutes] = [time.getMonth() + 1, time.getDate(), time.getHours(), time.getMinutes()].map(
    (part) => String(part).padStart(2, '0'),
  );
  return `${String(time.getFullYear()).padStart(4, '0')}-${month}-${day}T${hours}:${minutes}`;
}

/** As an ISO time; empty stays empty. Refuses a time that the clocks here leave out. */
export function fromLocalDateTimeInput(value: string): string {
  if (value === '') return '';
  const time = new Date(value);
  if (!/^\d{4}-\d\d-\d\dT\d\d:\d\d$/.test(value) || toLocalDateTimeInput(isoOf(time)) !== value) {
    throw new Error('Choose a valid local banner stop time.');
  }
  return time.toISOString();
}

function isoOf(time: Date): string {
  return Number.isNaN(time.getTime()) ? '' : time.toISOString();
}
