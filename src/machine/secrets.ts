import { hash, randomBytes } from 'node:crypto';

/** In the form that `isSecret` knows. */
export function newSecret(): string {
  return randomBytes(32).toString('base64url');
}

/** What is kept of a secret. */
export function digestOf(text: string): string {
  return hash('sha256', text);
}
