import type {
  Answers,
  ChannelMember,
  ChannelTable,
  ListenerMember,
  OneWayMember,
  RequestMember,
  Unparsed,
} from '../bridges/members.ts';
import type { AppWindow } from '../platform/platform.ts';
import { Refusal } from '../shared/refusal.ts';
import type { Running } from './running.ts';
import type { Uses } from './services.ts';

/** Where services put what they do for the pages. Each message is heard only from the window it belongs to. */
export interface WindowChannels {
  /** All questions of a table. What an answer throws reaches the page as its sentence. */
  answer<Table extends ChannelTable>(asker: Asker, table: Table, answers: Answers<Table>): void;
  /** News from the singer display. */
  hearSingerDisplay<Values extends readonly unknown[]>(
    member: OneWayMember<Values>,
    listener: (...values: Unparsed<Values>) => void,
  ): void;
}

/** The window that may ask. */
export type Asker = 'host' | 'singer display' | 'queue display';

type Answer = (...values: readonly unknown[]) => unknown;

export function createWindowChannels(running: Running, services: Uses<'queueDisplay'>): WindowChannels {
  const { messages } = running.desktop;
  const windowOf = (asker: Asker): AppWindow | null => {
    if (asker === 'host') return running.hostWindow;
    return asker === 'singer display' ? running.singerDisplay : services.queueDisplay.window;
  };
  return {
    answer(asker, table, answers) {
      forEachAnswer(table, answers, ({ channel, record }, answer) => {
        messages.handle(channel, async (sender, ...values) => {
          if (sender.window !== windowOf(asker)) throw new Refusal('Operation unavailable');
          const reply = await Promise.try(answer, ...values).catch((error: unknown) => {
            // Its page asks on until the window is gone, and by then the show may be closed.
            throw running.store.isOpen ? error : new Refusal('The application is closing.');
          });
          if (record === undefined || typeof reply !== 'object' || reply === null) return reply;
          return void sender.window.sendRecord(record, reply);
        });
      });
    },
    hearSingerDisplay<Values extends readonly unknown[]>(
      member: OneWayMember<Values>,
      listener: (...values: Unparsed<Values>) => void,
    ) {
      messages.receive(member.channel, (sender, ...values) => {
        if (sender.window === running.singerDisplay) listener(...unparsed<Values>(values));
      });
    },
  };
}

/** Brings each question of a table together with what answers it. */
export function forEachAnswer<Table extends ChannelTable>(
  table: Table,
  answers: Answers<Table>,
  take: (question: RequestMember<readonly unknown[], unknown>, answer: Answer) => void,
): void {
  for (const [name, answer] of Object.entries(answers)) {
    const entry = table[name];
    if (entry && !isMember(entry)) forEachAnswer(entry, answer as Answers<ChannelTable>, take);
    else if (entry?.kind === 'request') take(entry, answer as Answer);
  }
}

function isMember(entry: ChannelMember | ChannelTable): entry is ChannelMember {
  return typeof entry.kind === 'string';
}

/** A push to one window. */
export function tellWindow<Values extends readonly unknown[]>(
  window: AppWindow | null,
  { channel, isRecord }: ListenerMember<Values>,
  values: Values,
): void {
  const [record] = values;
  if (isRecord && typeof record === 'object' && record !== null) window?.sendRecord(channel, record);
  else window?.send(channel, ...values);
}

/** Every place holds something unknown, also where the page sent nothing. */
function unparsed<Values extends readonly unknown[]>(values: readonly unknown[]): Unparsed<Values> {
  return values as Unparsed<Values>;
}
