/** A simulated phone that changes its position. */
import { type Phone, type PositionFix, setPhone } from "../../src/app/phone.ts";

export class MovingPhone {
  private readonly listeners = new Set<(fix: PositionFix) => void>();
  private position: PositionFix | null = null;

  /** Makes this the client's phone. `otherFunctions` adds further functions of the phone. */
  constructor(otherFunctions: Partial<Phone> = {}) {
    setPhone({ ...otherFunctions, watchPosition: (found) => this.watchPosition(found) } as Phone);
  }

  /** Moves the phone; degrees in WGS-84. */
  moveTo(longitude: number, latitude: number): void {
    this.position = { longitude, latitude, accuracy: 5 };
    for (const listener of this.listeners) listener(this.position);
  }

  /** True if the client is watching the position. */
  get isWatched(): boolean {
    return this.listeners.size > 0;
  }

  private async watchPosition(onFix: (fix: PositionFix) => void): Promise<() => void> {
    this.listeners.add(onFix);
    if (this.position) onFix(this.position);
    return () => this.listeners.delete(onFix);
  }
}
