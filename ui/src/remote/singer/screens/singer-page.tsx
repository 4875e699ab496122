/*
 * Shows the join form or the room, as the client's live view says, with the client's latest
 * message in the head above either. Once the guest has joined, it also keeps the view fresh, by a
 * timer and whenever the browser is online again.
 */
import { useEffect } from 'react';
import { classNames } from '../../../components/class-names.ts';
import { useLiveRecord } from '../../../components/live-record.ts';
import type { SingerClient } from '../room/singer-client.ts';
import type { SingerView } from '../room/singer-view.ts';
import { Head } from './head.tsx';
import { JoinForm } from './join-form.tsx';
import { RoomPage } from './room-page.tsx';
import { useLasting } from './use-lasting.ts';

const REFRESH_EVERY_MS = 15_000;
const LONG_MESSAGE = 110;

const wholeView = (view: SingerView) => view;

export function SingerPage({ client }: { readonly client: SingerClient }) {
  const view = useLiveRecord(client.view, wholeView);
  const { joined, busy, message } = view;
  // The buttons go by this slower value, the effect below by busy itself: an answer within 400 ms
  // never makes them flicker.
  const isBusy = useLasting(busy);

  // Begins anew after each answer, or its message would be gone before it is read.
  useEffect(() => {
    // While busy there is neither timer nor listener; the 15 seconds start when busy ends.
    if (!joined || busy) return;
    const timer = setInterval(() => client.refresh(), REFRESH_EVERY_MS);
    const comeBack = () => client.comeBack();
    addEventListener('online', comeBack);
    return () => {
      clearInterval(timer);
      removeEventListener('online', comeBack);
    };
  }, [client, joined, busy]);

  return (
    <>
      <Head>
        <p>Find a song and join the rotation.</p>
        <p className={classNames('message', message.length > LONG_MESSAGE && 'long')} role="status">
          {message}
        </p>
      </Head>
      {joined ? (
        <RoomPage client={client} view={view} isBusy={isBusy} />
      ) : (
        <JoinForm client={client} isBusy={isBusy} isRetry={view.joinUncertain} />
      )}
    </>
  );
}
