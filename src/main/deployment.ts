/**
 * What only a maker who gives the application to others can fill in. Null: there is none, and whatever needs it says so
 * or isn't offered.
 */
export interface Deployment {
  readonly websiteAddress: string | null;
  /** The folder of the product at the place where releases lie, with a slash at its end. */
  readonly releasePage: string | null;
  /** Where the publisher is at home, for the About box. */
  readonly publisherTown: string | null;
}

export const deployment: Deployment = { websiteAddress: null, releasePage: null, publisherTown: null };
