import { TextField } from '../../components/field.tsx';

interface LinkFieldProps {
  readonly label: string;
  readonly value: string;
}

/** A link to read and to copy by hand. */
export function LinkField({ label, value }: LinkFieldProps) {
  return <TextField label={label} readOnly value={value} onFocus={({ currentTarget }) => currentTarget.select()} />;
}
