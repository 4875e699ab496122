/** What was sung at each show, for the host's reports. */
export interface ShowReports {
  close(): void;
}

export const absentShowReports: ShowReports = { close() {} };
