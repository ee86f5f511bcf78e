import { lpk } from "../../app/lpk.ts";
import { pageUi } from "../../app/page-ui.ts";
import type { Settings } from "../../app/settings.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { readSavedHost, saveHost } from "../../net/saved-login.ts";
import { connectToHost, isServerOfThisProduct, probeHost, urlOfHost } from "./hosts.ts";
import { migrateOldStorage } from "./migrate-storage.ts";

/** The phone app's first page. It asks for the company's host and saves it. Later starts go on to the next page. */
export class HostPage {
  private readonly settings: Settings;
  private readonly connectionAttemptTracker = new LatestOnly();
  /** Returns false after the user has submitted a host. The saved host, which may load slowly, is then ignored. */
  private readonly mayUseSavedHost = this.connectionAttemptTracker.start();

  constructor(settings: Settings) {
    this.settings = settings;
  }

  /** Connects to the saved host, if there is one. */
  async connectToSavedHost(onHostKnown: (host: string) => void = () => {}): Promise<void> {
    await migrateOldStorage().catch(() => {});
    const host = await readSavedHost();
    if (host === "" || !this.mayUseSavedHost()) return;
    onHostKnown(host);
    await this.connect(host, true);
  }

  async submit(host: string): Promise<void> {
    const isLatest = this.connectionAttemptTracker.start();
    await saveHost(host);
    if (isLatest()) await this.connect(host);
  }

  /** Goes to the host's pages if it is a server of this product. Only the latest call counts. */
  async connect(host: string, isSavedHost = false): Promise<void> {
    const isLatest = this.connectionAttemptTracker.start();
    const address = urlOfHost(host, this.settings.serviceLabel);
    pageUi.loadMask.Show();
    const reply = await probeHost(address, "application/json");
    if (!isLatest()) return;
    pageUi.loadMask.forceHide();
    if (isServerOfThisProduct(reply)) await connectToHost(address, isSavedHost);
    else pageUi.alert(lpk("Specified host does not providing RA VIV service"));
  }
}
