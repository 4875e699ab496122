/*
 * Collects the answers given to `answer` in a map by channel, so that `ask` can call them
 * directly, with no check of the sender and no record sent separately. Answers must therefore be
 * registered before they are asked for.
 */
import type { RequestMember } from '../bridges/members.ts';
import { forEachAnswer, type WindowChannels } from './window-channels.ts';

/** What a window can ask, without a window. */
export interface AnsweredQuestions {
  readonly channels: WindowChannels;
  /** As the window's page does it. */
  ask<Values extends readonly unknown[], Reply>(
    member: RequestMember<Values, Reply>,
    ...values: readonly unknown[]
  ): Promise<Reply>;
}

export function answeredQuestions(): AnsweredQuestions {
  const answers = new Map<string, (...values: readonly unknown[]) => unknown>();
  return {
    channels: {
      // Nested tables end up in the same flat map; a channel given twice keeps its later answer.
      answer: (_, table, given) => forEachAnswer(table, given, ({ channel }, answer) => answers.set(channel, answer)),
      hearSingerDisplay() {},
    },
    async ask<Values extends readonly unknown[], Reply>(
      { channel }: RequestMember<Values, Reply>,
      ...values: readonly unknown[]
    ) {
      const answer = answers.get(channel);
      if (!answer) throw new Error(`Nobody answers ${channel}.`);
      return (await answer(...values)) as Reply;
    },
  };
}
