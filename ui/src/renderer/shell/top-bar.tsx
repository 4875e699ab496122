import { useHostState } from '../host.ts';

export function TopBar() {
  const name = useHostState((state) => state.settings.melvaneName);
  return (
    <header style={{ gridArea: 'top' }}>
      <h1>{name}</h1>
    </header>
  );
}
