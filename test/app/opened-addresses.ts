import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** For the environment of an application: what the system would open is only written down. */
export function noteOpenedAddresses(profile: string): { readonly PATH: string } {
  const programs = join(profile, 'programs');
  mkdirSync(programs, { recursive: true });
  writeFileSync(join(programs, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${noteIn(profile)}'\n`, { mode: 0o755 });
  return { PATH: `${programs}:${process.env.PATH}` };
}

export function openedAddresses(profile: string): string {
  const note = noteIn(profile);
  return existsSync(note) ? readFileSync(note, 'utf8') : '';
}

const noteIn = (profile: string) => join(profile, 'opened');
