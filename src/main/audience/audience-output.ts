/** Applause and guests' photos on their way to the singer display. */
export interface AudienceOutput {
  /** The singer display's page is gone: whoever waits for it is told. */
  clear(): void;
}

export const absentAudienceOutput: AudienceOutput = { clear() {} };
