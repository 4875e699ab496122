import { join } from 'node:path';
import { errorCode } from '../../../shared/failure.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import type { GuestRoom } from '../guests/guest-room.ts';
import { verifyHost, verifyTrust } from '../https-proofs.ts';
import { chooseTlsFile, type TlsFile, type TlsPaths, withTlsFiles } from '../tls-files.ts';
import { interfaceReader, type OfferedInterface } from './offered-interfaces.ts';
import { ServedRoom } from './served-room.ts';

export type TlsFileKind = keyof TlsPaths;

/** What the room in the local network needs of this computer. */
export interface LanHostProvider {
  /** Read afresh. */
  interfaces(): readonly OfferedInterface[];
  /** Null: the host chose none. */
  select(kind: TlsFileKind): Promise<TlsFile | null>;
  /** Fails with its sentence, or with `RemoteRoomOpenError` when something of the room is left. */
  open(options: LanRoomOpenOptions): Promise<LanRoomHandle>;
}

export interface LanRoomOpenOptions {
  readonly network: OfferedInterface;
  readonly hostname: string;
  readonly port: number;
  readonly files: TlsPaths;
  /** Gives up. */
  readonly signal: AbortSignal;
  onGuestsChanged(): void;
  /** The room has failed by itself, and its guests are cut off. */
  onFailure(): void;
}

/** An open room. */
export interface LanRoomHandle extends Pick<ServedRoom, 'origin' | 'stop'> {
  readonly guestRoom: Pick<GuestRoom, 'guests' | 'createInvitation' | 'revokeInvitations' | 'revokeGuest'>;
}

/** The room didn't open, and what had begun of it couldn't be ended. */
export class RemoteRoomOpenError extends Error {
  readonly room: LanRoomHandle;

  constructor(room: LanRoomHandle) {
    super('Remote room startup cleanup is incomplete.');
    this.room = room;
  }
}

const CHOICES = {
  certificate: {
    title: 'Choose TLS certificate',
    filters: [{ name: 'TLS certificate', extensions: ['pem', 'crt', 'cer'] }],
  },
  privateKey: { title: 'Choose TLS private key', filters: [{ name: 'TLS private key', extensions: ['pem', 'key'] }] },
};

export function createLanHostProvider(running: Running, services: Uses<'remoteAuthority'>): LanHostProvider {
  const interfaces = interfaceReader();

  /** Nobody is invited before the room is handed over, so no guest comes in before all is proven. */
  const serve = async (room: ServedRoom, { network, hostname, port, files, signal }: LanRoomOpenOptions) => {
    const { id, address } = network;
    const pagesFolder = join(running.application.facts.applicationFolder, 'build/remote-pages');
    const checkStands = () => {
      signal.throwIfAborted();
      room.checkStands();
      if (!interfaces().some((one) => one.id === id)) {
        throw new Refusal('The selected interface is no longer available.');
      }
    };
    await verifyHost(hostname, address, signal);
    await withTlsFiles(files, async (tls) => {
      checkStands();
      await room.listen({ address, hostname, port, ...tls, pagesFolder });
    });
    await verifyTrust({ hostname, address, port }, 'strangers', signal);
    await verifyHost(hostname, address, signal);
    checkStands();
  };

  return {
    interfaces,
    select: (kind) => chooseTlsFile(running, CHOICES[kind].title, CHOICES[kind].filters),
    async open(options) {
      const room = new ServedRoom(services.remoteAuthority, options.onGuestsChanged, options.onFailure);
      try {
        await serve(room, options);
        return room;
      } catch (error) {
        // Whatever the files and the network can do is no fault.
        if (!(error instanceof Refusal || errorCode(error) || options.signal.aborted)) running.reportFault(error);
      }
      await room.stop().catch((error: unknown) => {
        running.reportFault(error);
        throw new RemoteRoomOpenError(room);
      });
      throw new Refusal('Remote room could not open. Check the TLS files, trust, hostname and selected interface.');
    },
  };
}
