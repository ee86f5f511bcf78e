/** The to-dos of the user: their list, their number on the main page, and notifications of new ones. */

import { showFailure } from "../app/boxes.ts";
import { moduleHooks } from "../app/hook-registry.ts";
import { lpk } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { models } from "../app/models.ts";
import { NotificationType, raiseNotification } from "../app/notifications.ts";
import { phone } from "../app/phone.ts";
import { refreshWithRetry } from "../app/retry.ts";
import { RegistUserDetailTopBtn } from "../app/user-buttons.ts";
import { CConfig } from "../core/config.ts";
import { makeTextWithAllNames } from "../model/name-loads.ts";
import type { Result } from "../model/service.ts";
import { PageList, type PageSource } from "../ui/page-list.ts";
import { PlaySound } from "../ui/sound.ts";
import type { TodoListRow } from "./model/todo-mgr.ts";
import TodoListView from "./TodoListView.vue";

const maxShownTodoCount = 20;

/** Runs at the first call, and ignores further calls within the same task. */
function limitToOncePerTask(run: () => void): () => void {
  let hasRun = false;
  return () => {
    if (hasRun) return;
    hasRun = true;
    queueMicrotask(() => {
      hasRun = false;
    });
    run();
  };
}

/** Loads the name of the person whom a to-do is about, if that person is newer than the page. */
const loadNameOfTodoPerson = (id: string): Promise<string> =>
  models()
    .GetUserMgr()
    .fetchName(models().GetTodoMgr().GetTodoById(id)?.nTarget ?? 0);

export class CTodoTaskCtl {
  readonly list = new PageList<TodoListRow>({
    load: (page) => this.loadPage(page),
    id: ({ stId }) => stId,
    failed: (result) => showFailure("err.todo.loadlist", result),
  });

  private loadingPageCount = 0;
  // once for all events of a response, because after a long absence it may have many
  private readonly refreshRequestLists = limitToOncePerTask(() => mainPage()?.onRequestsChangedOnServer());
  private readonly scheduleTodoCountReload = limitToOncePerTask(() =>
    queueMicrotask(() => void this.reloadTodoCount()),
  );

  constructor() {
    const pushedEventMgr = models().getServerEventMgr();
    pushedEventMgr.setEventCallback({ stKey: "Todo.Add", fnCallback: (event) => this.onTodoAddedOnServer(event) });
    pushedEventMgr.setEventCallback({ stKey: "Todo.Remove", fnCallback: (event) => this.onTodoRemovedOnServer(event) });
    pushedEventMgr.addLostEventsListener(() => {
      mainPage()?.refreshRequests();
      this.list.invalidate();
      this.scheduleTodoCountReload();
    });
  }

  /** Adds a button for the list of to-dos. If there are any, the card opens with their list. */
  addTodoButtonToUserCard(): void {
    if (!models().getLoggedInUserMgr().CanShowWin("#todo.")) return;
    RegistUserDetailTopBtn({
      nTag: 2000,
      text: lpk("mob.Todo"),
      component: TodoListView,
      props: { todos: this },
      isUrgent: () => models().GetTodoMgr().GetTodoTaskCount() > 0,
    });
  }

  private async loadPage(page: Parameters<PageSource<TodoListRow>["load"]>[0]): Promise<Result<TodoListRow[]>> {
    this.loadingPageCount += 1;
    const pageResult = await models().GetTodoMgr().RetriveList(page);
    for (const { stId } of pageResult.bOk ? pageResult.value : []) void loadNameOfTodoPerson(stId);
    this.loadingPageCount -= 1;
    this.UpdateMainPanelTodoCount();
    return pageResult;
  }

  /**
   * Loads the count again, because it may have included the pushed change already. Marks the list as stale if a page is in
   * flight, because that page may lack the change.
   */
  private refreshAfterPushedChange(): void {
    if (this.loadingPageCount > 0) this.list.invalidate();
    this.scheduleTodoCountReload();
  }

  private readonly reloadTodoCount = refreshWithRetry(async () => {
    const countResult = await models().GetTodoMgr().loadTodoCount();
    this.UpdateMainPanelTodoCount();
    return countResult;
  });

  onTodoAddedOnServer([, payload]: readonly (string | undefined)[]): void {
    const todoTree = new CConfig();
    todoTree.fillFromIni(payload ?? "");
    const todoMgr = models().GetTodoMgr();
    const isAlreadyListed = this.list.rows.some(({ stId }) => stId === todoTree.ReadQWord("", "ID"));
    const todo = todoMgr.storeTodoFromServer(todoTree);
    if (!isAlreadyListed) todoMgr.incrementTodoCount();
    this.AddTodoListItem(todo);
    if (todo.stType === 1) this.refreshRequestLists();
    this.UpdateMainPanelTodoCount();
    this.refreshAfterPushedChange();
    void loadNameOfTodoPerson(todo.stId);
    if (phone()) this.notifyUser(todo, todoTree.ReadQWord("Content", "WfID"));
  }

  AddTodoListItem = (todo: TodoListRow): void => this.list.prepend(todo);
  RemoveTodoListItem = (id: string): void => this.list.remove(id);

  private notifyUser({ stId, stType }: TodoListRow, request: string): void {
    PlaySound();
    const makeCountText = (COUNT: number) => lpk("{COUNT} pending todo tasks", { COUNT });
    if (stType !== 1) {
      raiseNotification(NotificationType.TODO, "", makeCountText);
      return;
    }
    const makeNotificationText = async (count: number) =>
      (await makeTextWithAllNames(() => moduleHooks.todoTextOf(stType, stId))) || makeCountText(count);
    raiseNotification(NotificationType.WORKFLOW, "", makeNotificationText, request);
  }

  onTodoRemovedOnServer([, id = ""]: readonly (string | undefined)[]): void {
    models().GetTodoMgr().decrementTodoCount();
    this.refreshRequestLists();
    this.RemoveTodoListItem(id);
    this.UpdateMainPanelTodoCount();
    this.refreshAfterPushedChange();
  }

  /** Shows the number of to-dos on the main page. */
  UpdateMainPanelTodoCount(): void {
    const count = models().GetTodoMgr().GetTodoTaskCount();
    const isCountShown = count > 0 && models().getLoggedInUserMgr().CanShowWin("#todo.");
    const countText = count > maxShownTodoCount ? `${maxShownTodoCount}+` : String(count);
    mainPage()?.showTodoCount(isCountShown ? countText : "");
  }

  /** Returns how many to-dos a page of the list has. */
  GetPageSize(): number {
    const userSettingsMgr = models().getUserSettingsMgr();
    return (
      userSettingsMgr.getNumericClientSetting("Base\\TodoTasks", "SortGrdHeader_PageSize") ||
      userSettingsMgr.GetDefaultItemsPerPage()
    );
  }

  /** The title that was registered for the type of the to-do. */
  typeTitleOf = (type: number): string => moduleHooks.getTodoTitlesByType()[type] || lpk("<Invalid>");

  openTodo({ stId, stType }: Pick<TodoListRow, "stId" | "stType">): void {
    moduleHooks.openTodoEditor(stType, stId);
  }
}
