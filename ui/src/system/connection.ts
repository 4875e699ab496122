interface Connection {
  ask(kind: string, question: unknown): Promise<unknown>;
  tell(kind: string, value: unknown): void;
  handle(kind: string, handler: (value: never) => unknown): void;
}

declare const systemLayer: Connection;

/** The way to the main process. Only this script's own JavaScript world has it, so what it brings is ours. */
export const connection = systemLayer;
