/** Changes the host while the phone app runs. Only third-party modules open this panel. */

import { environment } from "../../app/address.ts";
import { lpk } from "../../app/lpk.ts";
import { pageUi, withLoadMask } from "../../app/page-ui.ts";
import type { Settings } from "../../app/settings.ts";
import { addAliases } from "../../core/aliases.ts";
import { saveHost } from "../../net/saved-login.ts";
import { markComponentRaw, type ViewPanel } from "../../ui/viewport.ts";
import HostFormView from "../host/HostForm.vue";
import { HostForm } from "../host/host-form.ts";
import { connectToHost, isServerOfThisProduct, probeHost, urlOfHost } from "../host/hosts.ts";

/**
 * In ms. It limits the wait for a reply and also decides between the error codes 2 and 3 below.
 */
const probeTimeoutMs = 3000;

export class ResetHostNamePanel implements ViewPanel {
  readonly name = "ResetHostName";
  readonly id = "idResetHostNamePanel";
  readonly component = markComponentRaw(HostFormView);
  readonly form: HostForm;
  private readonly settings: Settings;

  constructor(settings: Settings) {
    this.settings = settings;
    this.form = new HostForm(settings, (host) => void this.connectToServer(host));
    const { serverBaseUrl } = environment;
    const host = serverBaseUrl.replace(/^https?:\/\//, "");
    // Shows the short host only if `urlOfHost` turns it back into exactly the current address.
    // Otherwise the full address is shown, because its scheme would be lost when the form is
    // submitted unchanged.
    this.form.showHost(urlOfHost(host, settings.serviceLabel) === serverBaseUrl ? host : serverBaseUrl);
  }

  OnOkBtn(): void {
    this.form.submit();
  }

  /** Connects to a host, if the product's server responds there. */
  async connectToServer(host: string): Promise<void> {
    const address = urlOfHost(host, this.settings.serviceLabel);
    // Kept in a variable because `signal.aborted` is read again after the reply, to recognize a
    // timeout.
    const signal = AbortSignal.timeout(probeTimeoutMs);
    const reply = await withLoadMask(probeHost(address, "text/ini", signal));
    if (isServerOfThisProduct(reply)) {
      // Stores the host as it was entered, not the address made from it. Connecting starts only
      // when saving has succeeded.
      await saveHost(host);
      await connectToHost(address);
      return;
    }
    // A status of 404 gives 1: something responded, but not this product. Status 0 gives 2 if the
    // three seconds are over, and 3 if the request failed sooner.
    const CODE = reply.status !== 0 ? 1 : signal.aborted ? 2 : 3;
    pageUi.alert(`${lpk("Specified host does not providing RA VIV service")}\n${lpk("Error code : {CODE}", { CODE })}`);
  }
}

addAliases(ResetHostNamePanel, {
  JumpHomePage: "connectToServer",
});
