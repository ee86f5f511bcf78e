/**
 * Saves unsaved input before the page ends, for whatever reason: a reload, an update, a link, a lost session, or a phone
 * that needs the memory. The next page restores it in its views.
 */
import { inFlight } from "../../app/in-flight.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { withLoadMask } from "../../app/screens.ts";
import { sessionLost } from "../../app/session-end.ts";
import { collectUnsavedInput, restoreUnsavedInput, saveUnsavedInput } from "../../app/unsaved-input.ts";
import { sessionFlag } from "../../app/web-storage.ts";
import { pause } from "../../core/pause.ts";
import type { UnsavedReplies } from "../../discussion/record-thread.ts";
import type { UnsavedPanelInput } from "../../messaging/panel.ts";
import { startNavigation } from "../../ui/pending-navigation.ts";
import { viewport } from "../../ui/viewport.ts";
import type { UnsavedRequest } from "../../workflow/panel/unsaved-request.ts";
import type { MainApp } from "./main-app.ts";

interface UnsavedInput {
  requests: UnsavedRequest[];
  message: UnsavedPanelInput;
  replies: UnsavedReplies;
}

/** Set when a page ends on the requests view: the next one then also reopens requests without unsaved input. */
const nextPage = sessionFlag("nextPage");

/** How long the load mask covers the page while views are restored, in ms. */
const maskTimeout = 3000;
/** In ms. Comparing the input regularly is cheaper than listening to every key and tap. */
const saveInterval = 1000;

export class UnsavedInputStore {
  /** Requests will be restored. */
  private readonly hasRequests: boolean;
  /** A conversation will be restored. */
  private readonly hasConversation: boolean;
  private readonly app: MainApp;
  private readonly user = models().GetAppMgr().GetLoginUserId();
  /** False as soon as the user opens something else; a tapped notification that has started the app counts, too. */
  private readonly isLatest = startNavigation();

  /** `kept` is what the previous page has saved. It may come from an older version of the client. */
  constructor(app: MainApp, kept: Partial<UnsavedInput>) {
    this.app = app;
    const { requests = [], ...others } = kept;
    // after a new start of the app, or if another view was open, requests that were only read stay closed
    const reopened = nextPage.isSet ? requests : requests.filter(({ input, isRenewed }) => input || isRenewed);
    restoreUnsavedInput({ ...others, requests: reopened });
    this.hasRequests = reopened.length > 0;
    this.hasConversation = Boolean(others.message?.to);
    sessionLost.set(false);
    app.iMain.unsent = () => this.names;
    inFlight.onChange(this.save);
    document.addEventListener("visibilitychange", this.save);
    window.addEventListener("pagehide", () => {
      if (viewport.active === app.pnlWorkFlow) nextPage.set();
      this.save();
      // pending requests are aborted now, and must not be saved as failed ones
      document.removeEventListener("visibilitychange", this.save);
      inFlight.onChange(() => {});
    });
  }

  /** True if requests or a conversation will open again. */
  get restoresViews(): boolean {
    return this.hasRequests || this.hasConversation;
  }

  readonly save = (): void => saveUnsavedInput(this.user);

  /** An exception ends the loop, so that it is reported only once. */
  saveRegularly(): void {
    setTimeout(() => {
      this.save();
      this.saveRegularly();
    }, saveInterval);
  }

  /** Texts for the question before logging out: unsaved input, and requests that are just being sent. */
  private get names(): string[] {
    const { requests = [], message = {}, replies = {} } = collectUnsavedInput() as Partial<UnsavedInput>;
    const unsaved = requests.filter(({ input }) => input).map(({ scheme }) => scheme);
    const leaving = this.app.pnlWorkFlow?.opened.all.filter(({ state, hasInput }) => state.busy && !hasInput) ?? [];
    const schemes = [...unsaved, ...leaving.map(({ forms }) => forms.scheme)];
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

  /** Opens the saved views when `ready` has resolved: request types must be known by then. */
  async restore(ready: Promise<unknown>): Promise<void> {
    const isBack = ready.then(() => this.open());
    if (!this.restoresViews) return;
    await withLoadMask(Promise.race([isBack, pause(maskTimeout)]));
  }

  private async open(): Promise<void> {
    const isLatest = (await this.app.pnlWorkFlow?.restoreRequests(this.isLatest)) ?? this.isLatest;
    if (this.hasConversation) await (await this.app.AdvanceLoadMsgPnl()).panel.restoreConversation(isLatest);
    nextPage.set(false);
  }
}
