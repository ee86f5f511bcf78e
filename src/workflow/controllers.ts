import { moduleHooks } from "../app/hook-registry.ts";
import { fillPlaceholders, lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { readColumns } from "../core/record.ts";
import { runSafely } from "../core/rethrow.ts";
import { userNameOf } from "../model/user-names.ts";
import { CContainerStatus } from "../ui/container-status.ts";
import type { LiveForm } from "./forms/live-form.ts";
import { requestTodoContentColumns } from "./model/records.ts";
import type { CWorkFlow } from "./model/workflow.ts";

const todoTextKeysByCause: Record<number, string> = {
  1: "One {User}'s {WFS} request is waiting for approve",
  2: "{WFS} request has been rejected",
  3: "One {WFS} request is waiting for submit",
  4: "{WFS} request has been revoked",
};

/** Connects requests with to-dos, with chat messages, and with the modules that register request types. */
export class CWorkflowCtl {
  /** Opens a request when the request panel has loaded. "Back" leads to the lists, or with `bReturn` to the previous view. */
  openRequest: (id: string, bReturn?: boolean) => void = () => {};
  /** Resolves when the view scripts of all business modules have loaded. These scripts register the request types. */
  requestTypesLoadPromise: Promise<void> = Promise.resolve();
  /** Loads view scripts again that have failed to load. Resolves to false if one fails again. */
  loadMissingRequestTypes: () => Promise<boolean> = async () => true;
  private readonly requestPanelLoadingStatus = new CContainerStatus();

  getRequestPanelLoadingStatus = (): CContainerStatus => this.requestPanelLoadingStatus;

  constructor() {
    moduleHooks.addTodoTextHook(1, (id) => this.makeTodoText(id));
    moduleHooks.addMessageTextHook("WF/Diz", makeDiscussionReplyText);
  }

  /** Lets a tap on a to-do of type 1 open its request. */
  registerRequestTodoType(): void {
    moduleHooks.addTodoEditor(1, (id) => this.openRequestOfTodo(id), lpk("Request and Approval"));
  }

  private makeTodoText(id: string): string {
    const todo = models().GetTodoMgr().GetTodoById(id);
    if (!todo) return "";
    const { nCause, nScheme } = readColumns(requestTodoContentColumns, todo.cfgContent);
    const textKey = todoTextKeysByCause[nCause];
    const placeholderValues = { User: userNameOf(todo.nTarget), WFS: models().GetWFSMgr().GetNameById(nScheme) };
    return textKey ? fillPlaceholders(lpk(textKey), placeholderValues) : "";
  }

  openRequestOfTodo(id: string): void {
    const todo = models().GetTodoMgr().GetTodoById(id);
    if (todo) this.openRequest(readColumns(requestTodoContentColumns, todo.cfgContent).stRequest, true);
  }

  /** Loads the request again. If it was approved or rejected, the type's "OnFinished" hook runs. */
  async reloadRequestAndRunFinishedHook(id: string, type: number, form?: LiveForm): Promise<CWorkFlow | null> {
    const loadResult = await models().GetWorkFlowMgr().LoadEntityById(id);
    if (!loadResult.bOk) return null;
    const bIsApprove = loadResult.value.isApproved();
    if (bIsApprove || loadResult.value.isRejected()) {
      runSafely(() => moduleHooks.getActionHook(type, "OnFinished")?.call(this, { bIsApprove }, form));
    }
    return loadResult.value;
  }
}

/** The text of a message about a new comment on a request. */
function makeDiscussionReplyText(id: string): string {
  const chatMessage = models().GetInstantMessageMgr?.().GetMsgEntityById(id);
  const schemeId = chatMessage?.cfgArgs.ReadDWord("", "WfScheme") ?? 0;
  const schemeName = models().GetWFSMgr().GetNameById(schemeId);
  return fillPlaceholders(lpk("mob.I just replied to you in discussion forums of {WFS}"), { WFS: schemeName });
}
