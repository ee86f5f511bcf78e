/** How the controllers take the messages of business modules. */
import type { Hook } from "../app/hook-registry.ts";
import { appCtl, type Message } from "../app/messages.ts";

export type Options = Record<string, unknown>;
type Store = (options: Options, callback: Hook | undefined) => void;

/** A message without what it needs is dropped. */
export function onMessage(
  name: string,
  store: Store,
  needs: (message: Message) => unknown,
  from: "options" | "iOption" = "options",
): void {
  appCtl.RegisterProcessor(name, (message: Message) => {
    if (needs(message)) store(message[from] ?? {}, message.callback as Hook | undefined);
  });
}
