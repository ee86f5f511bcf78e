/** The conversation that shows, and what is being written in it. */
import { shallowReactive } from "vue";
import { models } from "../app/models.ts";
import { sessionLost } from "../app/session-end.ts";
import { escapeHtml } from "../core/text.ts";
import type { CConJ, CImMsg } from "./conversation.ts";
import { typedText } from "./emoji.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { kindOf, type ReadFlag, readFlags } from "./message-text.ts";
import { Outbox, type Unsent } from "./outbox.ts";
import type { MessageUpload } from "./voice.ts";

/** What would be lost with the page, as plain JSON. */
export interface Draft {
  /** What was being typed, by conversations, as markup: it may hold emoji. */
  texts: Record<string, string>;
  /** Sent without a good answer, wherever: they may have arrived all the same. */
  unsent: Unsent[];
  /** Recordings and others, on their way or failed. */
  clips: MessageUpload[];
}

export class Talk {
  readonly state = shallowReactive({
    conj: null as CConJ | null,
    /** What stands in the field, as markup. */
    typed: "",
    /** "Clear screen" hides messages from the view alone. */
    cleared: new Set<CImMsg>() as ReadonlySet<CImMsg>,
  });
  readonly outbox: Outbox;
  /** What was typed in conversations that don't show. */
  private readonly begun = new Map<string, string>();
  private readonly mdl: CInstantMessageMgr;
  private readonly userId = models().GetAppMgr().GetLoginUserId();

  constructor(mdl: CInstantMessageMgr) {
    this.mdl = mdl;
    this.outbox = new Outbox(mdl);
    mdl.isBegunIn = (id) => Boolean(this.begun.get(id));
  }

  get conJId(): string {
    return this.state.conj?.stId ?? "";
  }

  show(conj: CConJ): void {
    if (this.conJId !== conj.stId) {
      this.begun.set(this.conJId, this.state.typed);
      this.state.typed = this.begun.get(conj.stId) ?? "";
      this.begun.delete(conj.stId);
    }
    this.state.conj = conj;
    this.state.cleared = new Set();
    this.mdl.stOpenConJId = conj.stId;
  }

  /** A group of which one is no longer a member. */
  leave(stConJId: string): void {
    this.begun.delete(stConJId);
    this.outbox.leave(stConJId);
    if (this.conJId !== stConJId) return;
    Object.assign(this.state, { conj: null, typed: "" });
    this.mdl.stOpenConJId = "";
  }

  get messages(): CImMsg[] {
    return (this.state.conj?.giMsgs ?? []).filter((message) => !this.state.cleared.has(message));
  }

  get flags(): Map<CImMsg, ReadFlag> {
    const { conj } = this.state;
    return readFlags(conj?.giMsgs ?? [], conj?.nDstUnread ?? 0, this.userId);
  }

  ClearSessionMsg(): void {
    this.state.cleared = new Set(this.state.conj?.giMsgs);
  }

  /** Texts that could not be sent, the one on its way, what is typed, and files. */
  get draft(): Draft {
    const begun = [...this.begun, [this.conJId, this.state.typed] as const];
    const texts = Object.fromEntries(begun.filter(([id, text]) => id !== "" && text !== ""));
    const { files, state } = this.outbox;
    // once the session is over the server has taken nothing: it stands in its field again
    const refused = sessionLost.isSet && state.leaving?.stBody ? state.leaving : null;
    if (refused) {
      const typed = texts[refused.stTo];
      texts[refused.stTo] = escapeHtml(refused.stBody) + (typed ? `<br>${typed}` : "");
    }
    const unsent = this.unsent.filter(({ stToken }) => stToken !== refused?.stToken);
    return { texts, unsent, clips: [...files] };
  }

  /** Its user would look for it here again. */
  get isBegun(): boolean {
    const { conJId, state, outbox } = this;
    return state.typed !== "" || [...this.unsent, ...outbox.files].some(({ stTo }) => stTo === conJId);
  }

  private get failed(): CImMsg[] {
    return this.mdl.tables.recent.flatMap(({ giMsgs }) => giMsgs).filter(({ bSendFailure }) => bSendFailure);
  }

  private get unsent(): Unsent[] {
    const { leaving } = this.outbox.state;
    const failed = this.failed.filter((one) => kindOf(one) === "text");
    const all: Unsent[] = leaving?.stBody ? [...failed, leaving] : failed;
    return all.map(({ stTo, stBody, stToken, stKnown, stErrId }) => ({ stTo, stBody, stToken, stKnown, stErrId }));
  }

  /** As its author reads it. */
  unsentTo(id: string): string {
    const typed = id === this.conJId ? this.state.typed : (this.begun.get(id) ?? "");
    const failed = this.unsent.filter(({ stTo }) => stTo === id).map(({ stBody }) => stBody);
    return [...failed, typedText(typed)].filter((text) => text !== "").join("\n");
  }

  /** Each in its conversation, where it can be tried again. */
  bringBack({ texts = {}, unsent = [], clips = [] }: Partial<Draft>): void {
    for (const [id, text] of Object.entries(texts)) {
      this.begun.set(id, text);
      this.mdl.KeepListed(id);
    }
    for (const text of unsent) this.outbox.bringBack(text);
    for (const file of clips) void this.outbox.bringBackFile(file);
  }

  /** The text is taken at the tap; what is typed from now on is the next one. */
  async SendTxt(): Promise<void> {
    const { conJId } = this;
    if (this.outbox.state.leaving || conJId === "") return;
    const text = typedText(this.state.typed);
    this.state.typed = "";
    if (text !== "") await this.outbox.sendText(conJId, text);
  }
}
