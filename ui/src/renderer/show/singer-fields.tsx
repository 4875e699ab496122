import type { ReactNode } from 'react';
import type { Singer } from '../../../../src/domain/show/state.ts';
import { SelectField } from '../../components/field.tsx';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';

const NOBODY: readonly Singer[] = [];

/** Who can sing: everyone who wasn't removed from the show. */
export const presentSingers = derived(
  ({ show }: HostState) => [show?.singers],
  (singers = NOBODY) => singers.filter((singer) => !singer.archived),
);

export interface SingerFieldProps {
  readonly singers: readonly Singer[];
  /** Empty: nobody yet. */
  readonly singerId: string;
  readonly disabled: boolean;
  readonly onChange: (singerId: string) => void;
  /** Further choices. */
  readonly children?: ReactNode;
}

export function SingerField({ singers, singerId, disabled, onChange, children }: SingerFieldProps) {
  return (
    <SelectField
      autoFocus
      label="Singer (optional)"
      aria-label="Singer"
      value={singerId}
      disabled={disabled}
      onChange={(event) => onChange(event.target.value)}
    >
      <option value="">No singer — assign later</option>
      {singers.map(singerOption)}
      {children}
    </SelectField>
  );
}

export interface PartnerFieldProps extends SingerFieldProps {
  readonly partnerId: string;
}

export function PartnerField({ singers, singerId, partnerId, disabled, onChange }: PartnerFieldProps) {
  return (
    <SelectField
      label="Duet partner (optional)"
      value={partnerId}
      disabled={disabled || singerId === ''}
      onChange={(event) => onChange(event.target.value)}
    >
      <option value="">Choose later</option>
      {singers.filter(({ id }) => id !== singerId).map(singerOption)}
    </SelectField>
  );
}

export const singerOption = ({ id, name }: Singer) => (
  <option key={id} value={id}>
    {name}
  </option>
);

/** The partner stays only beside another singer. */
export function partnerBeside(singerId: string, partnerId: string): string {
  return singerId === '' || singerId === partnerId ? '' : partnerId;
}
