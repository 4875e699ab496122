import type { HostCommand } from '../../bridges/host-command.ts';
import { parseHostSongAnnotations } from '../../domain/songs/host-annotations.ts';
import { parseHostPolicy } from '../../domain/songs/policy.ts';
import { isRecord } from '../../shared/record.ts';
import { shortString } from '../../shared/short-string.ts';

const MAX_ARTIST_LENGTH = 500;
const MAX_AWAY_MINUTES = 60;

/** What the host window asks for, with only the fields that its kind has; null when it isn't a command of the host. */
export function validateCommand(value: unknown): HostCommand | null {
  if (!isRecord(value)) return null;
  const { type, singerId, requestId } = value;
  switch (type) {
    case 'start':
    case 'stage':
    case 'release':
    case 'pause':
    case 'resume':
    case 'stop':
    case 'resetQueueOrder':
      return { type };
    case 'accept':
    case 'removeRequest':
    case 'promoteRequest':
    case 'rejectRequest':
      return shortString(requestId) ? { type, requestId } : null;
    case 'removeSinger':
    case 'holdSinger':
      return shortString(singerId) ? { type, singerId } : null;
    case 'renameSinger':
      return shortString(singerId) && shortString(value.name) ? { type, singerId, name: value.name } : null;
    case 'addSinger': {
      const { id, name } = isRecord(value.singer) ? value.singer : {};
      return shortString(id) && shortString(name) ? { type, singer: { id, name } } : null;
    }
    case 'setSingerAvailability':
      return singerAvailability(value);
    case 'request':
    case 'editRequest':
      return songRequest(type, value);
    case 'moveRequest': {
      const { beforeRequestId } = value;
      if (!shortString(requestId) || (beforeRequestId !== null && !shortString(beforeRequestId))) return null;
      return { type, requestId, beforeRequestId };
    }
    case 'skip': {
      const { generationId, confirmed } = value;
      return shortString(generationId) && confirmed === true ? { type, generationId, confirmed } : null;
    }
    case 'setPolicy': {
      const policy = parseHostPolicy(value.policy);
      return policy && { type, policy };
    }
    case 'editVersion':
      return versionEdit(value);
    default:
      return null;
  }
}

function singerAvailability(value: Readonly<Record<string, unknown>>): HostCommand | null {
  const { singerId, minutes, releaseStaged } = value;
  if (!shortString(singerId) || typeof minutes !== 'number') return null;
  if (!Number.isInteger(minutes) || minutes < 0 || minutes > MAX_AWAY_MINUTES) return null;
  if (releaseStaged !== undefined && typeof releaseStaged !== 'boolean') return null;
  return {
    type: 'setSingerAvailability',
    singerId,
    minutes,
    ...(releaseStaged === undefined ? {} : { releaseStaged }),
  };
}

function songRequest(type: 'request' | 'editRequest', value: Readonly<Record<string, unknown>>): HostCommand | null {
  const { requestId, singerId, versionId, coSingerId } = value;
  if (!shortString(requestId) || !shortString(versionId)) return null;
  if (singerId !== null && !shortString(singerId)) return null;
  if (coSingerId === undefined) return { type, requestId, singerId, versionId };
  return coSingerId === null || shortString(coSingerId) ? { type, requestId, singerId, versionId, coSingerId } : null;
}

function versionEdit(value: Readonly<Record<string, unknown>>): HostCommand | null {
  const { id, title, artist, isDuet, hostAnnotations } = value;
  if (!shortString(id) || !shortString(title)) return null;
  if (typeof artist !== 'string' || artist.length > MAX_ARTIST_LENGTH) return null;
  if (isDuet !== undefined && typeof isDuet !== 'boolean') return null;
  const annotations = hostAnnotations === undefined ? undefined : parseHostSongAnnotations(hostAnnotations);
  if (annotations === null) return null;
  return {
    type: 'editVersion',
    id,
    title,
    artist,
    ...(isDuet === undefined ? {} : { isDuet }),
    ...(annotations === undefined ? {} : { hostAnnotations: annotations }),
  };
}
