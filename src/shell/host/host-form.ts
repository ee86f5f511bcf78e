import { reactive } from "vue";
import { lpk } from "../../app/lpk.ts";
import type { Settings } from "../../app/settings.ts";

/** People copy the address out of a browser, with all that stands around the host. Chinese keyboards have signs of their own. */
const hostIn = (text: string): string =>
  text
    .normalize("NFKC")
    .replaceAll("。", ".")
    .replace(/\s/g, "")
    .replace(/^https?:\/\//i, "")
    .replace(/[/?#].*$/, "");

/** A host's name, and the service's domain that belongs behind it. */
export class HostForm {
  readonly state = reactive({ name: "", domain: "", isListOpen: false });
  /** "" stands for hosts of their own. */
  readonly domains: readonly string[];
  /** Puts the cursor into the name. */
  focus: () => void = () => {};
  private readonly submit: (host: string) => void;

  constructor(settings: Settings, submit: (host: string) => void) {
    this.domains = [...settings.serviceDomains, ""];
    this.submit = submit;
    this.state.domain = this.domains[0]!;
  }

  textOf = (domain: string): string => domain || lpk("Others");

  /** A host that is known stands in the form, and need not be typed again. */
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
