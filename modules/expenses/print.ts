/** Adds a button that prints a request, for clients that show buttons of modules. */
import { lpk, models, post, serverUrl } from "#client";
import module from "./module.json";

interface Button {
  hidden: boolean;
}

/** @param page file name in the module's folder on the server */
export function addPrintButton(type: number, page: string): void {
  const request = () => models().GetWorkFlowMgr().GetCurWf();
  const button = {
    text: lpk("Print..."),
    hidden: true,
    fnCanShow(_: unknown, shown: Button): boolean {
      const { nSchemeType, SelectStateIsPreparing, SelectStateIsRejected } = request();
      const isPrinted = nSchemeType === type && !SelectStateIsPreparing() && !SelectStateIsRejected();
      shown.hidden = !isPrinted;
      return isPrinted;
    },
    handler() {
      const version = encodeURIComponent(models().GetAppMgr().GetBModVerByName(module.name));
      const path = `/DRes/Plugin/${encodeURIComponent(module.name)}/fend/pages/${page}`;
      window.open(serverUrl(`${path}?ver=${version}&args=${type},${request().stId}`), "_blank", "noopener");
    },
  };
  post({ type: "WorkFlow/AddButtons", iOption: { mixButtons: [button] } });
}
