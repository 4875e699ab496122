import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { makeOwnCertificate } from '../fixtures/own-certificate.ts';
import type { Seen, Trouble } from '../service/serve-questions.ts';
import type { Order, RelayFacts, RelaySettings } from './relay-orders.ts';

export interface RelayProcess {
  /** For `relayOrigin` of the deployment's file. */
  readonly origin: string;
  /** Of the certificate that whoever asks must trust: `NODE_EXTRA_CA_CERTS` of a process. */
  readonly certificate: string;
  /** From now on for all paths that begin so; null: no more. */
  trouble(beginning: string, trouble: Trouble | null): Promise<void>;
  /** What came in at paths that begin so since the process started, in order. */
  seen(beginning: string): Promise<readonly Seen[]>;
  /** Whatever access it has given until now is over. */
  endAccess(): Promise<void>;
  /** All connections of this moment are dead, as when the other side has changed its network: nobody hears of it. */
  deadenLines(): Promise<void>;
  /** At once, as in a crash. */
  die(): Promise<void>;
  /** At the same address, with the rooms that it had. */
  comeBack(): Promise<void>;
  end(): Promise<void>;
}

export type RelayOptions = Partial<Pick<RelaySettings, 'ownerTokens' | 'pollMs' | 'takesLateAnswers'>>;

export async function startRelay(options: RelayOptions = {}): Promise<RelayProcess> {
  const certificate = makeOwnCertificate();
  const folder = mkdtempSync(join(tmpdir(), 'relay-'));
  let settings: RelaySettings = {
    port: 0,
    key: certificate.keyPath,
    certificate: certificate.path,
    ledger: join(folder, 'ledger.json'),
    ownerTokens: [],
    pollMs: 18_000,
    takesLateAnswers: true,
    ...options,
  };
  let child: ChildProcess;
  let ended: Promise<unknown> = Promise.resolve();
  let orders = 0;
  const start = async () => {
    child = fork(join(import.meta.dirname, 'relay.ts'), [JSON.stringify(settings)], { execArgv: [] });
    ended = once(child, 'exit');
    const [{ port }] = (await whileRunning(once(child, 'message'))) as [RelayFacts];
    settings = { ...settings, port };
  };
  const whileRunning = <Result>(result: Promise<Result>): Promise<Result> => {
    const tooLate = ended.then(() => Promise.reject(new Error('The relay has ended.')));
    return Promise.race([result, tooLate]);
  };
  const tell = (order: Order): Promise<unknown> => {
    orders += 1;
    const id = orders;
    const { promise, resolve } = Promise.withResolvers<unknown>();
    const hear = (message: { readonly id: number; readonly result: unknown }) => {
      if (message.id !== id) return;
      child.off('message', hear);
      resolve(message.result);
    };
    child.on('message', hear);
    child.send({ id, order });
    return whileRunning(promise);
  };
  const die = async () => {
    child.kill('SIGKILL');
    await ended;
  };

  await start();
  return {
    origin: `https://127.0.0.1:${settings.port}`,
    certificate: certificate.path,
    async trouble(beginning, trouble) {
      await tell({ name: 'trouble', beginning, trouble });
    },
    seen: (beginning) => tell({ name: 'seen', beginning }) as Promise<readonly Seen[]>,
    async endAccess() {
      await tell({ name: 'endAccess' });
    },
    async deadenLines() {
      await tell({ name: 'deadenLines' });
    },
    die,
    comeBack: start,
    async end() {
      await die();
      rmSync(folder, { recursive: true });
      certificate.remove();
    },
  };
}
