import { type ExtInfoTranslator, type Hook, hooks, type WftTypeEntry } from "../app/hook-registry.ts";
import { fill, lpk } from "../app/lpk.ts";
import { type Message, post } from "../app/messages.ts";
import { models } from "../app/models.ts";
import { readColumns } from "../core/record.ts";
import { guarded } from "../core/rethrow.ts";
import { CContainerStatus } from "../ui/container-status.ts";
import { type Options, onMessage } from "./message-processor.ts";
import { TranslateApprovePath, TranslateApprovePathScope } from "./model/approve-path.ts";
import { todoContent } from "./model/records.ts";
import type { CWorkFlow } from "./model/workflow.ts";

const typeOf = (options: Options): number => Number(options.nWft);

/** Messages that begin with "WFS/": types of requests and their forms. */
export class CWfsCtl {
  TranslateApprovePath = TranslateApprovePath;
  TranslateApprovePathScope = TranslateApprovePathScope;

  constructor() {
    const hasType = ({ options }: Message) => options?.nWft;
    const isInner = ({ options }: Message) => options?.bInnerExt;
    onMessage(
      "WFS/AddWft",
      (entry) => hooks.AddWfsType(entry as unknown as WftTypeEntry),
      ({ iOption }) => iOption,
      "iOption",
    );
    onMessage("WFS/AddWftFormDef", (o, callback) => hooks.AddWfsTypeRenderFormCallback(typeOf(o), callback), isInner);
    onMessage("WFS/AddWftTransExtInfo", (o) => hooks.AddWftExtInfoTransObj(o as unknown as ExtInfoTranslator), isInner);
    onMessage("WFS/AddCanNotCreateWft", (o) => hooks.AddCanNotCreateWft(typeOf(o)), hasType);
    onMessage("WFS/AddCanNotRefuseWft", (o) => hooks.AddCanNotRefuseWft(typeOf(o)), hasType);
    onMessage("WFS/AddCanNotOkWftOnceTime", (o) => hooks.AddCanNotOkOnceTimeWft(typeOf(o)), hasType);
    onMessage("WFS/AddCanNotRefuseWftOnceTime", (o) => hooks.AddCanNotRefuseOnceTimeWft(typeOf(o)), hasType);
    const isTree = (message: Message) => message.callback && isInner(message);
    onMessage("WFS/AddWftTreeDef", (_, callback) => hooks.AddWfsTypeTreeDef(callback), isTree);
  }
}

const todoTexts: Record<number, string> = {
  1: "One {User}'s {WFS} request is waiting for approve",
  2: "{WFS} request has been rejected",
  3: "One {WFS} request is waiting for submit",
  4: "{WFS} request has been revoked",
};

/** Messages that begin with "WorkFlow/": what happens around a request. */
export class CWorkflowCtl {
  /** Opens a request; the panel may still be on its way. Back leads to its lists, or to where the user was. */
  openRequest: (id: string, bReturn?: boolean) => void = () => {};
  /** The views of business modules have come, and their request types with them. */
  typesLoaded: Promise<void> = Promise.resolve();
  /** Views that got lost on their way are asked for again; `false` when one still doesn't come. */
  loadLostTypes: () => Promise<boolean> = async () => true;
  private readonly panelStatus = new CContainerStatus();
  private readonly revocable = new Map<number, () => boolean>();

  /** Whoever wants to show the panel waits for it here. */
  GetContainerStatus = (): CContainerStatus => this.panelStatus;

  RegistWftEntityIsCanRevoke(type: number, test: () => boolean): void {
    this.revocable.set(type, test);
  }
  GetCurWftEntityIsCanRevoke = (): boolean =>
    this.revocable.get(models().GetWorkFlowMgr().GetCurWf().nSchemeType)?.() ?? true;

  constructor() {
    const hasCallback = ({ callback }: Message) => callback;
    const addHook = (name: string, store: (type: number, hook: Hook) => void) =>
      onMessage(name, (o, callback) => store(typeOf(o), callback!), hasCallback);
    onMessage(
      "WorkFlow/AddWftEvent",
      (o, callback) => hooks.AddWftEventCb(typeOf(o), String(o.stEventName), callback!),
      hasCallback,
    );
    addHook("WorkFlow/WftCreateFromModel", hooks.AddEditWfeFromModelCallback);
    addHook("WorkFlow/WftCreateFromModelOnlyCopyData", hooks.AddEditWfeFromModelOnlyCopyDataCallback);
    const buttons = ({ iOption }: Message) => iOption?.mixButtons;
    onMessage("WorkFlow/AddButtons", (o) => hooks.AddEditWfeExtButtons(o.mixButtons), buttons, "iOption");
    const addFormHook = (name: string, store: (type: number, hook: Hook) => void) =>
      onMessage(
        name,
        (o) => store(Number(o.nWftType), o.callback as Hook),
        ({ iOption }) => iOption?.nWftType,
        "iOption",
      );
    addFormHook("WorkFlow/GetApplicantForm", hooks.AddEditWfeGetApplicantFormCallBack);
    addFormHook("WorkFlow/GetApproveForm", hooks.AddEditWfeGetApproveFormCallBack);
    onMessage(
      "User/EditWinBeforeLoaded",
      (o, callback) => {
        hooks.AddBeforeEditWorkFlowCallBack(callback);
        if (o.gLoadJsUrls) hooks.AddEditWorkFlowLoadBModJs(o.gLoadJsUrls);
      },
      () => true,
    );
    const todoText = (id: string) => this.todoText(id);
    post({ type: "Todo/TodoListShow", callback: todoText, options: { nType: 1 } });
    post({ type: "IMsg/IMsgShow", callback: replyText, options: { stType: "WF/Diz" } });
  }

  RegistWfeTodoCauseByTrans(): void {
    const options = { nType: 1, stTitle: lpk("Request and Approval") };
    post({ type: "Todo/TodoListItemClick", callback: (id: string) => this.EditWfeByTodoTaskId(id), options });
  }

  private todoText(id: string): string {
    const todo = models().GetTodoMgr().GetTodoById(id);
    if (!todo) return "";
    const { nCause, nScheme } = readColumns(todoContent, todo.cfgContent);
    const User = models().GetUserMgr().GetUserNameById(todo.nTarget);
    const text = todoTexts[nCause];
    return text ? fill(lpk(text), { User, WFS: models().GetWFSMgr().GetNameById(nScheme) }) : "";
  }

  EditWfeByTodoTaskId(id: string): void {
    const todo = models().GetTodoMgr().GetTodoById(id);
    if (todo) this.openRequest(readColumns(todoContent, todo.cfgContent).stRequest, true);
  }

  /** For pages on a computer: a phone opens requests in its panel. */
  EditWorkFlow(): void {}

  /** Reads the request again: when it is at its end, its type hears of it, with the form that was sent. */
  async ExeOnFinishedCallBack(id: string, type: number, form?: object): Promise<CWorkFlow | null> {
    const answer = await models().GetWorkFlowMgr().LoadEntityById(id);
    if (!answer.bOk) return null;
    const bIsApprove = answer.value.SelectStateIsApproved();
    if (bIsApprove || answer.value.SelectStateIsRejected()) {
      guarded(() => hooks.GetEventCb(type, "OnFinished")?.call(this, { bIsApprove }, form));
    }
    return answer.value;
  }
}

/** Somebody has answered in the discussion of a request. */
function replyText(id: string): string {
  const message = models().GetInstantMessageMgr?.().GetMsgEntityById(id);
  const scheme = message?.cfgArgs.ReadDWord("", "WfScheme") ?? 0;
  const WFS = models().GetWFSMgr().GetNameById(scheme);
  return fill(lpk("mob.I just replied to you in discussion forums of {WFS}"), { WFS });
}
