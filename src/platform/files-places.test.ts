/*
 * Feeds the readers of system settings with sample text, so the formats of Linux and Windows are
 * both checked on any system and without its real folders.
 */
import { expect, test } from 'vitest';
import { readLinuxDrives, readLinuxFolders, readWindowsFolders } from './files-places.ts';

test('Linux: folders that were moved or translated, and drives with blanks in their names', () => {
  // The escaped quotes around "films" must not end the value early, and must lose their
  // backslashes.
  const settings = '# written by the system\nXDG_MUSIC_DIR="$HOME/Musik"\nXDG_VIDEOS_DIR="/data/My \\"films\\""\n';
  expect([...readLinuxFolders(settings, '/home/mo')]).toEqual([
    ['XDG_MUSIC_DIR', '/home/mo/Musik'],
    ['XDG_VIDEOS_DIR', '/data/My "films"'],
  ]);
  // The root and the temporary file system are left out; "\040" is a blank written as an octal
  // code.
  const mounts = [
    '/dev/sda1 / ext4 rw 0 0',
    'tmpfs /run/user/1000 tmpfs rw 0 0',
    '/dev/sdb1 /media/mo/USB\\040STICK vfat rw 0 0',
    '/dev/sdc1 /run/media/mo/songs exfat rw 0 0',
  ].join('\n');
  expect(readLinuxDrives(mounts)).toEqual(['/media/mo/USB STICK', '/run/media/mo/songs']);
});

test('Windows: folders that were moved to the cloud', () => {
  // The lines end as on Windows, and the line that names the key is no folder.
  const registry = [
    '',
    'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders',
    '    Desktop    REG_EXPAND_SZ    %USERPROFILE%\\OneDrive\\Desktop',
    '    My Music    REG_EXPAND_SZ    D:\\All my music',
    '',
  ].join('\r\n');
  expect([...readWindowsFolders(registry, { USERPROFILE: 'C:\\Users\\Mo' })]).toEqual([
    ['Desktop', 'C:\\Users\\Mo\\OneDrive\\Desktop'],
    ['My Music', 'D:\\All my music'],
  ]);
});
