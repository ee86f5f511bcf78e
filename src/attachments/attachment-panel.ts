/** State of the list of attachments that `AttachmentsField` shows. */
import { reactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import { ShowInfo } from "../app/boxes.ts";
import { lpk, lpkMarkup } from "../app/lpk.ts";
import { withLoadMask } from "../app/page-ui.ts";
import { phone } from "../app/phone.ts";
import { addAliases } from "../core/aliases.ts";
import { FileUpload } from "./file-upload.ts";
import { type AttachmentRow, isAudio, makePhoneFileName, openAttachment } from "./show-attachment.ts";

export interface AttachmentActions {
  /** If this isn't set, no files can be added. */
  upload?: FileUpload;
  /** Removes a file on the server; false after a failure. */
  remove?(id: string): Promise<boolean>;
}

/**
 * Holds the reactive state that the view renders, and changes it as rows are shown, tapped or
 * removed. Rows are `[id, name, type]`, and `selected` and `playing` contain a row's id, or "" for
 * none.
 */
export class AttPanel {
  readonly state = reactive({ rows: [] as AttachmentRow[], selected: "", playing: "", canAdd: true, canRemove: false });
  readonly upload: FileUpload;
  private readonly attachmentActions: AttachmentActions;
  /** True after the tap on a sound, even while it is still being downloaded. */
  private mayBePlayingSound = false;

  /** Without actions the list is read-only. */
  constructor(actions: AttachmentActions = {}) {
    this.attachmentActions = actions;
    this.upload = actions.upload ?? new FileUpload();
    this.state.canAdd = actions.upload !== undefined;
  }

  showAttachments(rows: AttachmentRow[]): void {
    // Keeps a mark only if its row is still there: with `selected` "7" and new rows "7" and "8" it
    // stays "7"; with only "8" it becomes "".
    const idIfListed = (id: string) => (rows.some((row) => row[0] === id) ? id : "");
    const { selected, playing } = this.state;
    Object.assign(this.state, { rows, selected: idIfListed(selected), playing: idIfListed(playing) });
    if (rows.length === 0) this.state.canRemove = false;
  }

  ShowAddBtn(bShow: boolean): void {
    this.state.canAdd = bShow;
  }

  ShowRemoveBtn(bShow: boolean): void {
    // Keeps the rule that an empty list never offers removal, whatever the caller asks for.
    this.state.canRemove = bShow && this.state.rows.length > 0;
  }

  async selectAndOpen([id, name, type]: AttachmentRow): Promise<void> {
    this.state.selected = id;
    // Sounds are played only with a phone; without one they open like other files. That happens in
    // a later task, so the promise resolves before the file opens.
    if (phone() && isAudio(type)) await this.playSound([id, name, type]);
    else setTimeout(() => openAttachment({ stAttType: type, stAttId: id, fileName: name, bShowDot: false }));
  }

  private async playSound([id, name, type]: AttachmentRow): Promise<void> {
    const soundFile = { url: attachmentUrl(id), type, attId: id, fileName: makePhoneFileName(id, name) };
    // Set before the download starts, so that `stopSound` also works while the phone is still
    // loading the file.
    this.mayBePlayingSound = true;
    this.state.playing = "";
    const onPlayingChanged = (playing: string | null) => {
      this.state.playing = playing ?? "";
    };
    // A failure clears the playing mark and goes no further, so callers needn't handle a
    // rejection. The phone exists here, because `selectAndOpen` has checked it.
    await withLoadMask(phone()!.playOrPauseAudio(soundFile, onPlayingChanged)).catch(() => onPlayingChanged(null));
  }

  /** Stops the sound. Called when the user leaves the record. */
  stopSound(): void {
    // Makes repeated calls harmless: the phone is told to stop once per tap on a sound at most.
    if (!this.mayBePlayingSound) return;
    this.mayBePlayingSound = false;
    phone()?.stopAudio?.();
    this.state.playing = "";
  }

  async removeSelected(): Promise<void> {
    // Read before the server is asked, so that the row taken out afterwards is the one that was
    // deleted, even if the user taps another meanwhile.
    const selectedId = this.state.selected;
    if (selectedId === "") {
      ShowInfo(lpk("Remove"), lpkMarkup("att.choose"));
      return;
    }
    // Without a `remove` action the result is undefined, which counts as a failure: row and
    // selection stay, and the user can try again.
    if (!(await this.attachmentActions.remove?.(selectedId))) return;
    this.state.rows = this.state.rows.filter((row) => row[0] !== selectedId);
    this.state.selected = "";
    // Applies the rule for empty lists again, so the button disappears together with the last row.
    this.ShowRemoveBtn(this.state.canRemove);
  }
}

addAliases(AttPanel, { LoadAttData: "showAttachments" });
