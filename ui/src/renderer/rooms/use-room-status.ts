import { useEffect, useState } from 'react';

interface RoomBridge<Status> {
  status(): Promise<Status>;
  subscribe(callback: (status: Status) => void): () => void;
}

interface KnownStatus<Status> {
  /** Null until something is known of the room. */
  readonly status: Status | null;
  /** The question has failed; the next push tells. */
  readonly isUnavailable: boolean;
}

export function useRoomStatus<Status>({ status, subscribe }: RoomBridge<Status>): KnownStatus<Status> {
  const [known, setKnown] = useState<KnownStatus<Status>>({ status: null, isUnavailable: false });
  useEffect(() => {
    // A push is newer than the reply to a question that was asked before it.
    let isReplyWanted = true;
    const end = subscribe((pushed) => {
      isReplyWanted = false;
      setKnown({ status: pushed, isUnavailable: false });
    });
    status().then(
      (reply) => isReplyWanted && setKnown({ status: reply, isUnavailable: false }),
      () => isReplyWanted && setKnown({ status: null, isUnavailable: true }),
    );
    return () => {
      isReplyWanted = false;
      end();
    };
  }, [status, subscribe]);
  return known;
}
