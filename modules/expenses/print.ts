/** Adds a button that prints a request, for clients that show buttons of modules. */
import { lpk, models, postToThirdPartyPages, serverUrl } from "#client";
import module from "./module.json";

interface HideableButton {
  hidden: boolean;
}

/** @param pageName file name in the module's folder on the server */
export function addPrintButton(type: number, pageName: string): void {
  const getCurrentRequest = () => models().GetWorkFlowMgr().GetCurWf();
  const updateButtonVisibility = (_: unknown, button: HideableButton): boolean => {
    const { nSchemeType, isDraft, isRejected } = getCurrentRequest();
    const canPrint = nSchemeType === type && !isDraft() && !isRejected();
    button.hidden = !canPrint;
    return canPrint;
  };
  const printButton = {
    text: lpk("Print..."),
    hidden: true,
    fnCanShow: updateButtonVisibility,
    /** Opens the page for printing. */
    handler() {
      const moduleVersion = encodeURIComponent(models().getLoggedInUserMgr().getModuleVersion(module.name));
      const pagePath = `/DRes/Plugin/${encodeURIComponent(module.name)}/fend/pages/${pageName}`;
      window.open(
        serverUrl(`${pagePath}?ver=${moduleVersion}&args=${type},${getCurrentRequest().stId}`),
        "_blank",
        "noopener",
      );
    },
  };
  postToThirdPartyPages({ type: "WorkFlow/AddButtons", iOption: { mixButtons: [printButton] } });
}
