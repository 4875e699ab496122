const namesOnPath = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
];
const macPrograms = ['Google Chrome', 'Microsoft Edge', 'Chromium'];
const windowsPrograms = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
];

/**
 * Where a browser of the Chromium family may lie, the first choice first; the first place that exists is the one.
 * `system` and `environment` are those of the process. MELVANE_BROWSER names the only one that counts.
 */
export function browserPlaces(
  system: string,
  environment: Readonly<Record<string, string | undefined>>,
): readonly string[] {
  const chosen = environment.MELVANE_BROWSER;
  if (chosen) return [chosen];
  if (system === 'win32') {
    const roots = [environment.ProgramFiles, environment['ProgramFiles(x86)'], environment.LOCALAPPDATA];
    return windowsPrograms.flatMap((program) => roots.flatMap((root) => (root ? [`${root}\\${program}`] : [])));
  }
  if (system === 'darwin') {
    const roots = ['/Applications', `${environment.HOME ?? ''}/Applications`];
    return macPrograms.flatMap((name) => roots.map((root) => `${root}/${name}.app/Contents/MacOS/${name}`));
  }
  const folders = (environment.PATH ?? '').split(':').filter((folder) => folder !== '');
  return namesOnPath.flatMap((name) => folders.map((folder) => `${folder}/${name}`));
}
