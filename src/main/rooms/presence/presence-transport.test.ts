/*
 * Tests the transport over HTTPS against a relay process that is started once for all tests. First
 * both kinds of identity go through the whole life of a writer; then the relay is told to give
 * spoiled answers, and enrolling must fail on each of them.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { type RelayProcess, startRelay } from '../../../../test/relay/start-relay.ts';
import { createPresenceTransport, type PresenceIdentity, PresenceWriterExpired } from './presence-transport.ts';

const secret = () => randomBytes(32).toString('base64url');
/**
 * Never aborted: these tests end requests by their answers alone.
 */
const signal = new AbortController().signal;
const ownerToken = secret();

let relay: RelayProcess;
beforeAll(async () => {
  relay = await startRelay({ ownerTokens: [ownerToken] });
  // Adds the relay's certificate to those already accepted in this process; without it the TLS
  // connection would be refused.
  setDefaultCACertificates([...getCACertificates(), readFileSync(relay.certificate, 'utf8')]);
});
// `relay` is still unset when starting it failed, and the clean-up shouldn't hide that error.
afterAll(() => relay?.end());
// Takes the spoiled answer away again, so that it can't leak into the next test.
afterEach(() => relay.trouble('/v1/presence/', null));

const transportFor = (identity: PresenceIdentity) => createPresenceTransport(relay.origin, async () => identity);

test.each<[string, PresenceIdentity]>([
  ['a device’s proof', { deviceProof: secret() }],
  ['the token of a connection file', { ownerToken }],
])('with %s: enrol, heartbeat, close', async (_, identity) => {
  const transport = transportFor(identity);
  const writer = await transport.enroll(signal);
  expect(await transport.heartbeat(writer, signal)).toBeGreaterThanOrEqual(writer.expiresAt);
  await transport.close(writer, signal);
  // A closed writer must give this very error, as it is what makes the heartbeat enrol another.
  await expect(transport.heartbeat(writer, signal)).rejects.toBeInstanceOf(PresenceWriterExpired);
});

const answer = (content: object | string, type = 'application/json', status = 200) => ({
  content: typeof content === 'string' ? content : JSON.stringify(content),
  type,
  status,
});
/**
 * A valid answer that each case spoils in one way. 400 s ahead is beyond the 300 s allowed, and
 * the padding to 513 bytes is only spaces, so the JSON itself stays valid.
 */
const good = { token: secret(), expiresAt: Date.now() + 60_000 };
test.each([
  ['another key', answer({ ...good, more: 1 })],
  ['a short token', answer({ ...good, token: 'short' })],
  ['a time that has passed', answer({ ...good, expiresAt: Date.now() - 1 })],
  ['a time too far ahead', answer({ ...good, expiresAt: Date.now() + 400_000 })],
  ['more than 512 bytes', answer(JSON.stringify(good).padEnd(513))],
  ['another type', answer(good, 'text/html')],
  ['no JSON', answer('<html>')],
  ['a refusal', answer(good, 'application/json', 503)],
  ['a redirect', { ...answer(good, 'application/json', 307), headers: { location: '/v1/presence/enroll' } }],
])('an answer with %s counts as none', async (_, rubbish) => {
  await relay.trouble('/v1/presence/', { answer: rubbish });
  await expect(transportFor({ deviceProof: secret() }).enroll(signal)).rejects.toThrow();
});
