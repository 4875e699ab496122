import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import { type AskControl, controlClient } from '../fixtures/control-client.ts';
import { click } from './hands.ts';
import type { StartedApp } from './start-app.ts';

const LOOK_EVERY_MS = 100;
/** Screens hear of a change one after the other, and a look at all of them takes its time. */
const MOMENT_MS = 1000;

/** Whom each screen names as the next singer; null: nobody. */
export interface NamedNext {
  readonly host: string | null;
  readonly display: string | null;
  readonly board: string | null;
  /** From the list that guests' phones and the controller show, too. */
  readonly scripts: string | null;
}

interface Screens {
  readonly host: Page;
  readonly display: Page;
  readonly board: Page;
  readonly ask: AskControl;
}

export async function openScreens(app: StartedApp, profile: string): Promise<Screens> {
  const { host } = app;
  for (const name of ['Window', 'Queue Display', 'Open Queue Display']) await click(host, name, 'menuitem');
  return { host, display: await app.display(), board: await app.queueDisplay(), ask: controlClient(profile) };
}

export async function readNext({ host, display, board, ask }: Screens): Promise<NamedNext> {
  const [onHost, onDisplay, onBoard, forScripts] = await Promise.all([
    host.$$eval('[role=option]', (turns) => {
      const next = turns.find((turn) => turn.textContent.includes('Next in queue'));
      return next?.querySelector('strong')?.textContent ?? null;
    }),
    display.$eval('.next', ({ textContent }) => /^Coming up: (\w+)/.exec(textContent)?.[1] ?? null),
    board.$$eval('h2', (cards) => {
      const card = cards.find(({ textContent }) => ['Next up', 'Preparing next turn'].includes(textContent));
      return card?.nextElementSibling?.textContent ?? null;
    }),
    ask('queue'),
  ]);
  const [first] = forScripts.body.result?.requests ?? [];
  return { host: onHost, display: onDisplay, board: onBoard, scripts: first?.singer ?? null };
}

/** What the room sees and hears at one moment. */
export interface Moment {
  readonly at: number;
  /** Null: nobody, also while a song is paused. */
  readonly sings: string | null;
  /** Names the performance. */
  readonly generation: string | null;
  readonly isMusic: boolean;
  readonly next: NamedNext;
}

/** How a night went, from its first song on. */
export interface NightReport {
  /** Everybody who began to sing, in order. */
  readonly sang: readonly string[];
  /** The longest time in which nobody sang and no music played. */
  readonly silence: Stretch;
  /** Those whom a screen called between two songs, for longer than a moment, when somebody else was to sing. */
  readonly calledInVain: readonly string[];
  /** The longest time in which the screens named different singers. */
  readonly disagreement: Stretch;
}

export interface Stretch {
  readonly seconds: number;
  /** Null: it never was so. */
  readonly last: Moment | null;
}

export function reportOf(all: readonly Moment[]): NightReport {
  const moments = all.slice(all.findIndex(({ sings }) => sings !== null));
  const starts = moments.filter(
    ({ sings, generation }, place) => sings !== null && generation !== moments[place - 1]?.generation,
  );
  const calledInVain = new Set<string>();
  const callsInVain = new Map<string, number>();
  for (const { at, sings, next } of moments) {
    const nextStart = starts.find((start) => start.at > at);
    const isWaiting = sings === null && nextStart;
    for (const name of namesIn(next)) {
      if (!isWaiting || name === nextStart.sings) continue;
      const since = callsInVain.get(name) ?? at;
      callsInVain.set(name, since);
      if (at - since > MOMENT_MS) calledInVain.add(name);
    }
    if (!isWaiting) callsInVain.clear();
  }
  return {
    sang: starts.flatMap(({ sings }) => sings ?? []),
    silence: longest(moments, ({ sings, isMusic }) => sings === null && !isMusic),
    calledInVain: [...calledInVain],
    disagreement: longest(moments, ({ next }) => namesIn(next).size > 1),
  };
}

/** The host window may name nobody where it says why the next singer has to wait. */
const namesIn = (next: NamedNext) => new Set(Object.values(next).filter((name) => name !== null));

function longest(moments: readonly Moment[], isMeant: (moment: Moment) => boolean): Stretch {
  let most: Stretch = { seconds: 0, last: null };
  let first: Moment | null = null;
  let last: Moment | null = null;
  for (const moment of moments) {
    const seconds = first ? (moment.at - first.at) / 1000 : 0;
    if (seconds > most.seconds) most = { seconds, last };
    last = isMeant(moment) ? moment : null;
    first = last && (first ?? last);
  }
  return most;
}

/** Looks at all screens ten times a second, and listens. */
export class RoomWatch {
  readonly moments: Moment[] = [];
  readonly #screens: Screens;
  #isEnding = false;
  #work: Promise<void> = Promise.resolve();

  private constructor(screens: Screens) {
    this.#screens = screens;
  }

  static async start(app: StartedApp, profile: string): Promise<RoomWatch> {
    const watch = new RoomWatch(await openScreens(app, profile));
    await app.host.evaluate(() => {
      const notices: string[] = [];
      Object.assign(globalThis, { notices });
      qmr.onShowNotice((message) => void notices.push(message));
    });
    watch.#work = watch.#look();
    return watch;
  }

  get now(): Moment | undefined {
    return this.moments.at(-1);
  }

  /** Everything that the host was told, in order. */
  notices(): Promise<readonly string[]> {
    return this.#screens.host.evaluate(() => (globalThis as unknown as { notices: readonly string[] }).notices);
  }

  async end(): Promise<void> {
    this.#isEnding = true;
    await this.#work;
  }

  async #look(): Promise<void> {
    const { host } = this.#screens;
    while (!this.#isEnding) {
      const [heard, next] = await Promise.all([
        host.evaluate(async () => {
          const [{ playback, requests }, { status }] = await Promise.all([qmr.getState(), qmr.getBumpers()]);
          const isPlaying = playback?.status === 'playing';
          const sings = isPlaying ? (requests.find(({ id }) => id === playback.requestId)?.singerId ?? null) : null;
          return { sings, generation: playback?.generationId ?? null, isMusic: status.status === 'playing' };
        }),
        readNext(this.#screens),
      ]);
      this.moments.push({ at: performance.now(), ...heard, next });
      await wait(LOOK_EVERY_MS);
    }
  }
}
