// @vitest-environment jsdom
import { afterEach, describe, expect, it, vi } from "vitest";
import { environment } from "../app/address.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import { AddServerUrlPrefixForDomEl, followLink, OpenWindow } from "./links.ts";
import { findAnchor, sanitizeDocument, sanitizeServerPage } from "./markup.ts";
import { cancelNavigation } from "./pending-navigation.ts";

afterEach(() => {
  Object.assign(environment, { isNative: false, serverBaseUrl: "" });
  vi.restoreAllMocks();
});

describe("pictures, links and texts that users have written", () => {
  it("attachments get the server's address in the phone app, and other links stay", () => {
    const markup = '<a href="/KVB/GEN/ATT/Retrive?att_id=1">a</a><a href="https://b.example/x">b</a>';
    const element = Object.assign(document.createElement("div"), { innerHTML: markup });
    AddServerUrlPrefixForDomEl(element);
    expect(element.innerHTML).toBe(markup);
    Object.assign(environment, { isNative: true, serverBaseUrl: "https://erp.example" });
    AddServerUrlPrefixForDomEl(element);
    const links = [...element.querySelectorAll("a")].map((link) => link.getAttribute("href"));
    expect(links).toEqual(["https://erp.example/KVB/GEN/ATT/Retrive?att_id=1", "https://b.example/x"]);
  });

  it("pictures in the server's own pages get its address, and scripts are removed", () => {
    Object.assign(environment, { isNative: true, serverBaseUrl: "https://erp.example" });
    const markup = '<img src="/a.png" srcset="/b.png 1x,c.png 2x, d.png" onerror="alert(1)"><script>alert(2)</script>';
    expect(sanitizeServerPage(markup)).toBe(
      '<img src="https://erp.example/a.png" srcset="https://erp.example/b.png 1x, ' +
        'https://erp.example/c.png 2x, https://erp.example/d.png">',
    );
  });

  it.each([
    ["#%E7%AC%AC%E4%B8%80", "第一"],
    ["#100%", "100%"],
    ["#%B5%DA", "%B5%DA"],
  ])("the link %s finds its place in the document", (address, name) => {
    vi.stubGlobal("CSS", { escape: (text: string) => text });
    const shown = document.createElement("div");
    shown.innerHTML = sanitizeDocument(`<a href="${address}">1</a><a name="${name}">2</a>`);
    expect(findAnchor(shown, address)?.textContent).toBe("2");
    vi.unstubAllGlobals();
  });

  it("documents keep their text styles, but can neither cover the page nor run scripts", () => {
    const look = "color: red; text-align: center; margin-left: 40px";
    const styled = `<p class="message-box" style="${look}; position: fixed; background-image: url(//spy.example)">A</p>`;
    const shown = document.createElement("div");
    shown.innerHTML = sanitizeDocument(
      `${styled}<a href="javascript:alert(1)" onclick="alert(2)">B</a><style>p{}</style><i id="app"></i>`,
    );
    expect(shown.querySelector("#app")).toBeNull();
    expect(shown.querySelector("p")!.getAttribute("style")).toBe(`${look};`);
    expect(shown.querySelector("[class]")).toBeNull();
    expect([shown.querySelector("a")!.attributes.length, shown.querySelector("style")]).toEqual([0, null]);
  });

  it("sound and video don't start automatically", () => {
    const shown = document.createElement("div");
    shown.innerHTML = sanitizeDocument(
      '<audio autoplay src="/a.mp3"></audio><video autoplay><source src="/b.mp4"></video>',
    );
    expect(shown.querySelectorAll("audio[controls][src], video[controls] > source")).toHaveLength(2);
    expect(shown.querySelector("[autoplay]")).toBeNull();
  });

  it("markup that would become millions of elements shows as plain text", () => {
    const open = Array.from({ length: 400 }, (_, i) => `<b title=${i}></i>`).join("");
    const shown = document.createElement("div");
    shown.innerHTML = sanitizeDocument(`<p>${open}</p>${"<p>1 &lt; 2</p>".repeat(4000)}`);
    expect(shown.querySelectorAll("*")).toHaveLength(1);
    expect(shown.textContent?.trim().slice(0, 11)).toBe("1 < 2\n1 < 2");
  });

  it("links open outside the client, also those in parts of a picture", () => {
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    const nowhere = '<a>nowhere</a><a href="http:// c.example">mistyped</a>';
    const areas = `<area href="https://a.example/"><svg><a href="https://b.example/"></a></svg>${nowhere}`;
    const shown = Object.assign(document.createElement("div"), { innerHTML: areas, onclick: followLink });
    const stays = [...shown.querySelectorAll("area, a")].map(
      (link) => !link.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true })),
    );
    expect(stays).toEqual([true, true, true, true]);
    expect(open.mock.calls.map(([address]) => address)).toEqual(["https://a.example/", "https://b.example/"]);
  });

  it("a file isn't opened if the user has cancelled it before it has loaded", () => {
    const openAddress = vi.fn();
    setPhone({ openAddress } as Partial<Phone> as Phone);
    OpenWindow("https://erp.example/KVB/GEN/ATT/Retrive?att_id=1", "_blank", "plan.pdf");
    setPhone(null);
    const isLatest = openAddress.mock.calls[0]![2];
    expect(isLatest()).toBe(true);
    cancelNavigation();
    expect(isLatest()).toBe(false);
  });

  it("a link with a script does nothing", () => {
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    OpenWindow(" javascript:alert(1)");
    OpenWindow("https://a.example/");
    expect(open.mock.calls.map(([address]) => address)).toEqual(["https://a.example/"]);
  });
});
