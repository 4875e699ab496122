/** To the computer or relay that served the page, without anything that the browser keeps. */
export const OWN_ORIGIN_REQUEST = {
  credentials: 'omit',
  cache: 'no-store',
  redirect: 'error',
  // Without any, the browser wouldn't say either where the question comes from.
  referrerPolicy: 'strict-origin',
} as const satisfies RequestInit;

export interface PostedJson {
  readonly body: string;
  /** Of who has joined or signed in. Null: nobody has. */
  readonly token: string | null;
  readonly headers: Readonly<Record<string, string>>;
  readonly signal: AbortSignal;
}

export function postJson(address: string, { body, token, headers, signal }: PostedJson): Promise<Response> {
  return fetch(address, {
    ...OWN_ORIGIN_REQUEST,
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      ...headers,
      ...(token !== null && { Authorization: `Bearer ${token}` }),
    },
    body,
    signal,
  });
}
