import { lpk } from "../../app/lpk.ts";
import { screens } from "../../app/screens.ts";
import type { Settings } from "../../app/settings.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { savedHost, saveHost } from "../../net/saved-login.ts";
import { addressOf, connectToHost, isProductServer, probeHost } from "./hosts.ts";
import { migrateOldStorage } from "./migrate-storage.ts";

/** The phone app's first page. It asks for the company's host and saves it. Later starts go on to the next page. */
export class CViewCtl {
  private readonly settings: Settings;
  private readonly attempts = new LatestOnly();
  /** Returns false after the user has submitted a host. The saved host, which may load slowly, is then ignored. */
  private readonly isUntouched = this.attempts.start();

  constructor(settings: Settings) {
    this.settings = settings;
  }

  GetLpk = (key: string): string => lpk(key);

  /** Connects to the saved host, if there is one. */
  async BodyLoadHandler(known: (host: string) => void = () => {}): Promise<void> {
    await migrateOldStorage().catch(() => {});
    const host = await savedHost();
    if (host === "" || !this.isUntouched()) return;
    known(host);
    await this.JumpHomePage(host, true);
  }

  async submit(host: string): Promise<void> {
    const isLatest = this.attempts.start();
    await saveHost(host);
    if (isLatest()) await this.JumpHomePage(host);
  }

  /** Goes to the host's pages if it is a server of this product. Only the latest call counts. */
  async JumpHomePage(host: string, isKnown = false): Promise<void> {
    const isLatest = this.attempts.start();
    const address = addressOf(host, this.settings.serviceLabel);
    screens.loadMask.Show();
    const reply = await probeHost(address, "application/json");
    if (!isLatest()) return;
    screens.loadMask.EnsureHide();
    if (isProductServer(reply)) await connectToHost(address, isKnown);
    else screens.alert(this.GetLpk("Specified host does not providing RA VIV service"));
  }
}
