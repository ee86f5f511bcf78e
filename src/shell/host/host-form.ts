import { reactive } from "vue";
import { lpk } from "../../app/lpk.ts";
import type { Settings } from "../../app/settings.ts";

/** Extracts the host from a copied address. Chinese keyboards type full-width characters. */
const hostIn = (text: string): string =>
  text
    .normalize("NFKC")
    .replaceAll("。", ".")
    .replace(/\s/g, "")
    .replace(/^https?:\/\//i, "")
    .replace(/[/?#].*$/, "");

/** A field for the host's name, and a choice of the service's domains, which are appended to it. */
export class HostForm {
  readonly state = reactive({ name: "", domain: "", isListOpen: false });
  /** "" means that the name is a complete host. */
  readonly domains: readonly string[];
  /** Focuses the name field. */
  focus: () => void = () => {};
  private readonly submit: (host: string) => void;

  constructor(settings: Settings, submit: (host: string) => void) {
    this.domains = [...settings.serviceDomains, ""];
    this.submit = submit;
    this.state.domain = this.domains[0]!;
  }

  textOf = (domain: string): string => domain || lpk("Others");

  /** Shows a host in the form's two fields. */
  fill(host: string): void {
    const domain = this.domains.find((one) => one !== "" && host.endsWith(one)) ?? "";
    Object.assign(this.state, { name: host.slice(0, host.length - domain.length), domain });
  }

  choose(domain: string): void {
    Object.assign(this.state, { domain, isListOpen: false });
  }

  OkBtnClickHandler(): void {
    const { name, domain } = this.state;
    const host = hostIn(name);
    if (host === "") this.focus();
    else this.submit(host.endsWith(domain) ? host : host + domain);
  }
}
