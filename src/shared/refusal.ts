/** Thrown when something is refused: its message is the sentence that the user reads. Any other error is a fault. */
export class Refusal extends Error {
  override readonly name = 'Refusal';
}
