import { SCAN_AGAIN } from '../room/invitation.ts';
import { Head } from './head.tsx';

/** Loaded anew, the page has lost its link, and no name would get the guest in. */
export function NoInvitation() {
  return (
    <>
      <Head />
      <main className="gate">
        <p role="status">{SCAN_AGAIN}</p>
      </main>
    </>
  );
}
