/**
 * Where package managers put programs. A desktop application often starts without the search path that they set up.
 * `system` and `environment` are those of the process.
 */
export function packageManagerFolders(
  system: string,
  environment: Readonly<Record<string, string | undefined>>,
): readonly string[] {
  if (system === 'darwin') return ['/opt/homebrew/bin', '/usr/local/bin'];
  if (system !== 'win32') return [];
  const roots = [environment.LOCALAPPDATA, environment.ProgramFiles];
  return roots.flatMap((root) => (root ? [`${root}\\Microsoft\\WinGet\\Links`] : []));
}
