/*
 * Lets the host window trigger applause; the answer is a HostActionResult.
 */
import { request } from './members.ts';
import type { HostActionResult } from './show.ts';

export const audience = {
  applause: {
    trigger: request<readonly [], HostActionResult>('host:applause-trigger'),
  },
};
