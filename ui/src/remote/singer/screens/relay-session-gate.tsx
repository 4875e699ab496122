/*
 * Looks up the room by its code and shows the singer page once there is a client for it, or else a
 * sentence about what stands in the way. Each check runs in an effect that depends on the code and
 * the attempt, so the button only has to raise the attempt.
 */
import { useEffect, useState } from 'react';
import { lookupRelayRoom } from '../room/relay-lookup.ts';
import { createRelayGuestTransport } from '../room/relay-transport.ts';
import { SingerClient } from '../room/singer-client.ts';
import { Head } from './head.tsx';
import { PressButton } from './press-button.tsx';
import { SingerPage } from './singer-page.tsx';

/**
 * The client tells the two cases apart: without one there is a status to show instead.
 */
type Entry =
  { readonly client: SingerClient } | { readonly client: null; readonly status: string; readonly isChecking: boolean };

const CHECKING: Entry = { client: null, status: 'Connecting to the show…', isChecking: true };

function stopped(status: string): Entry {
  return { client: null, status, isChecking: false };
}

const OFFLINE = stopped('The host is offline. Keep this link and try again when the show is connected.');
const UNAVAILABLE = stopped('This session is unavailable. Check the link with your host and try again.');
const ENDED = stopped('This session ended or changed. Check with the host before joining again.');

/** The way into an internet room, and back out when its session ends. */
export function RelaySessionGate({ code }: { readonly code: string }) {
  const [attempt, setAttempt] = useState(0);
  const [entry, setEntry] = useState(CHECKING);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt looks anew.
  useEffect(() => {
    // Belongs to this one run of the effect. Once the code or attempt changes or the gate goes
    // away, a late answer or a late end of the old session must not replace the newer entry.
    let isWanted = true;
    const show = (next: Entry) => isWanted && setEntry(next);
    // A further attempt starts from a stopped entry, so the button has to be disabled anew.
    show(CHECKING);
    // The callback outlives the lookup: when the session ends later, it takes the singer page away
    // and puts the closing sentence in its place.
    enterRoom(code, () => show(ENDED)).then(show, () => show(UNAVAILABLE));
    return () => {
      isWanted = false;
    };
  }, [code, attempt]);

  if (entry.client) return <SingerPage client={entry.client} />;
  return (
    <>
      <Head />
      <main className="gate">
        <p role="status">{entry.status}</p>
        <PressButton className="primary" disabled={entry.isChecking} onClick={() => setAttempt(attempt + 1)}>
          Check Session
        </PressButton>
        {!entry.isChecking && <a href="/app/?rooms=1">Find a Room</a>}
      </main>
    </>
  );
}

/**
 * Rejects when the lookup fails, which the caller shows as unavailable. A room without its host is
 * no failure: it gives the offline entry, and no client is made.
 */
async function enterRoom(code: string, onEnded: () => void): Promise<Entry> {
  const { origin } = location;
  const room = await lookupRelayRoom(origin, code);
  return room.online ? { client: new SingerClient(createRelayGuestTransport(origin, room, onEnded), '') } : OFFLINE;
}
