/**
 * What is being typed outlives the page, however that ends: by a reload, a new theme, an update, a link to elsewhere, a
 * session that is over, or a phone that needs the room. It is back in its place after the next start.
 */
import { begunInput, keepInput, leaveInput } from "../../app/begun.ts";
import { inFlight } from "../../app/in-flight.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { tabFlag } from "../../app/page-store.ts";
import { masked } from "../../app/screens.ts";
import { sessionLost } from "../../app/session-end.ts";
import { pause } from "../../core/pause.ts";
import type { Replies } from "../../discussion/record-thread.ts";
import type { UnsavedPanelInput } from "../../messaging/panel.ts";
import { startNavigation } from "../../ui/pending-navigation.ts";
import { viewport } from "../../ui/viewport.ts";
import type { KeptRequest } from "../../workflow/panel/begun-request.ts";
import type { MainApp } from "./main-app.ts";

interface Begun {
  requests: KeptRequest[];
  message: UnsavedPanelInput;
  replies: Replies;
}

/** Without it the app has been started anew, and nobody expects to be where they were. */
const nextPage = tabFlag("nextPage");

/** Nobody begins something else under what is about to open, unless that takes longer. */
const longestWait = 3000;
/** A key, a choice or a tap changes it: looking is cheaper than hearing of them all. */
const betweenLooks = 1000;

export class UnsavedInputStore {
  /** Requests open again. */
  private readonly hasRequests: boolean;
  /** A conversation opens again. */
  private readonly hasTalk: boolean;
  private readonly app: MainApp;
  private readonly user = models().GetAppMgr().GetLoginUserId();
  /** Whoever has tapped something since, also the notification that has started the app, is left there. */
  private readonly isFree = startNavigation();

  /** `kept` is what the page before has left; that may have been another version's. */
  constructor(app: MainApp, kept: Partial<Begun>) {
    this.app = app;
    const { requests = [], ...others } = kept;
    // whoever starts the app anew, or was elsewhere by then, isn't taken back to what they only looked at
    const left = nextPage.isSet ? requests : requests.filter(({ input, isRenewed }) => input || isRenewed);
    leaveInput({ ...others, requests: left });
    this.hasRequests = left.length > 0;
    this.hasTalk = Boolean(others.message?.to);
    sessionLost.set(false);
    app.iMain.unsent = () => this.names;
    inFlight.listen(this.keep);
    document.addEventListener("visibilitychange", this.keep);
    window.addEventListener("pagehide", () => {
      if (viewport.active === app.pnlWorkFlow) nextPage.set();
      this.keep();
      // what is on its way breaks off now, and would be kept as if it had failed
      document.removeEventListener("visibilitychange", this.keep);
      inFlight.listen(() => {});
    });
  }

  /** Something opens again. */
  get restoresViews(): boolean {
    return this.hasRequests || this.hasTalk;
  }

  readonly keep = (): void => keepInput(this.user);

  /** An exception ends it, and is told once. */
  saveRegularly(): void {
    setTimeout(() => {
      this.keep();
      this.saveRegularly();
    }, betweenLooks);
  }

  /** In its author's words; also what the server is just getting. */
  private get names(): string[] {
    const { requests = [], message = {}, replies = {} } = begunInput() as Partial<Begun>;
    const begun = requests.filter(({ input }) => input).map(({ scheme }) => scheme);
    const leaving = this.app.pnlWorkFlow?.opened.all.filter(({ state, hasInput }) => state.busy && !hasInput) ?? [];
    const schemes = [...begun, ...leaving.map(({ forms }) => forms.scheme)];
    const { texts = {}, unsent = [], clips = [] } = message;
    const counts = {
      "mob.Unsent messages: {Count}": unsent.length + Object.keys(texts).length + clips.length,
      "mob.Unsent comments: {Count}": Object.keys(replies).length,
    };
    return [
      ...schemes.map((scheme) => (scheme === 0 ? lpk("New Request") : models().GetWFSMgr().GetNameById(scheme))),
      ...Object.entries(counts).flatMap(([key, Count]) => (Count > 0 ? lpk(key, { Count }) : [])),
    ];
  }

  /** `ready`: requests and their types are there. */
  async restore(ready: Promise<unknown>): Promise<void> {
    const isBack = ready.then(() => this.open());
    if (!this.restoresViews) return;
    await masked(Promise.race([isBack, pause(longestWait)]));
  }

  private async open(): Promise<void> {
    const isFree = (await this.app.pnlWorkFlow?.openAgain(this.isFree)) ?? this.isFree;
    if (this.hasTalk) await (await this.app.AdvanceLoadMsgPnl()).panel.restoreConversation(isFree);
    nextPage.set(false);
  }
}
