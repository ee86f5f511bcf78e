/** What belongs to a request beside its form: attachments and discussion. */
import { showFailure } from "../../app/boxes.ts";
import { AttPanel } from "../../discussion/attachments.ts";
import { CDiscussEditor } from "../../discussion/discuss-editor.ts";
import { threadCalls } from "../../discussion/thread-calls.ts";
import { peopleOf } from "./request-facts.ts";
import type { RequestPanel } from "./request-panel.ts";

/**
 * One instance serves one request after another: the callbacks read panel.iCurWf when they run,
 * and show() must follow each change of request.
 */
export class RequestExtras {
  readonly attachments: AttPanel;
  readonly thread: CDiscussEditor;
  private readonly panel: RequestPanel;
  private hasThread = false;

  constructor(panel: RequestPanel) {
    this.panel = panel;
    this.attachments = new AttPanel({
      fnBeforeChangeCb: async (upload, queue) => {
        // Kept before the wait, so the file goes to the request it was added to even if another
        // one is opened meanwhile.
        const request = panel.iCurWf;
        if (!(await panel.ensureCreated())) return;
        // A new request has no id until ensureCreated has succeeded, so the address can't be built
        // earlier. If creation fails, the queue doesn't go on.
        upload.SetUrl(`/KVB/GEN/WFE/ATT/AddTo?wf_id=${request.stId}`);
        queue.GoNext();
      },
      fnSendFileSuccess: ({ result, stUrl }) => {
        // The "&" ends the id: without it, request 12 would also accept an answer for wf_id=123.
        if (!stUrl.includes(`wf_id=${panel.iCurWf.stId}&`)) return; // another request is open by now
        panel.mdlWorkFlow.SetAddAttInfo(result.result);
        this.showAttachments(true);
      },
      fnRemoveCb: (id, removed) => void this.remove(id, removed),
    });
    this.thread = new CDiscussEditor({ owner: panel, fnGetDefaultAutoCmpData: () => peopleOf(panel.iCurWf) });
  }

  /** Another request is open now. */
  show(canEdit: boolean): void {
    this.hasThread = false;
    this.showAttachments(canEdit);
  }

  private showAttachments(canEdit: boolean): void {
    const rows = this.panel.iCurWf.GetAttInfo();
    this.attachments.LoadAttData(rows);
    this.attachments.ShowAddBtn(canEdit);
    this.attachments.ShowRemoveBtn(canEdit);
    // An editor needs the area even with no files, to add the first one; a reader sees it only if
    // there are rows.
    this.panel.state.showsAttachments = canEdit || rows.length > 0;
  }

  private async remove(nAttID: string, removed: () => void): Promise<void> {
    const { iCurWf, mdlWorkFlow } = this.panel;
    const answer = await mdlWorkFlow.DelWorkFlowAtt({ nWfID: iCurWf.stId, nAttID });
    if (!answer.bOk) {
      showFailure("err.wfe.reset", answer);
      return;
    }
    // Runs only after the server has confirmed, so a refused removal leaves the local list as it
    // was.
    mdlWorkFlow.RemoveTblAtt(nAttID);
    removed();
  }

  /** The discussion, once for each opened request. */
  loadThread(): void {
    if (this.hasThread) return;
    // Set before loading starts, so a second call meanwhile doesn't load again; only show() resets
    // it.
    this.hasThread = true;
    const { stId, iDiz } = this.panel.iCurWf;
    this.thread.LoadData(threadCalls({ path: "/KVB/GEN/WFE/DIZ", key: "WfID", query: "wf_id", id: stId, iDiz }));
  }
}
