/*
 * Turns the state of the searches outside the library into short remarks, each a button whose
 * tooltip explains it. Expired or limited accounts are read from the host state, the rest from the
 * searches passed in. The fixed remarks come first, then those that remarksOf derives from the
 * answers. A remark marked as away differs only in its style.
 */
import type { ProviderCatalogResult } from '../../../../src/domain/library/online-songs.ts';
import { classNames } from '../../components/class-names.ts';
import { Tooltip } from '../../components/tooltip.tsx';
import { useHostState } from '../host/host.ts';
import { isKaraFunExpired, isPartyTymeExpired, isPartyTymeLimited } from './library-search.ts';
import type { OnlineSearches } from './online/search-online.tsx';
import styles from './search-status.module.css';

interface Remark {
  readonly text: string;
  readonly tip: string;
  /** Songs are missing from the results. */
  readonly isAway?: boolean;
}

const KARAFUN_EXPIRED: Remark = {
  text: 'KaraFun sign-in expired',
  tip: 'The KaraFun session expired. Sign in again in Sources.',
  isAway: true,
};
const PARTY_TYME_EXPIRED: Remark = {
  text: 'Party Tyme sign-in expired',
  tip: 'The Party Tyme session expired. Reconnect it in Sources.',
  isAway: true,
};
/**
 * Not marked as away, unlike the two above: it gets the plain style.
 */
const PARTY_TYME_LIMITED: Remark = {
  text: 'Party Tyme limited by show policy',
  tip: 'The show’s age or approved-song policy limits Party Tyme discovery.',
};

/** What the searches outside the library say. It keeps its line while they are silent. */
export function SearchStatus({ searches }: { readonly searches: OnlineSearches }) {
  // The hooks run at every render and in the same order, as React requires; the conditions only
  // choose what goes into the list.
  const remarks = [
    ...(useHostState(isKaraFunExpired) ? [KARAFUN_EXPIRED] : []),
    ...(useHostState(isPartyTymeExpired) ? [PARTY_TYME_EXPIRED] : []),
    ...(useHostState(isPartyTymeLimited) ? [PARTY_TYME_LIMITED] : []),
    ...remarksOf(searches),
  ];
  // The text serves as the key, so no two remarks shown together may have the same one. The status
  // role lets screen readers announce changes without interrupting.
  return (
    <div role="status" className={styles.searches}>
      {remarks.map(({ text, tip, isAway = false }) => (
        <Tooltip key={text} text={tip}>
          <button type="button" className={classNames(isAway && styles.away)}>{`${text} ⓘ`}</button>
        </Tooltip>
      ))}
    </div>
  );
}

function remarksOf({ catalog: { page }, services, karaFun, partyTyme, youtube }: OnlineSearches): readonly Remark[] {
  const remarks: Remark[] = [];
  // Nothing is said before there is a page. One that isn't ready gets this remark even if it is
  // stale too.
  if (page && page.status !== 'ready') {
    const tip = 'Karaoke Nerds is unavailable. Check Sources or retry when connected.';
    remarks.push({ text: 'Karaoke Nerds unavailable', tip, isAway: true });
  } else if (page?.stale) {
    const isSaved = page.source === 'offline-cache';
    const text = isSaved ? 'Cached Karaoke Nerds results' : 'Karaoke Nerds snapshot may be outdated';
    remarks.push({ text, tip: 'This snapshot may be outdated.' });
  }
  // A finished search without an answer counts as unavailable as well, since undefined isn't 'ok'.
  // While it is still running, nothing is said.
  if (karaFun.phase === 'complete' && karaFun.answer?.status !== 'ok') {
    const tip = 'KaraFun search is unavailable. Check the account in Sources and retry.';
    remarks.push({ text: 'KaraFun unavailable', tip, isAway: true });
  }
  if (partyTyme.phase === 'complete' && partyTyme.answer?.status !== 'ok') {
    const tip = 'Party Tyme search is unavailable. Check the account in Sources and retry.';
    // Reached only with an 'ok' answer, so an empty list here means no matches and not a failure.
    remarks.push({ text: 'Party Tyme unavailable', tip, isAway: true });
  } else if (partyTyme.phase === 'complete' && partyTyme.answer?.songs.length === 0) {
    const tip =
      'Party Tyme returned no matches for this search. Its catalog and availability can differ from other sources.';
    remarks.push({ text: 'No Party Tyme matches', tip });
  }
  // One troubled service is enough: 'ok' beside 'not-configured' stays silent, 'ok' beside
  // 'unavailable' doesn't. An empty list has no trouble, but a missing answer after completion
  // has.
  if (services.phase === 'complete' && !services.answer?.every(isWithoutTrouble)) {
    const tip = 'Some service catalogs could not be reached. Try again or check Sources.';
    remarks.push({ text: 'Some sources unavailable', tip, isAway: true });
  }
  // Goes by the answer and not by the phase, so a missing answer says nothing here. The tip is the
  // message that came with it.
  if (youtube.answer && !['ok', 'disabled', 'cancelled'].includes(youtube.answer.status)) {
    remarks.push({ text: 'YouTube unavailable', tip: youtube.answer.message, isAway: true });
  }
  return remarks;
}

/** A service that the host hasn't set up isn't missed. */
const WITHOUT_TROUBLE: readonly string[] = ['ok', 'not-configured', 'invalid-input'];

/** Who hasn't signed in to KaraFun doesn't miss its catalog. */
function isWithoutTrouble({ provider, status }: ProviderCatalogResult): boolean {
  return WITHOUT_TROUBLE.includes(status) || (provider === 'karafun' && status === 'unauthorized');
}
