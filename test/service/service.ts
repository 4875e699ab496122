import { once } from 'node:events';
import { createServer as createPlainServer } from 'node:http';
import { createServer } from 'node:https';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { makeCertificateFor } from '../fixtures/own-certificate.ts';
import { type Answer, json, type Question } from './exchange.ts';
import { Questions, type Seen, type Trouble } from './serve-questions.ts';

/** An answer, or what finds one for this question. */
export type Route = Answer | ((question: Question) => Answer | Promise<Answer>);

/** A service of the internet as the application sees it: HTTPS at an address of its own. */
export interface Service extends AsyncDisposable {
  readonly origin: string;
  /** The network address behind it, for names in a hosts file. */
  readonly address: string;
  /** The file of the certificate that whoever asks must trust: `NODE_EXTRA_CA_CERTS` of another process. */
  readonly certificate: string;
  /** What came in, in order. */
  readonly seen: readonly Seen[];
  /** What lies at a path, in place of what lay there. Everywhere else there is nothing. */
  answer(path: string, route: Route): void;
  /** From now on for all paths that begin so; null: no more. */
  trouble(beginning: string, trouble: Trouble | null): void;
}

export interface ServiceOptions {
  /** Such as "api.example"; empty: the address alone. */
  readonly names: readonly string[];
  /** 443, as services have it, needs root; 0: any that is free. */
  readonly port: 443 | 0;
  /** Without encryption, for whoever asks from a thread: that one can't be told to trust a certificate. */
  readonly isPlain?: boolean;
}

/** This process trusts it from now on. */
export async function startService({ names, port, isPlain = false }: ServiceOptions): Promise<Service> {
  // Every service has a loopback address of its own, so that many can have the usual port.
  const part = () => 1 + Math.floor(Math.random() * 250);
  const address = port === 443 ? `127.${part()}.${part()}.${part()}` : '127.0.0.1';
  const certificate = makeCertificateFor([`IP:${address}`, ...names.map((name) => `DNS:${name}`)].join(), 2);
  setDefaultCACertificates([...getCACertificates(), certificate.cert.toString()]);
  const routes = new Map<string, Route>();
  const questions = new Questions(
    (question) => {
      const route = routes.get(question.path) ?? json({ error: 'There is nothing here.' }, 404);
      return typeof route === 'function' ? route(question) : route;
    },
    () => false,
  );
  const server = isPlain ? createPlainServer(questions.serve) : createServer(certificate, questions.serve);
  server.listen(port, address);
  await once(server, 'listening');
  const bound = server.address();
  const suffix = port === 0 && bound && typeof bound === 'object' ? `:${bound.port}` : '';
  return {
    origin: `${isPlain ? 'http' : 'https'}://${address}${suffix}`,
    address,
    certificate: certificate.path,
    seen: questions.seen,
    answer: (path, route) => void routes.set(path, route),
    trouble: (beginning, trouble) => questions.trouble(beginning, trouble),
    async [Symbol.asyncDispose]() {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
      certificate.remove();
    },
  };
}
