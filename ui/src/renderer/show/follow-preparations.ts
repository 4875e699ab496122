import type { LiveRecord } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';
import type { PageBridge } from '../host/page-bridge.ts';
import type { ProviderPreparationStatus } from './song-preparation.ts';

const EVERY_MS = 1000;

/** Keeps what the karaoke providers say of the songs that they prepare. Returns the function that ends it. */
export function followPreparations({ karaFun, partyTyme }: PageBridge, state: LiveRecord<HostState>): () => void {
  if (!karaFun && !partyTyme) return () => {};
  let asking = false;
  let ended = false;
  const poll = async () => {
    if (asking) return;
    asking = true;
    const [karafun, partytyme] = await Promise.all([listOf(karaFun), listOf(partyTyme)]);
    asking = false;
    const held = state.current.preparations;
    const isNews = !isSame(held.karafun, karafun) || !isSame(held.partytyme, partytyme);
    if (!ended && isNews) state.change({ preparations: { karafun, partytyme } });
  };
  void poll();
  const polling = setInterval(poll, EVERY_MS);
  return () => {
    ended = true;
    clearInterval(polling);
  };
}

async function listOf(provider: PageBridge['karaFun']): Promise<readonly ProviderPreparationStatus[]> {
  return (await provider?.preparations().catch(() => [])) ?? [];
}

/** The rotation is worked out anew only when something of it changed. */
function isSame(held: readonly ProviderPreparationStatus[], next: readonly ProviderPreparationStatus[]): boolean {
  return (
    held.length === next.length &&
    next.every(({ versionId, phase }, index) => held[index]?.versionId === versionId && held[index]?.phase === phase)
  );
}
