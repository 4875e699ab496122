import type { OfType } from '../commands.ts';

export type ApplauseActor = { readonly role: 'singer'; readonly singerId: string } | { readonly role: 'host' };

/**
 * What the ledger keeps of an event is its JSON text, and a repeated event is recognised by it: the fields come in the
 * order given here.
 */
export type PointsEvent =
  | { readonly type: 'join'; readonly eventId: string; readonly singerId: string }
  | {
      readonly type: 'queue';
      readonly eventId: string;
      readonly singerId: string;
      readonly sungEarlierThisShow: boolean;
      readonly everQueuedOrSung: boolean;
      readonly isDuet?: boolean;
      readonly requestId?: string;
      readonly coSingerId?: string;
    }
  | {
      readonly type: 'rememberQueue';
      readonly eventId: string;
      readonly requestId: string;
      readonly everQueuedOrSung: boolean;
      readonly sungBy: readonly string[];
    }
  | {
      readonly type: 'assignQueue' | 'duetPartner';
      readonly eventId: string;
      readonly requestId: string;
      readonly singerId: string;
    }
  | {
      readonly type: 'start';
      readonly eventId: string;
      readonly generationId: string;
      readonly performers: readonly string[];
      /** Everyone who was in the show. */
      readonly participants: readonly string[];
    }
  | {
      readonly type: 'applause';
      readonly eventId: string;
      readonly actor: ApplauseActor;
      /** Null: nothing was playing. */
      readonly generationId: string | null;
    }
  | {
      readonly type: 'finish';
      readonly eventId: string;
      readonly generationId: string;
      readonly completed: boolean;
    }
  | { readonly type: 'photo' | 'suggestion'; readonly eventId: string; readonly singerId: string };

export type PointsEventOf<Type extends PointsEvent['type']> = OfType<PointsEvent, Type>;

export interface PointsOptions {
  readonly pointsEnabled: boolean;
  readonly applauseEnabled: boolean;
}
