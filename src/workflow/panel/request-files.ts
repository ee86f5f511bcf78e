/** The attachments of a request: they go to its place on the server, whatever shows by then. */
import { showFailure } from "../../app/boxes.ts";
import { AttPanel } from "../../discussion/attachments.ts";
import type { OpenRequest } from "./open-request.ts";

export function filesOf(open: OpenRequest): AttPanel {
  const { request, manager, panel } = open;
  return new AttPanel({
    fnBeforeChangeCb: async (upload, queue) => {
      if (!(await open.ensureCreated())) return;
      upload.SetUrl(`/KVB/GEN/WFE/ATT/AddTo?wf_id=${request.stId}`);
      queue.GoNext();
    },
    fnSendFileSuccess: ({ result }) => {
      for (const one of panel.opened.sameAs(open)) {
        one.manager.SetAddAttInfo(result.result);
        showFiles(one);
      }
    },
    // it may have arrived all the same
    fnSendFileFailure: () => void readAgain(open),
    async fnRemoveCb(nAttID, removed) {
      const answer = await manager.DelWorkFlowAtt({ nWfID: request.stId, nAttID });
      if (!answer.bOk) {
        showFailure("err.wfe.reset", answer);
        return;
      }
      manager.RemoveTblAtt(nAttID);
      removed();
    },
  });
}

async function readAgain(open: OpenRequest): Promise<void> {
  const answer = await open.manager.LoadForView(open.request.stId);
  if (!answer.bOk) return;
  open.request.iAttInfo = answer.value.iAttInfo;
  showFiles(open);
}

/** Files belong to a request on the server, and that needs a scheme: until it is chosen, nobody is asked for files. */
export function showFiles({ request, canEdit, files, forms }: OpenRequest): void {
  files.LoadAttData(request.GetAttInfo());
  files.ShowAddBtn(canEdit && forms.scheme !== 0);
  files.ShowRemoveBtn(canEdit);
}
