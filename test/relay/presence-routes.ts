/*
 * Lets a host enroll as a writer, keep that alive with heartbeats and close it. The token from
 * enrolling is the bearer of the other two calls, and the ledger holds its expiry.
 */
import { isSecret } from '../../src/remote/credentials.ts';
import { type Answer, bodyWith, json, type Question, Refused } from '../service/exchange.ts';
import type { Ledger } from './ledger.ts';

const WRITER = 'writer';
const WRITER_MS = 60_000;

/** How hosts tell that a show is running, each by its path. */
export function presenceRoutes(ledger: Ledger): Readonly<Record<string, (question: Question) => Answer>> {
  const writerOf = (question: Question): string => {
    bodyWith(question, []);
    const { bearer } = question;
    if (bearer === null || ledger.ownerOf(bearer) !== WRITER) throw new Refused(401, 'The writer has expired.');
    return bearer;
  };
  return {
    '/v1/presence/enroll'(question) {
      // A host without a token shows a proof; one with a token must be a computer known to the
      // ledger.
      if (question.bearer === null) {
        const { deviceProof } = bodyWith(question, ['deviceProof']);
        if (!isSecret(deviceProof)) throw new Refused(400, 'This is no proof.');
      } else {
        bodyWith(question, []);
        if (!ledger.ownerOf(question.bearer)?.startsWith('computer ')) throw new Refused(401, 'The token is unknown.');
      }
      return json(ledger.issue(WRITER, WRITER_MS));
    },
    '/v1/presence/heartbeat'(question) {
      // A minute from now, not added to what was left.
      return json({ ok: true, expiresAt: ledger.extend(writerOf(question), WRITER, WRITER_MS) });
    },
    '/v1/presence/close'(question) {
      // With a lifetime of 0 the token expires at once, so a heartbeat after it gets 401.
      ledger.extend(writerOf(question), WRITER, 0);
      return json({ ok: true });
    },
  };
}
