import { lpk } from "../../app/lpk.ts";
import { screens } from "../../app/screens.ts";
import type { Settings } from "../../app/settings.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { savedHost, saveHost } from "../../net/saved-login.ts";
import { addressOf, connectToHost, isProductServer, probeHost } from "./hosts.ts";
import { migrateOldStorage } from "./migrate-storage.ts";

/** The phone app's first page: it asks for the company's host once, and later only passes through. */
export class CViewCtl {
  private readonly settings: Settings;
  private readonly tries = new LatestOnly();
  /** Whoever is quicker than their phone has typed a host by the time that the known one is read. */
  private readonly isUntouched = this.tries.start();

  constructor(settings: Settings) {
    this.settings = settings;
  }

  GetLpk = (key: string): string => lpk(key);

  /** A host that is known is asked at once. */
  async BodyLoadHandler(known: (host: string) => void = () => {}): Promise<void> {
    await migrateOldStorage().catch(() => {});
    const host = await savedHost();
    if (host === "" || !this.isUntouched()) return;
    known(host);
    await this.JumpHomePage(host, true);
  }

  async submit(host: string): Promise<void> {
    const isWanted = this.tries.start();
    await saveHost(host);
    if (isWanted()) await this.JumpHomePage(host);
  }

  /** Leaves the page when the host answers as our server. The host that was given last wins. */
  async JumpHomePage(host: string, isKnown = false): Promise<void> {
    const isWanted = this.tries.start();
    const address = addressOf(host, this.settings.serviceLabel);
    screens.loadMask.Show();
    const reply = await probeHost(address, "application/json");
    if (!isWanted()) return;
    screens.loadMask.EnsureHide();
    if (isProductServer(reply)) await connectToHost(address, isKnown);
    else screens.alert(this.GetLpk("Specified host does not providing RA VIV service"));
  }
}
