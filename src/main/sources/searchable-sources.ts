import { SOURCE_IDS, type SourceId } from '../../domain/settings/vocabularies.ts';
import type { Deployment } from '../deployment.ts';

/** The sources that this build can search. Of the others there is nothing to see, and they are never asked. */
export function searchableSources({ karaFun, partyTyme, sunfly, stingrayOrigin }: Deployment): readonly SourceId[] {
  const isThere: Readonly<Record<SourceId, boolean>> = {
    local: true,
    // Without its address the copy on this computer answers.
    karaokenerds: true,
    partytyme: partyTyme !== null,
    sunfly: sunfly !== null,
    stingray: stingrayOrigin !== null,
    youtube: true,
    karafun: karaFun !== null,
  };
  return SOURCE_IDS.filter((id) => isThere[id]);
}
