import { Refusal } from '../../shared/refusal.ts';
import type { ShowErrorCode } from './state.ts';

/** Ends a command: nothing of it takes effect. */
export class CommandRefusal extends Refusal {
  readonly code: ShowErrorCode;

  constructor(code: ShowErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}
