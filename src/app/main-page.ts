/** Access to the main page for lower layers. `mainPage()` is null on other pages. */
import type { MainApp } from "../shell/main/main-app.ts";

export interface UserDetailArgs {
  nUserId?: number;
  bShowSendMsgBtn?: boolean;
  fnBack?: () => void;
  bOnlyActivePanel?: boolean;
}

let currentMainPage: MainApp | null = null;
export const mainPage = (): MainApp | null => currentMainPage;
export const setMainPage = (newPage: MainApp): void => {
  currentMainPage = newPage;
};
