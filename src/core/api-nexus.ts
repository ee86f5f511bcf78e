export type MessageProcessor = (this: unknown, message: never) => unknown;

/** A message bus. Messages without a processor are queued until one registers. */
export class CApiNexus {
  readonly registrationsByApiName: Record<string, { proc: MessageProcessor; scope: unknown }> = {};
  readonly waitingMessagesByApiName: Record<string, unknown[]> = {};

  registerMessageProcessor(name: string, processor?: MessageProcessor | null, scope?: unknown): void {
    if (!processor) {
      delete this.registrationsByApiName[name];
      return;
    }
    this.registrationsByApiName[name] = { proc: processor, scope };
    // read the queue again for each message, because a processor may clear it
    const getQueuedMessages = () => this.waitingMessagesByApiName[name] ?? [];
    while (getQueuedMessages().length > 0) processor.call(scope, getQueuedMessages().shift() as never);
    delete this.waitingMessagesByApiName[name];
  }

  deliverOrQueueMessage(name: string, message: unknown): boolean {
    const registration = this.registrationsByApiName[name];
    if (registration) {
      registration.proc.call(registration.scope, message as never);
      return true;
    }
    this.waitingMessagesByApiName[name] ??= [];
    this.waitingMessagesByApiName[name].push(message);
    return false;
  }

  /** Passes a message to the processor that is registered under this name. */
  MakeCall(name: string, message: unknown): unknown {
    const registration = this.registrationsByApiName[name];
    if (!registration) throw new Error(`TOLM.CApiNexus.MakeCall - api does not exist\n  api = ${name}`);
    return registration.proc.call(registration.scope, message as never);
  }

  HasProcessor(name: string): boolean {
    return Object.hasOwn(this.registrationsByApiName, name);
  }

  /** Deletes the messages that wait for a processor: those for one name, or all. */
  ClearBufferQueue(name?: string): void {
    for (const one of name ? [name] : Object.keys(this.waitingMessagesByApiName))
      delete this.waitingMessagesByApiName[one];
  }
}
