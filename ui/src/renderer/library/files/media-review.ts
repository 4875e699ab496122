import { useCallback, useEffect, useRef, useState } from 'react';
import type { MediaReviewIssue } from '../../../../../src/bridges/library.ts';
import { useHost } from '../../host/host.ts';

export interface CheckedFiles {
  readonly checked: number;
  readonly issues: readonly MediaReviewIssue[];
}

export interface MediaReview {
  readonly checking: boolean;
  /** Of the last check that was completed; null while another one runs. */
  readonly result: CheckedFiles | null;
  /** How a check ended that has no result. */
  readonly message: string;
  readonly error: string;
  check(): void;
  cancel(): void;
  /** The song's file is there again. */
  settle(versionId: string): void;
}

const AT_REST = { checking: false, result: null, message: '', error: '' };

/** Looks for missing files, at once and whenever it is asked to. A check ends with the component that uses this. */
export function useMediaReview(): MediaReview {
  const { bridge } = useHost();
  const [state, setState] = useState<Omit<MediaReview, 'check' | 'cancel' | 'settle'>>(AT_REST);
  const running = useRef<string | null>(null);

  /** Its late reply is dropped. */
  const drop = useCallback(() => {
    if (running.current === null) return;
    bridge.cancelMediaReview(running.current).catch(() => {});
    running.current = null;
  }, [bridge]);

  const check = useCallback(async () => {
    if (running.current !== null) return;
    const id = crypto.randomUUID();
    running.current = id;
    setState({ ...AT_REST, checking: true });
    const ended = await bridge.reviewMedia(id).then(
      (reply) => {
        if (reply.status === 'completed') return { result: reply };
        if (reply.status === 'cancelled') return { message: 'File check cancelled.' };
        return { message: 'The previous check is still waiting for storage. Try again shortly.' };
      },
      () => ({ error: 'Could not check local files. Try again.' }),
    );
    if (running.current !== id) return;
    running.current = null;
    setState({ ...AT_REST, ...ended });
  }, [bridge]);

  useEffect(() => {
    void check();
    return drop;
  }, [check, drop]);

  return {
    ...state,
    check,
    cancel() {
      drop();
      setState({ ...AT_REST, message: 'File check cancelled.' });
    },
    settle: (versionId) =>
      setState(({ result, ...rest }) => ({
        ...rest,
        result: result && { ...result, issues: result.issues.filter((issue) => issue.versionId !== versionId) },
      })),
  };
}
