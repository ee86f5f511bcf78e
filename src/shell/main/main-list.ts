/** The main page: greeting, to-do count and the list of what this user may see. */
import { reactive } from "vue";
import { logOutOfInput } from "../../app/begun.ts";
import { confirmed } from "../../app/boxes.ts";
import { GetInitMainViewCb, GetMainNavListClickCb, GetTitle, type MainListItem } from "../../app/context.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { screens } from "../../app/screens.ts";
import { underWay } from "../../app/under-way.ts";
import { guarded, rethrowLater } from "../../core/rethrow.ts";
import { isOwnSession } from "../../net/page-account.ts";
import { patience } from "../../net/patience.ts";
import { forgetLogin } from "../../net/saved-login.ts";
import { useSession } from "../../net/session.ts";
import { layers } from "../../ui/layers.ts";
import { type CardPanel, panelComponent } from "../../ui/viewport.ts";
import { removeFiles } from "./input-keeper.ts";
import MainList from "./MainList.vue";

const ownRows = (): MainListItem[] => [
  ["idListIMsgItem", lpk("Instant Messager"), "", 1000, "icon-imsg icon-gonggao", "#instmsg."],
  ["idListRequestAndApproval", lpk("Request and Approval"), "", 2000, "icon-req icon-shenqing", "#req_apv."],
];

/** What business modules add. Asked before their tasks run, which may rely on that, and may still add to the list. */
export function rowsOfModules(): MainListItem[] {
  const rows: MainListItem[] = [];
  for (const add of GetInitMainViewCb()) guarded(() => add({ ggstMainListData: rows }));
  return rows;
}

/** In letters; a Chinese character takes the room of almost two. */
const lengthOf = (text: string): number =>
  [...text].reduce((length, letter) => length + (letter > "\u2e7f" ? 1.75 : 1), 0);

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
    else for (const run of GetMainNavListClickCb()) guarded(() => run(id));
  }

  /** From here on nothing of the page is kept, and any refused request may end it. */
  private readonly endSession = (): Promise<void> => {
    logOutOfInput(this.userId);
    void models().GetAppMgr().Logout();
    return removeFiles().catch(rethrowLater);
  };

  async logOut(): Promise<void> {
    const lost = guarded(this.unsent) ?? [];
    const warning = lost.length > 0 ? ["", lpk("mob.This would be lost:"), ...lost] : [];
    if (!(await confirmed(lpk("dlg.logout"), [lpk("dlg.logout", null, 1), ...warning].join("\n")))) return;
    const mask = {};
    screens.loadMask.Show(mask);
    // first: nobody gets in again, though the page may end before the rest is done
    await forgetLogin();
    window.addEventListener("pagehide", this.endSession);
    // what was tapped before arrives in this user's name; only files move for longer, and the question has named them
    await underWay.settled(patience.milliseconds);
    window.removeEventListener("pagehide", this.endSession);
    if (layers.isOpen("ShowError")) {
      // or it has failed, and its author stays to read why
      screens.loadMask.Hide(mask);
      return;
    }
    await this.endSession();
    // the server ends the session that the cookie names; one that is out of reach keeps nobody waiting
    await underWay.settled(2000);
    // also when the request is lost, nobody comes back in with this session; another tab may have begun one of its own
    if (isOwnSession()) await useSession("");
    screens.goToLogin();
  }
}
