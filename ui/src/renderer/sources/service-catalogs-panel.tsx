/*
 * Draws the section in which third-party services are listed and their catalogs searched. useCards
 * asks the host what each service can do, and again whenever the scope changes; the answer becomes
 * one card per service, labelled by badgeOf. Choosing or clearing a profile goes through one
 * shared change, which puts the returned list in place of the old one and then restarts the
 * search. The typed text and the submitted query are separate states, so new words reach the
 * search only on submit.
 */
import { type ReactNode, type SubmitEvent, useEffect, useState } from 'react';
import type { ProviderCatalogStatus } from '../../../../src/domain/library/online-songs.ts';
import type { ProviderCatalogId } from '../../../../src/shared/provider-catalogs.ts';
import { Badge, Note, Problem, Spinner } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { servicesScope } from '../library/online/search-scopes.ts';
import { useSearch } from '../library/online/use-search.ts';
import { CatalogQuestion } from './catalog-question.tsx';
import { ProviderCatalogResults } from './provider-catalog-results.tsx';
import styles from './sources-view.module.css';

type Cards = readonly ProviderCatalogStatus[];

/** Catalogs that tell where else a song can be had. */
export function ServiceCatalogsPanel() {
  const { bridge } = useHost();
  // Serves twice: useCards asks for the cards again when it changes, and useSearch gets it along
  // with the query.
  const scope = useHostState(servicesScope);
  const enabled = useHostState(({ settings }) => settings.providerCatalogEnabled);
  const visibility = useHostState(({ settings }) => settings.sourceVisibility);
  const profiles = useHostState(({ settings }) => settings.providerCatalogProfiles);
  const partyTyme = useHostState((state) => state.partyTyme);
  const karaFun = useHostState((state) => state.karaFun);
  // Only two providers can count as connected here. For any other this is false, and its card
  // shows the message that came with its status.
  const isConnected = (provider: ProviderCatalogId) =>
    (provider === 'partytyme' && partyTyme.state === 'connected') ||
    (provider === 'karafun' && karaFun.state === 'connected');
  // Asked only for a connected provider. Whatever is not KaraFun gets the PartyTyme wording, so a
  // third kind of account in isConnected needs its own branch here.
  const accountText = (provider: ProviderCatalogId) => {
    if (provider === 'karafun') return 'Account connected. Search and playback use your KaraFun account.';
    return partyTyme.premium ? PREMIUM : WITHOUT_PREMIUM;
  };
  const { cards, isUnknown, take } = useCards(scope);
  const hasAccounts = useHostState((state) => state.hasKaraFunAccounts || state.hasPartyTymeAccounts);
  const hasCatalogs = useHostState(({ providerCatalogs }) => providerCatalogs.length > 0);
  const hasKaraokeOnDemand = useHostState((state) => state.hasKaraokeOnDemand);
  const action = useAction();
  // The card whose button reads “Choosing…”. action.busy can't tell that, because the buttons of
  // all cards share it, among them the one that opens Karaoke On Demand.
  const [changing, setChanging] = useState<ProviderCatalogId | null>(null);
  // What stands in the field, untrimmed. The query holds the trimmed words last submitted, and is
  // empty again once the text has moved away from them.
  const [text, setText] = useState('');
  const [query, setQuery] = useState('');
  const search = useSearch({ query, enabled, scope, ask: bridge.searchProviderCatalog });

  // The work must resolve to the complete list of cards and not just the changed one, because take
  // replaces the old list with it.
  const change = async (provider: ProviderCatalogId, work: () => Promise<Cards>, failedText: string) => {
    // Has to come before setChanging: a press during a running action would otherwise move
    // “Choosing…” to another card.
    if (action.busy) return;
    setChanging(provider);
    const hasChanged = await action.run(() => work().then(take), '', failedText);
    setChanging(null);
    // Query and scope can be the same as before the change, so the search is told outright to run
    // again. After a failure the old results still hold.
    if (hasChanged) search.restart();
  };
  const choose = (provider: ProviderCatalogId) =>
    void change(
      provider,
      () => bridge.chooseProviderCatalogProfile(provider),
      'The service profile could not be selected. Choose a valid private profile and try again.',
    );
  const clear = (provider: ProviderCatalogId) =>
    void change(
      provider,
      () => bridge.clearProviderCatalogProfile(provider),
      'The profile selection could not be cleared. Its credential file was not deleted.',
    );
  const type = (typed: string) => {
    setText(typed);
    // Words that differ from the submitted ones end that query. After “rain” was submitted, a
    // space behind it changes nothing, since the text is compared trimmed, while “rains” sets the
    // query back to empty.
    if (typed.trim() !== query) setQuery('');
  };
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    // Setting the same query again would change no state and so start nothing. A second Enter on
    // “rain” therefore restarts the search itself.
    if (text.trim() === query) search.restart();
    else setQuery(text.trim());
  };
  return (
    <section className={styles.services} aria-label="Third-party service catalogs">
      <h3>Third-Party Services</h3>
      <p className={styles.note}>
        Additional catalog discovery.{hasAccounts && ' Connect playable accounts in the sections above.'}
      </p>
      {hasCatalogs && !enabled && (
        <Note role="status">
          Service catalog search is turned off. Enable it under Preferences → Library & Sources.
        </Note>
      )}
      {hasCatalogs && !cards && !isUnknown && (
        <p className={styles.reading} role="status">
          <Spinner />
          Loading service connections…
        </p>
      )}
      <ul>
        {cards?.map((card) => (
          <ServiceCard
            key={card.provider}
            title={card.label}
            badge={badgeOf(card, enabled && visibility[card.provider])}
            isConnected={isConnected(card.provider)}
            text={isConnected(card.provider) ? accountText(card.provider) : card.message}
            remarks={[
              isConnected(card.provider) ? 'Connected account' : 'Playback pending',
              ...(card.takesProfile ? [] : ['Public catalog metadata · No account needed for search']),
            ]}
          >
            {card.takesProfile && (
              <>
                <SteadyButton disabled={action.busy} onClick={() => choose(card.provider)}>
                  {changing === card.provider ? 'Choosing…' : 'Choose Developer Profile…'}
                </SteadyButton>
                {profiles[card.provider] !== '' && (
                  <SteadyButton disabled={action.busy} onClick={() => clear(card.provider)}>
                    {card.provider === 'sunfly' ? 'Use Public Store Search' : 'Remove Profile Selection'}
                  </SteadyButton>
                )}
              </>
            )}
          </ServiceCard>
        ))}
        {hasKaraokeOnDemand && (
          <ServiceCard
            title="Karaoke On Demand"
            text="Browse DigiTrax’s catalog and sign in to play songs on its website."
          >
            <SteadyButton onClick={() => void action.run(bridge.openKaraokeOnDemandCatalog, '')}>
              Open Catalog in Browser
            </SteadyButton>
          </ServiceCard>
        )}
      </ul>
      <Problem>
        {isUnknown ? 'Service connection status could not be read. Your local library remains available.' : ''}
      </Problem>
      <Problem>{action.message}</Problem>
      {hasCatalogs && (
        <CatalogQuestion
          label="Artist or song title"
          name="Search service catalogs"
          text={text}
          onType={type}
          locked={!enabled}
          onSubmit={submit}
        >
          Search Service Catalogs
        </CatalogQuestion>
      )}
      <ProviderCatalogResults search={search} />
    </section>
  );
}

/**
 * These stand below the component that uses them. That works because they are read only while it
 * renders, after the whole module has run.
 */
const PREMIUM = 'Premium account connected. The separate Pro catalog is search only.';
const WITHOUT_PREMIUM = 'Account connected; Premium required for playback. The separate Pro catalog is search only.';

/**
 * The order of the checks decides. A source left out of the search reads “Search Off” even if its
 * catalog could be searched; configured matters only when the search is on but not available.
 */
function badgeOf({ configured, searchAvailable }: ProviderCatalogStatus, isShown: boolean): string {
  if (!isShown) return 'Search Off';
  if (searchAvailable) return 'Catalog Search';
  return configured ? 'Search Unavailable' : 'Not Configured';
}

interface ServiceCardProps {
  readonly title: string;
  /**
   * Without it no badge is drawn, as for Karaoke On Demand.
   */
  readonly badge?: string;
  /** The host's own account there. */
  readonly isConnected?: boolean;
  readonly text: string;
  /**
   * Each is drawn with its own text as key, so no two remarks of one card may be the same.
   */
  readonly remarks?: readonly string[];
  /** What can be set or opened. */
  readonly children: ReactNode;
}

function ServiceCard({ title, badge, isConnected = false, text, remarks = [], children }: ServiceCardProps) {
  return (
    <li>
      <h4>
        {title}
        {isConnected && (
          <span className={styles.connected} role="img" aria-label={`${title} account connected`}>
            ✓ Connected
          </span>
        )}
        {badge && <Badge>{badge}</Badge>}
      </h4>
      <p>{text}</p>
      {remarks.length > 0 && (
        <p className={styles.remarks}>
          {remarks.map((remark) => (
            <span key={remark}>{remark}</span>
          ))}
        </p>
      )}
      <div>{children}</div>
    </li>
  );
}

/** What each service can do now, asked anew with each scope. */
function useCards(scope: unknown) {
  const { getProviderCatalogStatus } = useHost().bridge;
  // Null until an answer has come, so that loading can be told from an empty list.
  const [cards, setCards] = useState<Cards | null>(null);
  const [isUnknown, setIsUnknown] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it stands for what the answer depends on.
  useEffect(() => {
    // Belongs to this one run of the effect. If the scope changes while a question is out, the
    // cleanup sets it to false, and the late answer or failure can't overwrite that of the newer
    // question.
    let isWanted = true;
    getProviderCatalogStatus().then(
      (answer) => {
        if (!isWanted) return;
        setCards(answer);
        // A success takes the error text of an earlier failure away. A failure leaves the cards
        // alone: what was last known stays on screen beside the error.
        setIsUnknown(false);
      },
      () => isWanted && setIsUnknown(true),
    );
    return () => {
      isWanted = false;
    };
  }, [getProviderCatalogStatus, scope]);
  // With take the panel puts in the list that a profile change returned, without asking for the
  // status again.
  return { cards, isUnknown, take: setCards };
}
