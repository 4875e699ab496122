/** What was sung at each show, for the host's reports. */
export interface ShowReports {
  shutdown(): void;
}

export const absentShowReports: ShowReports = { shutdown() {} };
