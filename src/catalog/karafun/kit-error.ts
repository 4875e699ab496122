/** What is wrong with a recording of KaraFun's, each with the sentence that the host reads. */
export const KIT_TROUBLES = {
  'invalid-timing': 'The KaraFun timing data is invalid or unsupported.',
  'timing-limit': 'The KaraFun timing data exceeds the supported limits.',
  'invalid-container': 'The KaraFun recording is incomplete or has an invalid container.',
  'container-limit': 'The KaraFun recording exceeds the supported preparation limits.',
  'unsupported-audio': 'The KaraFun recording contains unsupported audio.',
} as const;

export type KitTrouble = keyof typeof KIT_TROUBLES;

export class KitError extends Error {
  override readonly name = 'KitError';
  readonly trouble: KitTrouble;

  constructor(trouble: KitTrouble, cause: unknown = null) {
    super(KIT_TROUBLES[trouble], { cause });
    this.trouble = trouble;
  }
}
