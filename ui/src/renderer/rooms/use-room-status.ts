import { useEffect, useState } from 'react';

interface RoomBridge<Status> {
  status(): Promise<Status>;
  subscribe(callback: (status: Status) => void): () => void;
}

/** Null until something is known of the room. */
export function useRoomStatus<Status>({ status, subscribe }: RoomBridge<Status>): Status | null {
  const [current, setCurrent] = useState<Status | null>(null);
  useEffect(() => {
    // A push is newer than the reply to a question that was asked before it.
    let isReplyWanted = true;
    const end = subscribe((pushed) => {
      isReplyWanted = false;
      setCurrent(pushed);
    });
    status().then(
      (reply) => isReplyWanted && setCurrent(reply),
      () => {},
    );
    return () => {
      isReplyWanted = false;
      end();
    };
  }, [status, subscribe]);
  return current;
}
