/** The panel's two lists, by the names under which pages of others know them. */
import { CancelNotification, NotificationType } from "../../app/notifications.ts";
import type { LoadOptions as PageOptions } from "../../ui/page-list.ts";
import { type ListName, RequestLists, type RequestRow } from "./request-lists.ts";

type Queue = { GoNext(): void } | null;
type LoadOptions = PageOptions & { fnInvokeCb?: () => void };

export class ListsPanel {
  readonly lists: RequestLists;

  constructor(lists = new RequestLists()) {
    this.lists = lists;
  }

  /**
   * Read from the lists' state at each access, so there is no second flag here to keep in step.
   */
  get bReqAdv(): boolean {
    return this.lists.state.inForce.requests;
  }
  get bApprovalAdv(): boolean {
    return this.lists.state.inForce.approvals;
  }
  /**
   * These members are arrow functions, so they keep their panel when they are handed over as plain
   * callbacks.
   */
  ActiveMyRequest = (): void => this.lists.show("requests");
  ActiveMyApproval = (): void => this.lists.show("approvals");
  ShowReqSearch = (isShown: boolean): void => this.lists.showQuery("requests", isShown);
  ShowApprovalSearch = (isShown: boolean): void => this.lists.showQuery("approvals", isShown);
  CancelMyReqSearch = (): Promise<void> => this.lists.dropQuery("requests");
  CancelMyApprovalSearch = (): Promise<void> => this.lists.dropQuery("approvals");
  LoadMyRequest = (queue: Queue, o?: LoadOptions): Promise<void> => this.loadList("requests", queue, o);
  LoadMyApprove = (queue: Queue, o?: LoadOptions): Promise<void> => this.loadList("approvals", queue, o);
  GetNextOperRender = (row: RequestRow): string => this.lists.GetNextOperRender(row);

  /**
   * If load resolves to false, neither the queue nor the callback hears of it. Otherwise the queue
   * goes on first, then the callback runs; both may be absent.
   */
  private async loadList(name: ListName, queue: Queue, o?: LoadOptions): Promise<void> {
    if (!(await this.lists[name].load(o))) return;
    queue?.GoNext();
    o?.fnInvokeCb?.();
  }

  OnReloadWorkFlow(): Promise<void> {
    return this.lists.reload();
  }
  /**
   * Nobody waits for the reload, so the notification is cancelled at once, whether or not the
   * lists arrive.
   */
  UpdateWorkFlow(): void {
    void this.lists.reload({ bShowLoadMask: false });
    CancelNotification(NotificationType.WORKFLOW);
  }
}
