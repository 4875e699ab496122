import type { ListenerMember, OneWayMember, RequestMember, Unparsed } from '../bridges/members.ts';
import type { AppWindow } from '../platform/platform.ts';
import { Refusal } from '../shared/refusal.ts';
import type { Running } from './running.ts';

/** Where services put what they do for the pages. Each message is heard only from the window it belongs to. */
export interface WindowChannels {
  /** A question of the host window. What the handler throws reaches the page as its sentence. */
  serve<Values extends readonly unknown[], Reply>(
    member: RequestMember<Values, Reply>,
    handler: (...values: Unparsed<Values>) => Reply | Promise<Reply>,
  ): void;
  /** News from the singer display. */
  hearSingerDisplay<Values extends readonly unknown[]>(
    member: OneWayMember<Values>,
    listener: (...values: Unparsed<Values>) => void,
  ): void;
}

export function createWindowChannels(running: Running): WindowChannels {
  const { messages } = running.desktop;
  return {
    serve<Values extends readonly unknown[], Reply>(
      member: RequestMember<Values, Reply>,
      handler: (...values: Unparsed<Values>) => Reply | Promise<Reply>,
    ) {
      messages.handle(member.channel, async (sender, ...values) => {
        if (sender.window !== running.hostWindow) throw new Refusal('Operation unavailable');
        const reply = await handler(...unparsed<Values>(values));
        if (member.record === undefined || typeof reply !== 'object' || reply === null) return reply;
        return void sender.window.sendRecord(member.record, reply);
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
