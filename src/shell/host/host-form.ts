import { reactive } from "vue";
import { lpk } from "../../app/lpk.ts";
import type { Settings } from "../../app/settings.ts";

/** Extracts the host from a copied address, and keeps `https://`. Chinese keyboards type full-width characters. */
function extractHost(typedText: string): string {
  const address = typedText.normalize("NFKC").replaceAll("。", ".").replace(/\s/g, "");
  const [, scheme, host] = /^(https?:\/\/)?([^/?#]*)/i.exec(address)!;
  return host && /^https/i.test(scheme ?? "") ? `https://${host}` : host!;
}

/** A field for the host's name, and a choice of the service's domains, which are appended to it. */
export class HostForm {
  readonly state = reactive({ name: "", domain: "", isListOpen: false });
  /** "" means that the name is a complete host. */
  readonly domains: readonly string[];
  focusNameField: () => void = () => {};
  private readonly onSubmit: (host: string) => void;

  constructor(settings: Settings, onSubmit: (host: string) => void) {
    this.domains = [...settings.serviceDomains, ""];
    this.onSubmit = onSubmit;
    this.state.domain = this.domains[0]!;
  }

  labelOf = (domain: string): string => domain || lpk("Others");

  /** Shows a host in the form's two fields. */
  showHost(host: string): void {
    const domain = this.domains.find((suffix) => suffix !== "" && host.endsWith(suffix)) ?? "";
    Object.assign(this.state, { name: host.slice(0, host.length - domain.length), domain });
  }

  chooseDomain(domain: string): void {
    Object.assign(this.state, { domain, isListOpen: false });
  }

  submit(): void {
    const { name, domain } = this.state;
    const host = extractHost(name);
    if (host === "") this.focusNameField();
    else this.onSubmit(host.endsWith(domain) ? host : host + domain);
  }
}
