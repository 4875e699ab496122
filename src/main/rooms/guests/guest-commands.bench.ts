/*
 * Measures the processor time of guest commands beside that of the host's own requests in the same
 * large show. Each round runs one host request, then a join, a request, its withdrawal and a
 * refused request by a new guest. The report gives the median of each guest command as a multiple
 * of the host's median.
 */
import { largeShow } from '../../../../test/fixtures/large-show.ts';
import { median } from '../../../../test/fixtures/median.ts';
import type { Report } from '../../../../tools/bench.ts';
import { openLanGuestRoom } from './guest-room.ts';
import { guestsTrial, Phone } from './guests.fixture.ts';

const GUESTS = 100;
const HOUR = 3_600_000;

/** What guests do costs the main loop about what the host's own commands do, in a show of 50,000 songs. */
export default function (report: Report): void {
  const trial = guestsTrial(largeShow(), null);
  const { running } = trial;
  const { versions, singers } = running.state;
  const room = openLanGuestRoom(trial.services.remoteAuthority.getAuthority(), () => {});
  const invitation = room.createInvitation(HOUR);
  const costs = new Map<string, number[]>();
  // Only processor time of this thread counts, so waiting costs nothing. The usage comes in
  // microseconds and is kept in milliseconds.
  const measure = <Result>(name: string, action: () => Result): Result => {
    const before = process.threadCpuUsage();
    const result = action();
    const { user, system } = process.threadCpuUsage(before);
    costs.set(name, [...(costs.get(name) ?? []), (user + system) / 1_000]);
    return result;
  };

  for (let index = 0; index < GUESTS; index += 1) {
    // Each round takes another song, from index 1 in the first to 8,713 in the last.
    const versionId = versions[index * 88 + 1]?.id ?? '';
    const singerId = singers[index]?.id ?? '';
    const requestId = crypto.randomUUID();
    measure('host', () => running.perform({ type: 'request', requestId, singerId, versionId }, 'host'));
    const phone = measure('a guest joins', () => new Phone(trial).join(room, invitation));
    const wish = phone.command({ versionId });
    if (!measure('a guest asks for a song', () => room.submit(phone.session, wish)).ok) throw new Error('Refused.');
    // Must be read right after the guest's request, while that is still the last one in the list.
    const own = running.state.requests.at(-1)?.id;
    measure('a guest takes it back', () => room.withdraw(phone.session, phone.command({ requestId: own })));
    // The show has moved on with every command, so revision 1 is long past.
    const late = phone.command({ versionId, expectedRevision: 1 });
    measure('a guest asks too late and is refused', () => room.submit(phone.session, late));
  }
  trial.close();

  const host = median(costs.get('host') ?? []);
  for (const [name, times] of costs) {
    if (name === 'host') continue;
    const beside = `${median(times).toFixed(1)} ms, a request of the host ${host.toFixed(1)} ms`;
    report(`${name}: processor time of the main loop, against the host's`, median(times) / host, 'x', beside);
  }
}
