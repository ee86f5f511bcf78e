/** For tests: a phone that is carried around. */
import { type Phone, type PositionFix, setPhone } from "../../src/app/phone.ts";

export class MovingPhone {
  private readonly listeners = new Set<(fix: PositionFix) => void>();
  private at: PositionFix | null = null;

  /** Becomes the page's phone, with whatever else the test gives it. */
  constructor(others: Partial<Phone> = {}) {
    setPhone({ ...others, watchPosition: (found) => this.watch(found) } as Phone);
  }

  /** Degrees in WGS-84. */
  moveTo(longitude: number, latitude: number): void {
    this.at = { longitude, latitude, accuracy: 5 };
    for (const listener of this.listeners) listener(this.at);
  }

  /** Somebody wants to know where the phone is. */
  get isWatched(): boolean {
    return this.listeners.size > 0;
  }

  private async watch(found: (fix: PositionFix) => void): Promise<() => void> {
    this.listeners.add(found);
    if (this.at) found(this.at);
    return () => this.listeners.delete(found);
  }
}
