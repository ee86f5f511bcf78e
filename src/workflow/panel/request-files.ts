/** The attachments of a request. */
import { showFailure } from "../../app/boxes.ts";
import { AttPanel } from "../../attachments/attachment-panel.ts";
import { FileUpload, uploadUrl } from "../../attachments/file-upload.ts";
import { refreshRequest } from "./conflicts.ts";
import type { OpenRequest } from "./open-request.ts";

export function createFilesPanel(open: OpenRequest): AttPanel {
  const { request, requestMgr, panel } = open;
  const fileUpload = new FileUpload({
    address: async () =>
      (await open.ensureCreated()) ? uploadUrl(`/KVB/GEN/WFE/ATT/AddTo?wf_id=${request.stId}`) : null,
    sent: ({ result }) => {
      for (const copyOfRequest of panel.openRequests.listOpenCopiesOf(open)) {
        copyOfRequest.requestMgr.addUploadedFile(result);
        showFiles(copyOfRequest);
      }
    },
    showError: (text) => open.reportUploadFailure(text),
    // the server may have stored the file although the upload failed, or the request was submitted or deleted
    failed: () => void refreshRequest(open),
  });
  async function removeFile(nAttID: string): Promise<boolean> {
    const removalResult = await requestMgr.DelWorkFlowAtt({ nWfID: request.stId, nAttID });
    if (removalResult.bOk) requestMgr.removeFileFromList(nAttID);
    else showFailure("err.wfe.reset", removalResult);
    return removalResult.bOk;
  }
  return new AttPanel({ upload: fileUpload, remove: removeFile });
}

/** Files can be added only after a scheme was chosen: the first one creates the request on the server. */
export function showFiles({ request, canEdit, filesPanel, forms }: OpenRequest): void {
  filesPanel.showAttachments(request.GetAttInfo());
  filesPanel.ShowAddBtn(canEdit && forms.schemeId !== 0);
  filesPanel.ShowRemoveBtn(canEdit);
}
