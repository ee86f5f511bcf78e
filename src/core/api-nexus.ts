export type Processor = (this: unknown, message: never) => unknown;

/** A message bus. Messages without a processor are queued until one registers. */
export class CApiNexus {
  private readonly m_tblApiProc = new Map<string, { proc: Processor; scope: unknown }>();
  private readonly m_tblBufferQueue = new Map<string, unknown[]>();

  RegisterProcessor(name: string, proc?: Processor | null, scope?: unknown): void {
    if (!proc) {
      this.m_tblApiProc.delete(name);
      return;
    }
    this.m_tblApiProc.set(name, { proc, scope });
    // read the queue again for each message, because a processor may clear it
    const queued = () => this.m_tblBufferQueue.get(name) ?? [];
    while (queued().length > 0) proc.call(scope, queued().shift() as never);
    this.m_tblBufferQueue.delete(name);
  }

  PostCall(name: string, message: unknown): boolean {
    const registered = this.m_tblApiProc.get(name);
    if (registered) {
      registered.proc.call(registered.scope, message as never);
      return true;
    }
    const queued = this.m_tblBufferQueue.get(name);
    if (queued) queued.push(message);
    else this.m_tblBufferQueue.set(name, [message]);
    return false;
  }

  MakeCall(name: string, message: unknown): unknown {
    const registered = this.m_tblApiProc.get(name);
    if (!registered) throw new Error(`TOLM.CApiNexus.MakeCall - api does not exist\n  api = ${name}`);
    return registered.proc.call(registered.scope, message as never);
  }

  HasProcessor(name: string): boolean {
    return this.m_tblApiProc.has(name);
  }

  ClearBufferQueue(name?: string): void {
    if (name) this.m_tblBufferQueue.delete(name);
    else this.m_tblBufferQueue.clear();
  }
}
