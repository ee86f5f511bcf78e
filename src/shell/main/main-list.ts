/** The main page: greeting, to-do count and the list of what this user may see. */
import { reactive } from "vue";
import { logOutOfInput } from "../../app/begun.ts";
import { confirmed } from "../../app/boxes.ts";
import { GetInitMainViewCb, GetMainNavListClickCb, GetTitle, type MainListItem } from "../../app/context.ts";
import { inFlight } from "../../app/in-flight.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { removePendingUploads } from "../../app/pending-uploads.ts";
import { screens } from "../../app/screens.ts";
import { pause } from "../../core/pause.ts";
import { runSafely } from "../../core/rethrow.ts";
import { once } from "../../core/shared-work.ts";
import { isOwnSession } from "../../net/page-account.ts";
import { forgetLogin } from "../../net/saved-login.ts";
import { useSession } from "../../net/session.ts";
import { layers } from "../../ui/layers.ts";
import { type CardPanel, panelComponent } from "../../ui/viewport.ts";
import MainList from "./MainList.vue";

const ownRows = (): MainListItem[] => [
  ["idListIMsgItem", lpk("Instant Messager"), "", 1000, "icon-imsg icon-gonggao", "#instmsg."],
  ["idListRequestAndApproval", lpk("Request and Approval"), "", 2000, "icon-req icon-shenqing", "#req_apv."],
];

/** What business modules add. Asked before their tasks run, which may rely on that, and may still add to the list. */
export function rowsOfModules(): MainListItem[] {
  const rows: MainListItem[] = [];
  for (const add of GetInitMainViewCb()) runSafely(() => add({ ggstMainListData: rows }));
  return rows;
}

/** In letters; a Chinese character takes the room of almost two. */
const lengthOf = (text: string): number =>
  [...text].reduce((length, letter) => length + (letter > "\u2e7f" ? 1.75 : 1), 0);

/** Whoever has logged out waits no longer for what is still being sent. */
const longestWait = 5000;

/** The page shows on, and can't be used any more. Done when its user goes back: they don't want to wait. */
const coverPage = (): Promise<void> =>
  new Promise((close) => {
    screens.loadMask.Show();
    const element = () => document.querySelector<HTMLElement>(".loading-w");
    layers.open({ kind: "news", name: "Waiting", element, close, isOpen: () => true });
  });

export class MainPanel implements CardPanel {
  readonly name = "Main";
  readonly component = panelComponent(MainList);
  /** `news` has the ids of the rows with something new. */
  readonly state = reactive({
    rows: [] as MainListItem[],
    todoCount: "",
    news: new Set<string>(),
    portrait: "",
  });
  readonly title = GetTitle();
  readonly userId = models().GetAppMgr().GetLoginUserId();
  /** What logging out takes away, in words. */
  unsent = (): string[] => [];
  private readonly taps: Record<string, () => void>;

  constructor(taps: Record<string, () => void>) {
    this.taps = taps;
  }

  get userName(): string {
    return models().GetUserMgr().GetUserNameById(this.userId, { bWithAlias: true });
  }

  get greeting(): string {
    return lpk("mob.Hello, {UserName}", { UserName: this.userName });
  }

  get greetingLength(): number {
    return lengthOf(this.greeting);
  }

  /** Rows of one order stay as they were added: modules first, in the order of their loading. */
  fillRows(rows: readonly MainListItem[]): void {
    const mgr = models().GetAppMgr();
    const shown = [...rows, ...ownRows()].filter(([, , , , , right]) => mgr.CanShowWin(right));
    this.state.rows = shown.sort((a, b) => a[3] - b[3]);
  }

  tap(id: string): void {
    const own = this.taps[id];
    if (own) own();
    else for (const run of GetMainNavListClickCb()) runSafely(() => run(id));
  }

  async logOut(): Promise<void> {
    const lost = runSafely(this.unsent) ?? [];
    const warning = lost.length > 0 ? ["", lpk("mob.This would be lost:"), ...lost] : [];
    if (!(await confirmed(lpk("dlg.logout"), [lpk("dlg.logout", null, 1), ...warning].join("\n")))) return;
    const back = coverPage();
    // first: nobody gets in again, though the page may end before the rest is done
    await forgetLogin();
    const leave = once(() => this.leave());
    // a phone may never come back to a page that is out of sight
    for (const event of ["pagehide", "visibilitychange"]) window.addEventListener(event, leave);
    // what was tapped before arrives in this user's name
    await Promise.race([inFlight.whenDone(longestWait), back]);
    await leave();
  }

  /** From here on nothing of the page is kept, and any refused request may end it. */
  private async leave(): Promise<void> {
    logOutOfInput(this.userId);
    const end = [models().GetAppMgr().Logout(), removePendingUploads(this.userId)];
    // the server ends the session that the cookie names; one that is out of reach keeps nobody waiting
    await Promise.race([Promise.allSettled(end), pause(2000)]);
    // also when the request is lost, nobody comes back in with this session; another tab may have begun one of its own
    if (isOwnSession()) await useSession("");
    screens.goToLogin();
  }
}
