/**
 * What is being typed outlives the page, however that ends: by a reload, a new theme, an update, a link to elsewhere, a
 * session that is over, or a phone that needs the room. It is back in its place after the next start.
 */
import { forgetNextPage, forgetSessionEnd, isNextPage, keepInput, noteNextPage } from "../../app/kept-input.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { screens } from "../../app/screens.ts";
import { begunReplies, bringBackReplies, type Replies } from "../../discussion/begun-replies.ts";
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
  replies: Replies;
}

const longestWait = 15_000;
/** A tap, an answer or a failure changes it as well as a key: looking is cheaper than hearing of them all. */
const betweenLooks = 1000;

export class BegunInput {
  /** What the page before has left, until it is back in its place. */
  private left: Begun;
  private readonly app: MainApp;
  private readonly user = models().GetAppMgr().GetLoginUserId();

  /** `kept` is what the page before has left; that may have been another version's. */
  constructor(app: MainApp, kept: unknown) {
    this.app = app;
    const { requests = [], message = null, replies = {} } = (kept ?? {}) as Partial<Begun>;
    // whoever starts the app anew isn't taken back to what they only looked at
    const hasStayed = isNextPage();
    this.left = { requests: requests.filter(({ input }) => hasStayed || input), message, replies: {} };
    bringBackReplies(replies);
    forgetSessionEnd();
    app.iMain.unsent = () => this.names;
    document.addEventListener("visibilitychange", this.keep);
    window.addEventListener("pagehide", () => {
      noteNextPage();
      this.keep();
      // what is on its way breaks off now, and would be kept as if it had failed
      document.removeEventListener("visibilitychange", this.keep);
    });
  }

  /** Nothing has to open again. */
  get isEmpty(): boolean {
    return this.left.requests.length === 0 && !this.left.message;
  }

  private get begun(): Begun {
    const { pnlWorkFlow, iMsgPnl } = this.app;
    return {
      requests: [...this.left.requests, ...(pnlWorkFlow?.keepInput() ?? [])],
      message: this.message(iMsgPnl?.talk.draft ?? null),
      replies: begunReplies(),
    };
  }

  readonly keep = (): void => {
    const { begun } = this;
    const isEmpty = begun.requests.length === 0 && !begun.message && Object.keys(begun.replies).length === 0;
    keepInput(this.user, isEmpty ? null : begun);
  };

  /** An exception ends it, and is told once. */
  keepLooking(): void {
    setTimeout(() => {
      this.keep();
      this.keepLooking();
    }, betweenLooks);
  }

  /** In its author's words. */
  private get names(): string[] {
    const { requests, message, replies } = this.begun;
    const schemes = requests.filter(({ input }) => input).map(({ scheme }) => scheme);
    const files = this.app.iMsgPnl?.talk.failedFiles.length ?? 0;
    const counts = {
      "mob.Unsent messages: {Count}": (message?.unsent.length ?? 0) + Object.keys(message?.texts ?? {}).length + files,
      "mob.Unsent comments: {Count}": Object.keys(replies).length,
    };
    return [
      ...schemes.map((scheme) => (scheme === 0 ? lpk("New Request") : models().GetWFSMgr().GetNameById(scheme))),
      ...Object.entries(counts).flatMap(([key, Count]) => (Count > 0 ? lpk(key, { Count }) : [])),
    ];
  }

  private message(draft: Draft | null): Begun["message"] {
    const { message } = this.left;
    if (!draft) return message;
    const isOnScreen = draft.to !== "" && this.app.IsMsgPlnActive() && this.app.iMsgPnl?.state.card === "talk";
    if (!message) return { ...draft, isOnScreen };
    // what is not back in its place yet gives way only to what has been typed since
    const place = draft.to === "" ? message : { to: draft.to, isOnScreen };
    return { ...place, texts: { ...message.texts, ...draft.texts }, unsent: [...message.unsent, ...draft.unsent] };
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
    let mayOpen = isFree;
    while (pnlWorkFlow && requests[0]) mayOpen = await pnlWorkFlow.bringBack(requests.shift()!, mayOpen);
    if (message) await this.bringBackMessages(message, mayOpen && message.isOnScreen);
    forgetNextPage();
  }

  private async bringBackMessages(message: Draft, isOnScreen: boolean): Promise<void> {
    const { panel } = await this.app.AdvanceLoadMsgPnl();
    for (const stConJId of Object.keys(message.texts)) panel.AddSessionConJIfNotExist({ stConJId });
    if (isOnScreen) await panel.writeTo(message.to);
    panel.talk.bringBack(message, isOnScreen);
    this.left.message = null;
  }
}
