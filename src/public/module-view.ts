/** The view of a module. Its script loads after the main list. If the user opens it earlier, the load mask shows. */

import { showException } from "../app/boxes.ts";
import { mainPage } from "../app/main-page.ts";
import { addAliases } from "../core/aliases.ts";
import { runSafely } from "../core/rethrow.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { CContainerStatus } from "../ui/container-status.ts";
import { type ViewPanel, viewport } from "../ui/viewport.ts";

export interface Panel extends ViewPanel {
  /**
   * Loads the panel's first data, without a load mask. Called when the view's script has loaded, if the main list has a row
   * for this module. If it returns false, it is called again when the user opens the panel.
   */
  LoadFirst(): Promise<unknown>;
}

type PanelAction<P> = (panel: P) => void;

export class ModuleView<P extends Panel = Panel> {
  isRegistered = false; // true if the view's script has run; a module may have no panel
  private readonly loadingStatus = new CContainerStatus();
  private panel: P | undefined;
  private hasLoadedFirstData = false;
  private actionAfterOpening: PanelAction<P> | undefined;
  private readonly waitingActions: PanelAction<P>[] = [];

  getLoadingStatus = (): CContainerStatus => this.loadingStatus;

  /** Shows the panel. The action may open the record of a to-do, for example. Only the latest call counts. */
  open(actionAfterOpening?: PanelAction<P>): void {
    this.actionAfterOpening = actionAfterOpening;
    this.loadingStatus.runWhenLoaded(() => this.showPanel());
  }

  /** Used for pushed events. Doesn't show the panel. */
  runWhenLoaded(actionWhenLoaded: PanelAction<P>): void {
    if (this.loadingStatus.isLoaded) this.runWithPanel(actionWhenLoaded);
    else this.waitingActions.push(actionWhenLoaded);
  }

  /** Called when the script has run. With `loadsNow`, loads the first data before the panel can open. */
  async attachPanel(panel: P | undefined, loadsNow: boolean): Promise<void> {
    this.isRegistered = true;
    this.panel = panel;
    if (panel) panel.GoBack ??= () => mainPage()?.showMainList();
    if (loadsNow) await this.loadFirstData();
    this.loadingStatus.finishLoading();
    for (const run of this.waitingActions.splice(0)) this.runWithPanel(run);
  }

  /** Called when the script couldn't be loaded. The next tap on the module calls `retry`. */
  markAsFailed(error: unknown, retry?: () => void): void {
    this.loadingStatus.markAsFailed(error, retry);
  }

  private showPanel(): void {
    if (!this.panel) return;
    viewport.show(this.panel);
    void this.loadFirstData();
    if (this.actionAfterOpening) this.runWithPanel(this.actionAfterOpening);
  }

  private runWithPanel(run: PanelAction<P>): void {
    if (this.panel) runSafely(() => run(this.panel!));
  }

  private readonly loadFirstData = shareInFlight(async () => {
    if (this.hasLoadedFirstData || !this.panel) return;
    try {
      this.hasLoadedFirstData = (await this.panel.LoadFirst()) !== false;
    } catch (error) {
      showException("Unable to accomplish the specified operation", error);
    }
  });
}

addAliases(ModuleView, { GetContainerStatus: "getLoadingStatus" });
