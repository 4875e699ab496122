import { execFile } from 'node:child_process';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { isOwnAndPrivate } from '../machine/private-file.ts';
import { ControlError } from './protocol.ts';

const PROGRAM_FOLDER = 'System32\\WindowsPowerShell\\v1.0';

/** Windows knows owners and rights only as lists, and tells of them only through a program of its own. */
const WINDOWS_SCRIPT = `
$ErrorActionPreference = 'Stop'
$path = $env:QMR_CONTROL_ACL_PATH
$user = [Security.Principal.WindowsIdentity]::GetCurrent().User
$system = [Security.Principal.SecurityIdentifier]::new('S-1-5-18')
if ($env:QMR_CONTROL_ACL_PROTECT -eq '1') {
  $list = [Security.AccessControl.FileSecurity]::new()
  $list.SetOwner($user)
  $list.SetAccessRuleProtection($true, $false)
  foreach ($allowed in $user, $system) {
    $list.AddAccessRule([Security.AccessControl.FileSystemAccessRule]::new($allowed, 'FullControl', 'Allow'))
  }
  Set-Acl -LiteralPath $path -AclObject $list
}
$list = Get-Acl -LiteralPath $path
if ($list.GetOwner([Security.Principal.SecurityIdentifier]) -ne $user -or -not $list.AreAccessRulesProtected) { exit 2 }
foreach ($rule in $list.GetAccessRules($true, $true, [Security.Principal.SecurityIdentifier])) {
  if ($rule.IsInherited -or $rule.AccessControlType -ne 'Allow' -or $rule.IdentityReference -notin $user, $system) { exit 3 }
}
'OK'
`;

/** Takes a file of ours from everybody else, before anything secret stands in it. */
export async function makeOwnerOnly(file: string): Promise<void> {
  if (process.platform === 'win32') return runWindowsScript(file, true);
  // Some drives, such as memory sticks, keep neither owners nor rights.
  if (!isOwnAndPrivate(await lstat(file, { bigint: true }))) throw notOwnerOnly(null);
}

/** What the status of a file tells elsewhere. */
export async function checkWindowsAccess(file: string): Promise<void> {
  if (process.platform !== 'win32') return;
  // Of a missing file the script would only tell that it failed.
  await lstat(file);
  await runWindowsScript(file, false);
}

export function notOwnerOnly(cause: unknown): ControlError {
  return new ControlError(
    'unsafe-discovery',
    'Control discovery must belong to this user and have owner-only permissions.',
    { cause },
  );
}

async function runWindowsScript(file: string, protects: boolean): Promise<void> {
  const folder = join(process.env.SystemRoot ?? 'C:\\Windows', PROGRAM_FOLDER);
  // Another one, in whatever letters, could bring other commands under these names.
  const inherited = Object.entries(process.env).filter(([name]) => name.toLowerCase() !== 'psmodulepath');
  const environment = {
    ...Object.fromEntries(inherited),
    PSModulePath: join(folder, 'Modules'),
    QMR_CONTROL_ACL_PATH: file,
    QMR_CONTROL_ACL_PROTECT: protects ? '1' : '0',
  };
  const run = promisify(execFile);
  try {
    const { stdout } = await run(
      join(folder, 'powershell.exe'),
      ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_SCRIPT],
      { env: environment, windowsHide: true, timeout: 5000, maxBuffer: 8192 },
    );
    if (stdout.trim() !== 'OK') throw new Error(stdout);
  } catch (cause) {
    throw new ControlError(
      'unsafe-discovery',
      'Owner-only control discovery permissions could not be established or verified.',
      { cause },
    );
  }
}
