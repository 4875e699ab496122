/*
 * Measures how long a change to one request of a large show takes to reach a page, beside the time
 * for sending the show whole. A push counts as received when the page sends its revision back,
 * which resolves the promise waiting under that number.
 */
import { largeShow } from '../../test/fixtures/large-show.ts';
import type { Report } from '../../tools/bench.ts';
import { startTestDesktop } from './desktop.fixture.ts';

const PUSHES = 30;

/** The page answers each record with its revision. */
const page = `<script>
  app.onShow((show) => app.received(show.revision));
</script>`;

export default async function (report: Report): Promise<void> {
  const runtime = await startTestDesktop('1920x1080', { 'host.html': page });
  const waiting = new Map<unknown, () => void>();
  runtime.desktop.messages.receive('received', (_sender, revision) => waiting.get(revision)?.());
  const window = await runtime.open({
    page: 'host.html',
    bridge: {
      app: { onShow: { kind: 'listener', channel: 'show' }, received: { kind: 'one-way', channel: 'received' } },
    },
  });
  const timeUntilReceived = async (revision: number, push: () => void) => {
    // The resolver is in the map before the push, so an answer can't come too early to be noticed.
    const received = new Promise<void>((resolve) => waiting.set(revision, resolve));
    const start = performance.now();
    push();
    await received;
    return performance.now() - start;
  };

  try {
    let show = largeShow();
    // The first record isn't timed into the result; it gives the page the state that the later
    // changes build on.
    await timeUntilReceived(show.revision, () => window.sendRecord('show', show));
    // Revision -1 keeps this answer apart from those to the records.
    const whole = await timeUntilReceived(-1, () => window.send('show', { ...show, revision: -1 }));
    const times: number[] = [];
    for (let push = 0; push < PUSHES; push++) {
      // Negative places count from the end: push 0 replaces the last request, push 1 the one
      // before it.
      const requests = show.requests.with(-1 - push, { ...show.requests[0], id: `changed ${push}` } as never);
      show = { ...show, requests, revision: show.revision + 1 };
      times.push(await timeUntilReceived(show.revision, () => window.sendRecord('show', show)));
    }
    // The median, by the upper of the two middle values: place 15 of 30 in rising order.
    const typical = times.sort((one, other) => one - other)[PUSHES / 2] ?? 0;
    report(
      'a changed request reaches a window, 50,000 songs',
      typical,
      'ms',
      `the whole show: ${Math.round(whole)} ms`,
    );
  } finally {
    await runtime.close();
  }
}
