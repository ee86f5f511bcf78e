import { computed, reactive } from "vue";
import { attachmentUrl } from "../../app/address.ts";
import { lpk } from "../../app/lpk.ts";
import { mainPage, type UserDetailArgs } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import type { PendingUpload } from "../../app/pending-uploads.ts";
import { registerUnsavedInput } from "../../app/unsaved-input.ts";
import { GetUserDetailTopBtn } from "../../app/user-buttons.ts";
import { uploadedRow } from "../../attachments/attachments.ts";
import { FileUpload, uploadUrl } from "../../attachments/file-upload.ts";
import { panelComponent, type ViewPanel } from "../../ui/viewport.ts";
import UserCard from "./UserCard.vue";
import "vant/es/button/index.css";

/** Shows a user's card. For the logged-in user it also has the to-dos and the parts that modules add. */
export class UserDetailPanel implements ViewPanel {
  readonly name = "UserDetail";
  readonly component = panelComponent(UserCard);
  readonly state = reactive({ userId: 0, shownPartName: "card", canSendMessage: false, picture: "" });
  readonly moduleParts = computed(GetUserDetailTopBtn);
  readonly portraitUpload: FileUpload;
  private onBack: (() => void) | null = null;

  constructor() {
    this.portraitUpload = new FileUpload({
      camera: 1,
      picturesOnly: true,
      mayChoose: () => this.isOwnCard,
      address: () => uploadUrl(`/KVB/LCore/User/ResetPortrait?uid=${models().GetAppMgr().GetLoginUserId()}`),
      sent: (response) => this.showPortrait(uploadedRow(response)[0]),
    });
    const { pendingUploads } = this.portraitUpload;
    const unsavedInput = registerUnsavedInput<{ files?: PendingUpload[] }>("portrait", () =>
      pendingUploads.size > 0 ? { files: [...pendingUploads] } : {},
    );
    this.portraitUpload.resumeUploads(unsavedInput?.files);
  }

  get isOwnCard(): boolean {
    return this.state.userId === models().GetAppMgr().GetLoginUserId();
  }

  SetValues({ nUserId, bShowSendMsgBtn = false, fnBack }: UserDetailArgs): void {
    this.onBack = fnBack ?? null;
    const userId = nUserId ?? models().GetAppMgr().GetLoginUserId();
    Object.assign(this.state, { userId, canSendMessage: bShowSendMsgBtn, shownPartName: "card", picture: "" });
    const urgentPart = this.isOwnCard && this.moduleParts.value.find((part) => part.isUrgent?.());
    if (urgentPart) this.state.shownPartName = urgentPart.text;
  }

  choosePart(text: string): void {
    const part = this.moduleParts.value.find((modulePart) => modulePart.text === text);
    part?.tapped?.();
    if (part?.handler) part.handler(part);
    else this.state.shownPartName = text;
  }

  get userFacts(): { name: string; department: string; site: string } {
    const userMgr = models().GetUserMgr();
    const user = userMgr.GetMiniUserById(this.state.userId);
    return {
      name: userMgr.GetUserNameById(this.state.userId, { bWithAlias: true }),
      department: user?.stDptPath || lpk("<None>"),
      site: user?.stSitePath || lpk("<None>"),
    };
  }

  /** Shows the user's own new portrait. When the upload has finished, another user's card may be open. */
  private showPortrait(id: string): void {
    const user = models().GetUserMgr().GetUserEntityById(models().GetAppMgr().GetLoginUserId());
    if (user) user.iBasic.stPortrait = id;
    if (this.isOwnCard) this.state.picture = attachmentUrl(id);
    mainPage()?.showPortrait(attachmentUrl(id));
  }

  GoBack(): void {
    const goBack = this.onBack;
    this.onBack = null;
    if (goBack) goBack();
    else mainPage()?.ActiveMain();
  }
}
