/** The conversation that shows, and what is being written in it. */
import { shallowReactive } from "vue";
import { models } from "../app/models.ts";
import { escapeMarkup } from "../core/text.ts";
import type { CConJ, CImMsg } from "./conversation.ts";
import { typedText } from "./emoji.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { kindOf, type ReadFlag, readFlags } from "./message-text.ts";
import { Outbox } from "./outbox.ts";

/** Texts are markup here: they may hold emoji. */
export interface Draft {
  to: string;
  /** What was being typed. */
  text: string;
  /** Sent without a good answer: it may have arrived all the same, and then the conversation holds it more often than now. */
  waiting?: { text: string; nShown: number }[];
}

export class Talk {
  readonly state = shallowReactive({
    conj: null as CConJ | null,
    /** What stands in the field, as markup. */
    typed: "",
    /** "Clear screen" hides messages from the view alone. */
    cleared: new Set<CImMsg>() as ReadonlySet<CImMsg>,
  });
  /** A text on its way, as it was typed. */
  private leaving: { to: string; text: string } | null = null;
  readonly outbox: Outbox;
  private readonly mdl: CInstantMessageMgr;
  private readonly userId = models().GetAppMgr().GetLoginUserId();

  constructor(mdl: CInstantMessageMgr) {
    this.mdl = mdl;
    this.outbox = new Outbox(mdl, () => this.conJId);
  }

  get conJId(): string {
    return this.state.conj?.stId ?? "";
  }

  show(conj: CConJ): void {
    if (this.conJId !== conj.stId) this.state.typed = "";
    this.state.conj = conj;
    this.state.cleared = new Set();
    this.mdl.stOpenConJId = conj.stId;
  }

  leave(): void {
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

  /**
   * What the open conversation would lose with the page: texts that could not be sent, the one on its way, and what is
   * typed. No page can keep a file that was on its way: its sender is at least where it can be chosen again.
   */
  get draft(): Draft | null {
    const to = this.leaving?.to ?? this.conJId;
    const unsent = this.mdl.GetConJMsgs(to).filter((one) => one.bSendFailure && kindOf(one) === "text");
    const texts = unsent.map(({ stBody }) => escapeMarkup(stBody));
    if (this.leaving) texts.push(this.leaving.text);
    const waiting = texts.map((text, index) => {
      const before = texts.slice(0, index).filter((one) => one === text).length;
      return { text, nShown: this.timesSent(to, text) + before };
    });
    const text = to === this.conJId ? this.state.typed : "";
    const isBegun = text !== "" || waiting.length > 0 || (to !== "" && this.outbox.state.sending > 0);
    return isBegun ? { to, text, waiting } : null;
  }

  private timesSent(to: string, text: string): number {
    const isIt = ({ nFrom, bSendFailure, stBody }: CImMsg) =>
      nFrom === this.userId && !bSendFailure && stBody === typedText(text);
    return this.mdl.GetConJMsgs(to).filter(isIt).length;
  }

  /** Into the open conversation, without what has arrived since. */
  bringBack({ to, text, waiting = [] }: Draft): void {
    const lost = waiting.filter((one) => this.timesSent(to, one.text) <= one.nShown);
    this.state.typed = [...lost.map((one) => one.text), text].filter((one) => one !== "").join("<br>");
  }

  /** The text is taken at the tap; what is typed from now on is the next one. */
  async SendTxt(): Promise<void> {
    const { conJId } = this;
    if (this.outbox.state.sending > 0 || conJId === "") return;
    const { typed } = this.state;
    const text = typedText(typed);
    this.state.typed = "";
    if (text === "") return;
    this.leaving = { to: conJId, text: typed };
    await this.outbox.sendText(conJId, text);
    this.leaving = null;
  }
}
