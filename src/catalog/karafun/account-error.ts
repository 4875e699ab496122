import { Refusal } from '../../shared/refusal.ts';

/** Why an account gives no answer, each with the sentence that the host reads. */
const ACCOUNT_TROUBLES = {
  disconnected: 'Connect your KaraFun account in Sources before using this recording.',
  expired: 'Your KaraFun session needs attention. Sign in again in Sources.',
  cancelled: 'KaraFun sign-in or request was cancelled.',
  unavailable: 'KaraFun could not be reached. Check the connection and retry.',
  'invalid-response': 'KaraFun returned an unsupported or incomplete response. Retry or reconnect the account.',
  'invalid-request': 'Choose a valid KaraFun catalog recording.',
  'not-supported': 'KaraFun community recordings are not connected for native playback yet.',
  'not-entitled':
    'KaraFun did not authorize this recording. Check the account subscription and recording availability.',
} as const;

export type AccountTrouble = keyof typeof ACCOUNT_TROUBLES;

export class AccountError extends Refusal {
  readonly trouble: AccountTrouble;
  /** Only one question was refused for it: the session may still hold, and has to be asked after. */
  readonly isUnconfirmed: boolean;

  constructor(trouble: AccountTrouble, { cause = null as unknown, isUnconfirmed = false } = {}) {
    super(ACCOUNT_TROUBLES[trouble], { cause });
    this.trouble = trouble;
    this.isUnconfirmed = isUnconfirmed;
  }
}
