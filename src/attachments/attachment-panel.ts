/** State of the list of attachments that `AttachmentsField` shows. */
import { reactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import { ShowInfo } from "../app/boxes.ts";
import { lpk, lpkMarkup } from "../app/lpk.ts";
import { phone } from "../app/phone.ts";
import { withLoadMask } from "../app/screens.ts";
import { FileUpload } from "./file-upload.ts";
import { type AttachmentRow, fileNameOnPhone, isAudio, ShowAttDetail } from "./show-attachment.ts";

export interface AttachmentOwner {
  /** If this isn't set, no files can be added. */
  upload?: FileUpload;
  /** Removes a file on the server; false after a failure. */
  remove?(id: string): Promise<boolean>;
}

export class AttPanel {
  readonly state = reactive({ rows: [] as AttachmentRow[], selected: "", playing: "", canAdd: true, canRemove: false });
  readonly upload: FileUpload;
  private readonly owner: AttachmentOwner;
  /** True after the tap on a sound, even while it is still being downloaded. */
  private hasSound = false;

  /** Without an owner the list is read-only. */
  constructor(owner: AttachmentOwner = {}) {
    this.owner = owner;
    this.upload = owner.upload ?? new FileUpload();
    this.state.canAdd = owner.upload !== undefined;
  }

  LoadAttData(rows: AttachmentRow[]): void {
    const ifListed = (id: string) => (rows.some((row) => row[0] === id) ? id : "");
    const { selected, playing } = this.state;
    Object.assign(this.state, { rows, selected: ifListed(selected), playing: ifListed(playing) });
    if (rows.length === 0) this.state.canRemove = false;
  }

  ShowAddBtn(bShow: boolean): void {
    this.state.canAdd = bShow;
  }

  ShowRemoveBtn(bShow: boolean): void {
    this.state.canRemove = bShow && this.state.rows.length > 0;
  }

  async tap([id, name, type]: AttachmentRow): Promise<void> {
    this.state.selected = id;
    if (phone() && isAudio(type)) await this.play([id, name, type]);
    else setTimeout(() => ShowAttDetail({ stAttType: type, stAttId: id, fileName: name, bShowDot: false }));
  }

  private async play([id, name, type]: AttachmentRow): Promise<void> {
    const file = { url: attachmentUrl(id), type, attId: id, fileName: fileNameOnPhone(id, name) };
    this.hasSound = true;
    this.state.playing = "";
    const changed = (playing: string | null) => {
      this.state.playing = playing ?? "";
    };
    await withLoadMask(phone()!.playAudio(file, changed)).catch(() => changed(null));
  }

  /** Stops the sound. Called when the user leaves the record. */
  stop(): void {
    if (!this.hasSound) return;
    this.hasSound = false;
    phone()?.stopAudio?.();
    this.state.playing = "";
  }

  async removeSelected(): Promise<void> {
    const id = this.state.selected;
    if (id === "") {
      ShowInfo(lpk("Remove"), lpkMarkup("att.choose"));
      return;
    }
    if (!(await this.owner.remove?.(id))) return;
    this.state.rows = this.state.rows.filter((row) => row[0] !== id);
    this.state.selected = "";
    this.ShowRemoveBtn(this.state.canRemove);
  }
}
