/*
 * Holds the state of the user card for UserCard.vue and refills it in place whenever another user
 * is shown. showUser sets the user and the first tab, chooseTab then switches tabs or hands the
 * tap to a module, and GoBack leaves through the callback that showUser has stored. The portrait
 * upload belongs to the logged-in user whichever card is open, so its result goes to the user data
 * and the main page, and to the card only if that is the user's own.
 */
import { computed, reactive } from "vue";
import { attachmentUrl } from "../../app/address.ts";
import { lpk } from "../../app/lpk.ts";
import { mainPage, type UserDetailArgs } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import type { PendingUpload } from "../../app/pending-uploads.ts";
import { registerAndRestoreInput } from "../../app/unsaved-input.ts";
import { listUserDetailButtons } from "../../app/user-buttons.ts";
import { uploadedRow } from "../../attachments/attachments.ts";
import { FileUpload, uploadUrl } from "../../attachments/file-upload.ts";
import { addAliases } from "../../core/aliases.ts";
import { markComponentRaw, type ViewPanel } from "../../ui/viewport.ts";
import UserCard from "./UserCard.vue";
import "vant/es/button/index.css";

/** Shows a user's card. For the logged-in user it also has the to-dos and the parts that modules add. */
export class UserDetailPanel implements ViewPanel {
  readonly name = "UserDetail"; // names this view in the page's address
  readonly component = markComponentRaw(UserCard);
  readonly state = reactive({ userId: 0, shownTabName: "card", canSendMessage: false, picture: "" });
  readonly moduleButtons = computed(listUserDetailButtons);
  readonly portraitUpload: FileUpload;
  private onBack: (() => void) | null = null;

  constructor() {
    this.portraitUpload = new FileUpload({
      camera: 1,
      picturesOnly: true,
      // This is a function because one upload object serves all cards, and the answer changes with
      // the user shown.
      mayChoose: () => this.isOwnCard,
      address: () => uploadUrl(`/KVB/LCore/User/ResetPortrait?uid=${models().getLoggedInUserMgr().GetLoginUserId()}`),
      sent: (response) => this.showPortrait(uploadedRow(response)[0]),
    });
    const { pendingUploads } = this.portraitUpload;
    // The callback reads the set anew at each call, so it reports the uploads that are pending at
    // that moment.
    const unsavedInput = registerAndRestoreInput<{ files?: PendingUpload[] }>("portrait", () =>
      pendingUploads.size > 0 ? { files: [...pendingUploads] } : {},
    );
    this.portraitUpload.resumeUploads(unsavedInput?.files);
  }

  get isOwnCard(): boolean {
    return this.state.userId === models().getLoggedInUserMgr().GetLoginUserId();
  }

  showUser({ nUserId, bShowSendMsgBtn = false, fnBack }: UserDetailArgs): void {
    // A missing callback overwrites the old one, too. Otherwise, the back button of this card
    // would run the callback of the card before it.
    this.onBack = fnBack ?? null;
    const userId = nUserId ?? models().getLoggedInUserMgr().GetLoginUserId();
    // An empty picture removes the address that showPortrait may have set, so that the user's own
    // new portrait doesn't stay on somebody else's card.
    Object.assign(this.state, { userId, canSendMessage: bShowSendMsgBtn, shownTabName: "card", picture: "" });
    // This must follow the assignment above, because isOwnCard compares the new userId. If several
    // parts are urgent, the first in the list wins.
    const urgentTab = this.isOwnCard && this.moduleButtons.value.find((part) => part.isUrgent?.());
    if (urgentTab) this.state.shownTabName = urgentTab.text;
  }

  chooseTab(text: string): void {
    const tab = this.moduleButtons.value.find((modulePart) => modulePart.text === text);
    // A part with a handler gets the tap and the shown tab stays as it is. A text without a
    // matching part, such as "card" when no module uses it, simply becomes the shown tab.
    tab?.tapped?.();
    if (tab?.handler) tab.handler(tab);
    else this.state.shownTabName = text;
  }

  get cardTexts(): { name: string; department: string; site: string } {
    const userMgr = models().GetUserMgr();
    const user = userMgr.GetMiniUser(this.state.userId);
    return {
      name: userMgr.GetUserNameById(this.state.userId, { bWithAlias: true }),
      department: user?.stDptPath || lpk("<None>"),
      site: user?.stSitePath || lpk("<None>"),
    };
  }

  /** Shows the user's own new portrait. When the upload has finished, another user's card may be open. */
  private showPortrait(id: string): void {
    const user = models().GetUserMgr().GetUserEntityById(models().getLoggedInUserMgr().GetLoginUserId());
    if (user) user.iBasic.stPortrait = id;
    if (this.isOwnCard) this.state.picture = attachmentUrl(id);
    mainPage()?.showPortrait(attachmentUrl(id));
  }

  GoBack(): void {
    // The callback is cleared before it runs. If it opens another card, showUser stores a new
    // callback, which clearing afterwards would delete.
    const goBack = this.onBack;
    this.onBack = null;
    if (goBack) goBack();
    else mainPage()?.showMainList();
  }
}

addAliases(UserDetailPanel, { SetValues: "showUser" });
