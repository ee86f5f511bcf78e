/** The attachments of a request: they go to its place on the server, whatever shows by then. */
import { showFailure } from "../../app/boxes.ts";
import { AttPanel } from "../../attachments/attachment-panel.ts";
import { FileUpload, uploadUrl } from "../../attachments/file-upload.ts";
import { renewShown } from "./elsewhere.ts";
import type { OpenRequest } from "./open-request.ts";

export function filesOf(open: OpenRequest): AttPanel {
  const { request, manager, panel } = open;
  const upload = new FileUpload({
    address: async () =>
      (await open.ensureCreated()) ? uploadUrl(`/KVB/GEN/WFE/ATT/AddTo?wf_id=${request.stId}`) : null,
    sent: ({ result }) => {
      for (const one of panel.opened.sameAs(open)) {
        one.manager.SetAddAttInfo(result);
        showFiles(one);
      }
    },
    showError: (text) => open.failFile(text),
    // it may have arrived all the same, or the request takes no more of them
    failed: () => void renewShown(open),
  });
  async function remove(nAttID: string): Promise<boolean> {
    const answer = await manager.DelWorkFlowAtt({ nWfID: request.stId, nAttID });
    if (answer.bOk) manager.RemoveTblAtt(nAttID);
    else showFailure("err.wfe.reset", answer);
    return answer.bOk;
  }
  return new AttPanel({ upload, remove });
}

/** Files belong to a request on the server, and that needs a scheme: until it is chosen, nobody is asked for files. */
export function showFiles({ request, canEdit, files, forms }: OpenRequest): void {
  files.LoadAttData(request.GetAttInfo());
  files.ShowAddBtn(canEdit && forms.scheme !== 0);
  files.ShowRemoveBtn(canEdit);
}
