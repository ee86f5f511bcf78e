/**
 * Saves unsaved input before the page ends, for whatever reason: a reload, an update, a link, a lost session, or a phone
 * that needs the memory. The next page restores it in its views.
 */
import { workInFlight } from "../../app/in-flight.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { withLoadMask } from "../../app/page-ui.ts";
import { sessionLostFlag } from "../../app/session-end.ts";
import { collectUnsavedInput, saveUnsavedInput, setRestoredInput } from "../../app/unsaved-input.ts";
import { makeSessionFlag } from "../../app/web-storage.ts";
import { pause } from "../../core/pause.ts";
import type { UnsavedComments } from "../../discussion/record-thread.ts";
import type { UnsavedPanelInput } from "../../messaging/panel.ts";
import { startNavigation } from "../../ui/pending-navigation.ts";
import { viewport } from "../../ui/viewport.ts";
import type { UnsavedRequest } from "../../workflow/panel/unsaved-request.ts";
import type { MainApp } from "./main-app.ts";

interface UnsavedInput {
  requests: UnsavedRequest[];
  message: UnsavedPanelInput;
  replies: UnsavedComments;
}

/** Set when a page ends while the requests view shows. The next page then also reopens requests without unsaved input. */
const requestsViewWasOpenFlag = makeSessionFlag("nextPage");

/** The load mask covers the page for at most this many ms while views are restored. */
const loadMaskTimeoutMs = 3000;
/** Interval in ms. Checking the input regularly is cheaper than listening to every key and tap. */
const saveIntervalMs = 1000;

export class UnsavedInputStore {
  private readonly hasRequestsToRestore: boolean;
  private readonly hasConversationToRestore: boolean;
  private readonly app: MainApp;
  private readonly userId = models().getLoggedInUserMgr().GetLoginUserId();
  /** Returns false after the user has opened something else, also by a tap on the notification that has started the app. */
  private readonly isLatestNavigation = startNavigation();

  /** `savedInput` is from the previous page, which may have been an older version of the client. */
  constructor(app: MainApp, savedInput: Partial<UnsavedInput>) {
    this.app = app;
    const { requests = [], ...otherInput } = savedInput;
    // if the requests view wasn't visible, don't reopen requests that the user has only read
    const requestsToReopen = requestsViewWasOpenFlag.isSet
      ? requests
      : requests.filter(({ input, isRenewed }) => input || isRenewed);
    setRestoredInput({ ...otherInput, requests: requestsToReopen });
    this.hasRequestsToRestore = requestsToReopen.length > 0;
    this.hasConversationToRestore = Boolean(otherInput.message?.to);
    sessionLostFlag.setFlag(false);
    app.mainPanel.listUnsavedInput = () => this.describeUnsavedInput();
    workInFlight.onChange(this.save);
    document.addEventListener("visibilitychange", this.save);
    window.addEventListener("pagehide", () => {
      if (viewport.active === app.pnlWorkFlow) requestsViewWasOpenFlag.setFlag();
      this.save();
      // the browser aborts pending requests now; save nothing more, because they would be saved as failed
      document.removeEventListener("visibilitychange", this.save);
      workInFlight.onChange(() => {});
    });
  }

  /** True if requests or a conversation will open again. */
  get hasViewsToRestore(): boolean {
    return this.hasRequestsToRestore || this.hasConversationToRestore;
  }

  readonly save = (): void => saveUnsavedInput(this.userId);

  /** Saves in a loop. An exception ends it, so that the error is reported only once. */
  saveRegularly(): void {
    setTimeout(() => {
      this.save();
      this.saveRegularly();
    }, saveIntervalMs);
  }

  /** Descriptions of unsaved input, and of requests that are being sent, for the question before logging out. */
  private describeUnsavedInput(): string[] {
    const { requests = [], message = {}, replies = {} } = collectUnsavedInput() as Partial<UnsavedInput>;
    const schemeIdsOfUnsavedRequests = requests.filter(({ input }) => input).map(({ scheme }) => scheme);
    const requestsBeingSent =
      this.app.pnlWorkFlow?.openRequests.all.filter(({ state, hasInput }) => state.isBusy && !hasInput) ?? [];
    const schemeIds = [...schemeIdsOfUnsavedRequests, ...requestsBeingSent.map(({ forms }) => forms.schemeId)];
    const { texts = {}, unsent = [], clips = [] } = message;
    const countByTextKey = {
      "mob.Unsent messages: {Count}": unsent.length + Object.keys(texts).length + clips.length,
      "mob.Unsent comments: {Count}": Object.keys(replies).length,
    };
    return [
      ...schemeIds.map((scheme) => (scheme === 0 ? lpk("New Request") : models().GetWFSMgr().GetNameById(scheme))),
      ...Object.entries(countByTextKey).flatMap(([key, Count]) => (Count > 0 ? lpk(key, { Count }) : [])),
    ];
  }

  /** Opens the saved views when the request types are registered. */
  async restoreViews(requestTypesReady: Promise<unknown>): Promise<void> {
    const openingPromise = requestTypesReady.then(() => this.openSavedViews());
    if (!this.hasViewsToRestore) return;
    await withLoadMask(Promise.race([openingPromise, pause(loadMaskTimeoutMs)]));
  }

  private async openSavedViews(): Promise<void> {
    const isLatestNavigation =
      (await this.app.pnlWorkFlow?.restoreRequests(this.isLatestNavigation)) ?? this.isLatestNavigation;
    if (this.hasConversationToRestore)
      await (await this.app.loadMessagePanel()).panel.restoreConversation(isLatestNavigation);
    requestsViewWasOpenFlag.setFlag(false);
  }
}
