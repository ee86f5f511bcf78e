/**
 * What is being typed outlives the page, however that ends: by a reload, a new theme, an update, a link to elsewhere or a
 * session that is over. It waits in the tab and is back in its place after the next start.
 */
import { forgetSessionEnd, keepInput, keptInput } from "../../app/kept-input.ts";
import { models } from "../../app/models.ts";
import { screens } from "../../app/screens.ts";
import { guarded } from "../../core/rethrow.ts";
import { begunReplies, bringBackReplies } from "../../discussion/begun-replies.ts";
import type { Draft } from "../../messaging/talk.ts";
import { pause } from "../../net/exchange.ts";
import { wish } from "../../ui/wish.ts";
import type { KeptRequest } from "../../workflow/panel/kept-request.ts";
import type { MainApp } from "./main-app.ts";

interface Begun {
  /** More than one when the server has refused an earlier one. */
  requests: KeptRequest[];
  message: (Draft & { isOnScreen: boolean }) | null;
  /** They wait for whoever opens their records. */
  replies: Record<string, string>;
}

const longestWait = 15_000;

export class BegunInput {
  /** What the page before has left, until it is back in its place. */
  private left: Begun;
  private readonly app: MainApp;
  private readonly user = models().GetAppMgr().GetLoginUserId();

  constructor(app: MainApp) {
    this.app = app;
    // the page before may have been another version's
    const { requests, message, replies } = (keptInput(this.user) ?? {}) as Partial<Begun>;
    this.left = { requests: requests ?? [], message: message ?? null, replies: {} };
    bringBackReplies(replies ?? {});
    forgetSessionEnd();
    window.addEventListener("pagehide", this.keep);
    // a phone ends pages that nobody sees without a word; while this one is used, it knows best what there is
    document.addEventListener("visibilitychange", () => {
      if (document.visibilityState === "hidden") this.keep();
      else this.store(this.waiting);
    });
  }

  /** What its user has not opened again yet. */
  private get waiting(): Begun {
    return { ...this.left, requests: [...this.left.requests, ...(this.app.pnlWorkFlow?.opened.waiting ?? [])] };
  }

  /** Nothing has to open again. */
  get isEmpty(): boolean {
    return this.left.requests.length === 0 && !this.left.message;
  }

  readonly keep = (): void => {
    const { pnlWorkFlow, iMsgPnl } = this.app;
    const requests = guarded(() => pnlWorkFlow?.keepInput()) ?? [];
    this.store({
      requests: [...this.left.requests, ...requests],
      message: guarded(() => this.message(iMsgPnl?.talk.draft ?? null)) ?? null,
      replies: guarded(begunReplies) ?? {},
    });
  };

  private message(draft: Draft | null): Begun["message"] {
    const { message } = this.left;
    if (!draft) return message;
    const unsent = [...(message?.unsent ?? []), ...(draft.unsent ?? [])];
    // what is not back in its place yet gives way only to what has been typed since
    if (message && draft.to === "") return { ...message, unsent };
    const isOnScreen = this.app.IsMsgPlnActive() && this.app.iMsgPnl?.state.card === "talk";
    return { ...draft, unsent, isOnScreen };
  }

  private store(begun: Begun): void {
    const isEmpty = begun.requests.length === 0 && !begun.message && Object.keys(begun.replies).length === 0;
    keepInput(this.user, isEmpty ? null : begun);
  }

  /** `ready`: requests and their types are there. Until then nobody begins something else, unless it takes long. */
  async bringBack(ready: Promise<unknown>): Promise<void> {
    // with nothing to bring back it takes nobody away from the notification whose tap has started the app
    const isWanted = this.isEmpty ? () => true : wish();
    if (!this.isEmpty) screens.loadMask.Show();
    const isBack = ready.then(() => this.open(isWanted()));
    if (!this.isEmpty) await Promise.race([isBack, pause(longestWait)]).finally(() => screens.loadMask.Hide());
  }

  /** `isFree`: its user has begun nothing else meanwhile. */
  private async open(isFree: boolean): Promise<void> {
    const { requests, message } = this.left;
    const { pnlWorkFlow } = this.app;
    if (isFree && message && !message.isOnScreen) await this.openMessage(message);
    let mayOpen = isFree;
    while (pnlWorkFlow && requests[0]) mayOpen = await pnlWorkFlow.bringBack(requests.shift()!, mayOpen);
    if (mayOpen && message?.isOnScreen) await this.openMessage(message);
    this.store(this.waiting);
  }

  private async openMessage(message: Draft & { isOnScreen: boolean }): Promise<void> {
    const { to, isOnScreen } = message;
    const { panel } = await this.app.AdvanceLoadMsgPnl();
    if (to !== "" && isOnScreen) {
      await panel.writeTo(to);
    } else if (to !== "") {
      panel.AddSessionConJIfNotExist({ stConJId: to });
      const conj = panel.mdl.GetConJById(to);
      if (conj) panel.talk.show(conj);
    }
    panel.talk.bringBack(message, isOnScreen);
    const isBack = to === "" || panel.talk.conJId === to;
    this.left = { ...this.left, message: isBack ? null : { ...message, unsent: [] } };
  }
}
