/** A module's screen. Its script comes after the main list; who needs it earlier waits for it. */
import { showException } from "../app/boxes.ts";
import { mainPage } from "../app/main-page.ts";
import { runSafely } from "../core/rethrow.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { CContainerStatus } from "../ui/lazy-view.ts";
import { type CardPanel, viewport } from "../ui/viewport.ts";

export interface Panel extends CardPanel {
  /**
   * What the panel shows first, without the load mask. Asked when the view comes, if the user has its row in the main
   * list; `false` says that it failed, and then the next opening asks again.
   */
  LoadFirst(): Promise<unknown>;
}

type Use<P> = (panel: P) => void;

export class ModuleView<P extends Panel = Panel> {
  /** Its script has run; a module may have no panel. */
  isDefined = false;
  private readonly status = new CContainerStatus();
  private panel: P | undefined;
  private hasLoaded = false;
  private next: Use<P> | undefined;
  private readonly uses: Use<P>[] = [];

  GetContainerStatus = (): CContainerStatus => this.status;

  /** Shows the panel, and then one thing in it: the record of a to-do or of a notification. The last wish counts. */
  open(next?: Use<P>): void {
    this.next = next;
    this.status.open(() => this.show());
  }

  /** For what the server pushes: at once, or as soon as the panel is there. */
  use(run: Use<P>): void {
    if (this.status.isHere) this.give(run);
    else this.uses.push(run);
  }

  /** A tap waits until the first load has ended, well or not. */
  async complete(panel: P | undefined, loadsNow: boolean): Promise<void> {
    this.isDefined = true;
    this.panel = panel;
    if (panel) panel.GoBack ??= () => mainPage()?.ActiveMain();
    if (loadsNow) await this.load();
    this.status.arrive();
    for (const run of this.uses.splice(0)) this.give(run);
  }

  /** The next tap tries `again`. */
  fail(error: unknown, again?: () => void): void {
    this.status.fail(error, again);
  }

  private show(): void {
    if (!this.panel) return;
    viewport.show(this.panel);
    void this.load();
    if (this.next) this.give(this.next);
  }

  private give(run: Use<P>): void {
    if (this.panel) runSafely(() => run(this.panel!));
  }

  private readonly load = shareInFlight(async () => {
    if (this.hasLoaded || !this.panel) return;
    try {
      this.hasLoaded = (await this.panel.LoadFirst()) !== false;
    } catch (error) {
      showException("Unable to accomplish the specified operation", error);
    }
  });
}
