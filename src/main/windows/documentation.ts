/** The window with the help pages. */
export interface Documentation {
  readonly present: boolean;
  /** Null: where the reader was. */
  open(topic: string | null): void;
}

export const absentDocumentation: Documentation = { present: false, open() {} };
