/** The conversation that shows, and what is being written in it. */
import { shallowReactive } from "vue";
import { models } from "../app/models.ts";
import { escapeMarkup } from "../core/text.ts";
import type { CConJ, CImMsg } from "./conversation.ts";
import { typedText } from "./emoji.ts";
import type { CInstantMessageMgr } from "./message-mgr.ts";
import { kindOf, type ReadFlag, readFlags } from "./message-text.ts";
import { Outbox, type Unsent } from "./outbox.ts";

/** What would be lost with the page. */
export interface Draft {
  /** The open conversation; "" when nothing was begun there. */
  to: string;
  /** What was being typed, by conversations, as markup: it may hold emoji. */
  texts: Record<string, string>;
  /** Sent without a good answer, wherever: they may have arrived all the same, and then their conversation holds them more often than now. */
  unsent: (Unsent & { nShown: number })[];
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

  /**
   * Texts that could not be sent, the one on its way, and what is typed. No page can keep a file that was on its way: its
   * sender is at least where it can be chosen again.
   */
  get draft(): Draft | null {
    const { conJId, unsent } = this;
    const begun = [...this.begun, [conJId, this.state.typed] as const].filter(([id]) => id !== "");
    const texts = Object.fromEntries(begun.filter(([, text]) => text !== ""));
    const isBegun = [...unsent, this.outbox.state.leaving].some((one) => one?.stTo === conJId) || conJId in texts;
    const to = isBegun ? conJId : "";
    return to !== "" || unsent.length > 0 || Object.keys(texts).length > 0 ? { to, texts, unsent } : null;
  }

  private get failed(): CImMsg[] {
    return this.mdl.tables.recent.flatMap(({ giMsgs }) => giMsgs).filter(({ bSendFailure }) => bSendFailure);
  }
  get failedFiles(): CImMsg[] {
    return this.failed.filter((one) => kindOf(one) !== "text");
  }

  private get unsent(): Draft["unsent"] {
    const all: Unsent[] = this.failed.filter((one) => kindOf(one) === "text");
    const { leaving } = this.outbox.state;
    if (leaving?.stBody) all.push(leaving);
    return all.map(({ stTo, stBody, stToken }, index) => {
      const before = all.slice(0, index).filter((one) => one.stTo === stTo && one.stBody === stBody).length;
      return { stTo, stBody, stToken, nShown: this.timesSent(stTo, stBody) + before };
    });
  }

  private timesSent(to: string, text: string): number {
    const isIt = ({ nFrom, bSendFailure, stBody }: CImMsg) => nFrom === this.userId && !bSendFailure && stBody === text;
    return this.mdl.GetConJMsgs(to).filter(isIt).length;
  }

  /**
   * Without what has arrived since. The texts of the conversation on the screen stand in its field again; those that nobody
   * sees now, and might forget there, can be tried again where they were written.
   */
  bringBack({ texts, unsent }: Draft, isOnScreen: boolean): void {
    const lost = unsent.filter(({ stTo, stBody, nShown }) => this.timesSent(stTo, stBody) <= nShown);
    const here = lost.filter(({ stTo }) => isOnScreen && stTo === this.conJId);
    for (const one of lost) if (!here.includes(one)) this.outbox.bringBack(one);
    const { [this.conJId]: text = "", ...others } = texts;
    for (const other of Object.entries(others)) this.begun.set(...other);
    const typed = [...here.map(({ stBody }) => escapeMarkup(stBody)), text, this.state.typed];
    this.state.typed = typed.filter((one) => one !== "").join("<br>");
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
