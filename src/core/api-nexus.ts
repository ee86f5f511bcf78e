export type MessageProcessor = (this: unknown, message: never) => unknown;

/** A message bus. Messages without a processor are queued until one registers. */
export class CApiNexus {
  readonly registrationsByApiName = new Map<string, { processor: MessageProcessor; scope: unknown }>();
  readonly waitingMessagesByApiName = new Map<string, unknown[]>();

  registerMessageProcessor(name: string, processor?: MessageProcessor | null, scope?: unknown): void {
    if (!processor) {
      this.registrationsByApiName.delete(name);
      return;
    }
    this.registrationsByApiName.set(name, { processor, scope });
    // read the queue again for each message, because a processor may clear it
    const getQueuedMessages = () => this.waitingMessagesByApiName.get(name) ?? [];
    while (getQueuedMessages().length > 0) processor.call(scope, getQueuedMessages().shift() as never);
    this.waitingMessagesByApiName.delete(name);
  }

  deliverOrQueueMessage(name: string, message: unknown): boolean {
    const registration = this.registrationsByApiName.get(name);
    if (registration) {
      registration.processor.call(registration.scope, message as never);
      return true;
    }
    const queuedMessages = this.waitingMessagesByApiName.get(name);
    if (queuedMessages) queuedMessages.push(message);
    else this.waitingMessagesByApiName.set(name, [message]);
    return false;
  }

  /** Passes a message to the processor that is registered under this name. */
  MakeCall(name: string, message: unknown): unknown {
    const registration = this.registrationsByApiName.get(name);
    if (!registration) throw new Error(`TOLM.CApiNexus.MakeCall - api does not exist\n  api = ${name}`);
    return registration.processor.call(registration.scope, message as never);
  }

  HasProcessor(name: string): boolean {
    return this.registrationsByApiName.has(name);
  }

  /** Deletes the messages that wait for a processor: those for one name, or all. */
  ClearBufferQueue(name?: string): void {
    if (name) this.waitingMessagesByApiName.delete(name);
    else this.waitingMessagesByApiName.clear();
  }
}
