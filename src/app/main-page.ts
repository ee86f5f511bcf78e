/** What other layers ask of the main page. */
export interface MainPage {
  ActiveMain(): void;
  /** The conversations, or one of them: a user's or a group's. */
  ActiveMsgPnl(stConJId?: string): void;
  ActiveWorkFlowPnl(): void;
  IsMsgPlnActive(): boolean;
  UpdateWorkFlow(bCancelNotification?: boolean): void;
  /** News of requests may have been lost: their lists are read anew, and what a notification has told still holds. */
  renewRequests(): void;
  MakeSureHideUnReadMsg(): void;
  MarkHaveNewMsgTip(bNew: boolean): void;
  /** A dot at a row of the main list: there is something that the user hasn't seen. */
  markRow(id: string, hasNews: boolean): void;
  showTodoCount(text: string): void;
  showPortrait(address: string): void;
  showUser(args?: UserDetailArgs): void;
}

export interface UserDetailArgs {
  nUserId?: number;
  bShowSendMsgBtn?: boolean;
  fnBack?: () => void;
  bOnlyActivePanel?: boolean;
}

let page: MainPage | null = null;
export const mainPage = (): MainPage | null => page;
export const setMainPage = (newPage: MainPage): void => {
  page = newPage;
};
