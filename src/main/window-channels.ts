import type { OneWayMember, RequestMember, Unparsed } from '../bridges/members.ts';
import type { AppWindow, Desktop } from '../platform/platform.ts';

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
