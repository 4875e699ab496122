/** One function of a bridge: what it does when the page calls it. */
export type BridgeMember =
  /**
   * Sends its arguments, then `append`, and returns a promise of the reply. With `record` an empty reply stands for
   * the record which the pushes on this channel have built: the main process sends it there first.
   */
  | {
      readonly kind: 'request';
      readonly channel: string;
      readonly append?: readonly unknown[];
      readonly record?: string;
    }
  /** Takes a callback, returns the function that ends the subscription. */
  | { readonly kind: 'listener'; readonly channel: string }
  /** Sends its argument and returns nothing. */
  | { readonly kind: 'one-way'; readonly channel: string };

export interface BridgeGroup {
  readonly [name: string]: BridgeMember | BridgeGroup;
}

/** Global name in the page, and the read-only object that stands there. Plain data: the platform builds the functions. */
export type BridgeDescription = Readonly<Record<string, BridgeGroup>>;
