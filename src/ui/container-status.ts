import { LateView } from "./late-view.ts";

/** A late view by the names that others call. */
export class CContainerStatus extends LateView {
  get nCurStatus(): number {
    return this.state;
  }
  IsInit = (): boolean => this.state === 0;
  IsWaiting = (): boolean => this.state === 1;
  IsCompleted = (): boolean => this.isHere;

  ChangeStatusToWaiting(fnCompleted: () => void): void {
    this.open(fnCompleted);
  }
  ChangeStatusToCompleted(): boolean {
    return this.arrive();
  }
}
