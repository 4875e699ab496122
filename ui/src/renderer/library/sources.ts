import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';

export const SOURCE_LABELS: Readonly<Record<SourceId, string>> = {
  local: 'Filesystem',
  youtube: 'YouTube',
  karaokenerds: 'Karaoke Nerds',
  karafun: 'KaraFun',
  partytyme: 'Party Tyme',
  sunfly: 'Sunfly',
  stingray: 'Stingray',
};

/** They mark the rows of a list by where their song comes from. */
export const SOURCE_COLORS: Readonly<Record<SourceId, string>> = {
  local: '#601ce9',
  youtube: '#ff0033',
  karaokenerds: '#007bff',
  karafun: '#d5167a',
  partytyme: '#facc15',
  sunfly: '#d18300',
  stingray: '#278b91',
};
