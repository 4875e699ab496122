/** Preferences and library carried to another computer. */
export interface ConfigurationTransfer {
  readonly present: boolean;
  start(direction: 'import' | 'export'): void;
  /** Merges an import that waited for this start. */
  mergePending(): Promise<void>;
}

export const absentConfigurationTransfer: ConfigurationTransfer = {
  present: false,
  start() {},
  async mergePending() {},
};
