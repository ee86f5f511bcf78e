/** The open conversation and the text that is being typed. */
import { shallowReactive } from "vue";
import { models } from "../app/models.ts";
import { sessionLostFlag } from "../app/session-end.ts";
import { escapeHtml } from "../core/text.ts";
import type { CConJ, CImMsg } from "./conversation.ts";
import { toPlainText } from "./emoji.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { computeReadFlags, messageKindOf, type ReadFlag } from "./message-text.ts";
import { Outbox, type UnsentText } from "./outbox.ts";
import type { MessageUpload } from "./voice.ts";

/** Unsaved input of all conversations, stored as JSON. */
export interface UnsavedMessages {
  /** Typed texts by conversation id, as HTML. */
  texts: Record<string, string>;
  /** Texts whose sending has failed or isn't finished. They may have arrived. */
  unsent: UnsentText[];
  /** Files and recordings that haven't arrived. */
  clips: MessageUpload[];
}

export class ActiveConversation {
  readonly state = shallowReactive({
    conversation: null as CConJ | null,
    /** HTML of the input field. */
    typedMarkup: "",
    /** Messages hidden by "Clear screen". */
    hiddenMessages: new Set<CImMsg>() as ReadonlySet<CImMsg>,
  });
  readonly outbox: Outbox;
  /** Typed texts of the other conversations. */
  private readonly typedMarkupByConversation = new Map<string, string>();
  private readonly messageMgr: CInstantMessageMgr;
  private readonly userId = models().getLoggedInUserMgr().GetLoginUserId();

  constructor(messageMgr: CInstantMessageMgr) {
    this.messageMgr = messageMgr;
    this.outbox = new Outbox(messageMgr);
    messageMgr.hasUnsavedInput = (id) => Boolean(this.typedMarkupByConversation.get(id));
  }

  get conversationId(): string {
    return this.state.conversation?.stId ?? "";
  }

  showConversation(conversation: CConJ): void {
    if (this.conversationId !== conversation.stId) {
      this.typedMarkupByConversation.set(this.conversationId, this.state.typedMarkup);
      this.state.typedMarkup = this.typedMarkupByConversation.get(conversation.stId) ?? "";
      this.typedMarkupByConversation.delete(conversation.stId);
    }
    this.state.conversation = conversation;
    this.state.hiddenMessages = new Set();
    this.messageMgr.openConversationId = conversation.stId;
  }

  /** Called when the user is no longer a member of a group. */
  removeConversation(stConJId: string): void {
    this.typedMarkupByConversation.delete(stConJId);
    this.outbox.deletePendingFiles(stConJId);
    if (this.conversationId !== stConJId) return;
    Object.assign(this.state, { conversation: null, typedMarkup: "" });
    this.messageMgr.openConversationId = "";
  }

  get messages(): CImMsg[] {
    return (this.state.conversation?.giMsgs ?? []).filter((message) => !this.state.hiddenMessages.has(message));
  }

  get readOrUnreadByMessage(): Map<CImMsg, ReadFlag> {
    const { conversation } = this.state;
    return computeReadFlags(conversation?.giMsgs ?? [], conversation?.nDstUnread ?? 0, this.userId);
  }

  hideCurrentMessages(): void {
    this.state.hiddenMessages = new Set(this.state.conversation?.giMsgs);
  }

  get unsavedMessages(): UnsavedMessages {
    const typedMarkupEntries = [
      ...this.typedMarkupByConversation,
      [this.conversationId, this.state.typedMarkup] as const,
    ];
    const unsentMarkupByConversation = Object.fromEntries(
      typedMarkupEntries.filter(([id, text]) => id !== "" && text !== ""),
    );
    const { pendingFiles, state } = this.outbox;
    // the session has ended, so the server has refused the text: it returns to the input field
    const refusedMessage = sessionLostFlag.isSet && state.sending?.stBody ? state.sending : null;
    if (refusedMessage) {
      const typedMarkup = unsentMarkupByConversation[refusedMessage.stTo];
      unsentMarkupByConversation[refusedMessage.stTo] =
        escapeHtml(refusedMessage.stBody) + (typedMarkup ? `<br>${typedMarkup}` : "");
    }
    const otherUnsentTexts = this.unsentTexts.filter(({ stToken }) => stToken !== refusedMessage?.stToken);
    return { texts: unsentMarkupByConversation, unsent: otherUnsentTexts, clips: [...pendingFiles] };
  }

  /** True if the open conversation has unsaved input. It then opens again after a reload. */
  get hasUnsavedInput(): boolean {
    const { conversationId, state, outbox } = this;
    return (
      state.typedMarkup !== "" ||
      [...this.unsentTexts, ...outbox.pendingFiles].some(({ stTo }) => stTo === conversationId)
    );
  }

  private get failedMessages(): CImMsg[] {
    return this.messageMgr.lists.recent.flatMap(({ giMsgs }) => giMsgs).filter(({ bSendFailure }) => bSendFailure);
  }

  private get unsentTexts(): UnsentText[] {
    const { sending } = this.outbox.state;
    const failedTextMessages = this.failedMessages.filter((one) => messageKindOf(one) === "text");
    const unsentTexts: UnsentText[] = sending?.stBody ? [...failedTextMessages, sending] : failedTextMessages;
    return unsentTexts.map(({ stTo, stBody, stToken, stKnown, stErrId }) => ({
      stTo,
      stBody,
      stToken,
      stKnown,
      stErrId,
    }));
  }

  /** Returns the unsent and the typed text of a conversation as plain text. */
  unsentTextOf(id: string): string {
    const typedMarkup =
      id === this.conversationId ? this.state.typedMarkup : (this.typedMarkupByConversation.get(id) ?? "");
    const failedTexts = this.unsentTexts.filter(({ stTo }) => stTo === id).map(({ stBody }) => stBody);
    return [...failedTexts, toPlainText(typedMarkup)].filter((text) => text !== "").join("\n");
  }

  restoreUnsavedMessages({ texts = {}, unsent = [], clips = [] }: Partial<UnsavedMessages>): void {
    for (const [id, text] of Object.entries(texts)) {
      this.typedMarkupByConversation.set(id, text);
      this.messageMgr.ensureListedUnlessLeft(id);
    }
    for (const unsentText of unsent) this.outbox.restoreUnsentText(unsentText);
    for (const upload of clips) void this.outbox.restoreUnsentFile(upload);
  }

  /** Empties the input field at once, so that the user can type the next message. */
  async sendTypedText(): Promise<void> {
    const { conversationId } = this;
    if (this.outbox.state.sending || conversationId === "") return;
    const text = toPlainText(this.state.typedMarkup);
    this.state.typedMarkup = "";
    if (text !== "") await this.outbox.sendText(conversationId, text);
  }
}
