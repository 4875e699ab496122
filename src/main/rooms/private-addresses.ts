import { BlockList, isIPv4 } from 'node:net';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { readProgramOutput } from '../../machine/run-program.ts';

const PRIVATE_RANGES: readonly (readonly [string, number])[] = [
  ['10.0.0.0', 8],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['169.254.0.0', 16],
  ['100.64.0.0', 10],
];
const PRIVATE = new BlockList();
for (const [address, prefix] of PRIVATE_RANGES) PRIVATE.addSubnet(address, prefix);

/** The addresses of the networks that the user has declared private. */
const WINDOWS_PRIVATE_ADDRESSES = `
$ErrorActionPreference = 'Stop'
$private = @(Get-NetConnectionProfile | Where-Object NetworkCategory -eq 'Private' | ForEach-Object InterfaceIndex)
$addresses = @(Get-NetIPAddress -AddressFamily IPv4 |
  Where-Object { $private -contains $_.InterfaceIndex -and $_.AddressState -eq 'Preferred' } | ForEach-Object IPAddress)
if ($addresses.Count) { ConvertTo-Json -Compress -InputObject $addresses }
`;

export function isPrivateSingerScreenIPv4(address: string): boolean {
  return isIPv4(address) && PRIVATE.check(address);
}

interface Surroundings {
  interfaces(): ReturnType<typeof networkInterfaces>;
  readonly platform: NodeJS.Platform;
  readWindowsAddresses(): Promise<readonly string[]>;
}

const THIS_COMPUTER: Surroundings = {
  interfaces: networkInterfaces,
  platform: process.platform,
  readWindowsAddresses: windowsPrivateAddresses,
};

/** This computer's addresses on which services for the local network may listen. */
export async function discoverSingerScreenAddresses({
  interfaces,
  platform,
  readWindowsAddresses,
}: Surroundings = THIS_COMPUTER): Promise<readonly string[]> {
  const found = Object.values(interfaces()).flatMap((entries) => entries ?? []);
  const own = found.filter(({ internal, address }) => !internal && isPrivateSingerScreenIPv4(address));
  const addresses = [...new Set(own.map(({ address }) => address))].sort();
  if (platform !== 'win32' || addresses.length === 0) return addresses;
  const approved = await readWindowsAddresses().catch((): readonly string[] => []);
  return addresses.filter((address) => approved.includes(address));
}

async function windowsPrivateAddresses(): Promise<readonly string[]> {
  const output = await readProgramOutput(
    {
      program: join(process.env.SystemRoot ?? 'C:\\Windows', 'System32/WindowsPowerShell/v1.0/powershell.exe'),
      arguments: ['-NoLogo', '-NoProfile', '-NonInteractive', '-Command', WINDOWS_PRIVATE_ADDRESSES],
      environment: null,
      folder: null,
      priority: 'normal',
      longestMs: 5_000,
      signal: null,
    },
    65_536,
  );
  const text = output.trim().replace(/^\uFEFF/, '');
  if (text === '') return [];
  const addresses: unknown[] = [JSON.parse(text)].flat();
  if (addresses.every((address) => typeof address === 'string')) return addresses;
  throw new Error('Private network profiles could not be read.');
}
