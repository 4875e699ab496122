export function Sidebar() {
  return <nav style={{ gridArea: 'side' }} aria-label="Workspace" />;
}
