export type MessageProcessor = (this: unknown, message: never) => unknown;

/** A message bus. Messages without a processor are queued until one registers. */
export class CApiNexus {
  readonly m_tblApiProc = new Map<string, { processor: MessageProcessor; scope: unknown }>(); // by the API's name
  readonly m_tblBufferQueue = new Map<string, unknown[]>(); // messages that wait for a processor, by the API's name

  RegisterProcessor(name: string, processor?: MessageProcessor | null, scope?: unknown): void {
    if (!processor) {
      this.m_tblApiProc.delete(name);
      return;
    }
    this.m_tblApiProc.set(name, { processor, scope });
    // read the queue again for each message, because a processor may clear it
    const getQueuedMessages = () => this.m_tblBufferQueue.get(name) ?? [];
    while (getQueuedMessages().length > 0) processor.call(scope, getQueuedMessages().shift() as never);
    this.m_tblBufferQueue.delete(name);
  }

  PostCall(name: string, message: unknown): boolean {
    // without a processor, the message waits until one is registered
    const registration = this.m_tblApiProc.get(name);
    if (registration) {
      registration.processor.call(registration.scope, message as never);
      return true;
    }
    const queuedMessages = this.m_tblBufferQueue.get(name);
    if (queuedMessages) queuedMessages.push(message);
    else this.m_tblBufferQueue.set(name, [message]);
    return false;
  }

  MakeCall(name: string, message: unknown): unknown {
    const registration = this.m_tblApiProc.get(name);
    if (!registration) throw new Error(`TOLM.CApiNexus.MakeCall - api does not exist\n  api = ${name}`);
    return registration.processor.call(registration.scope, message as never);
  }

  HasProcessor(name: string): boolean {
    return this.m_tblApiProc.has(name);
  }

  ClearBufferQueue(name?: string): void {
    if (name) this.m_tblBufferQueue.delete(name);
    else this.m_tblBufferQueue.clear();
  }
}
