// @vitest-environment jsdom
import { afterEach, describe, expect, it, vi } from "vitest";
import { environment } from "../app/address.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import { followLink, OpenWindow } from "./links.ts";
import { MarkDownMakeHtml } from "./markdown.ts";
import { findAnchor, sanitizeDocument } from "./markup.ts";
import { cancelNavigation } from "./pending-navigation.ts";

afterEach(() => {
  // Tests switch the shared environment to the phone app; without this reset, later ones would
  // still run as the phone app.
  Object.assign(environment, { isNative: false, serverBaseUrl: "" });
  vi.restoreAllMocks();
});

describe("pictures, links and texts that users have written", () => {
  it.each([
    ["/KVB/GEN/ATT/Retrive?att_id=1", "https://erp.example/KVB/GEN/ATT/Retrive?att_id=1"],
    ["KVB/GEN/ATT/Retrive?att_id=1", "https://erp.example/KVB/GEN/ATT/Retrive?att_id=1"],
    ["http://10.0.0.5:8080/KVB/GEN/ATT/Retrive?att_id=1", "https://erp.example/KVB/GEN/ATT/Retrive?att_id=1"],
    ["/a.png", "https://erp.example/a.png"],
    ["a.png", "https://erp.example/a.png"],
    ["https://b.example/x.png", "https://b.example/x.png"],
    ["data:image/png;base64,AAAA", "data:image/png;base64,AAAA"],
  ])("the phone app loads %s from %s", (address, expected) => {
    Object.assign(environment, { isNative: true, serverBaseUrl: "https://erp.example" });
    const shown = document.createElement("div");
    // The same address goes through both ways of showing a text, as HTML first and as Markdown
    // second, hence two equal results.
    shown.innerHTML = sanitizeDocument(`<img src="${address}">`) + MarkDownMakeHtml({ stStr: `![](${address})` });
    // The attribute holds the address as written; the src property would complete a relative one
    // by itself and hide a missing base.
    const addresses = [...shown.querySelectorAll("img")].map((picture) => picture.getAttribute("src"));
    expect(addresses).toEqual([expected, expected]);
  });

  it("the phone app also completes lists of pictures for different screens", () => {
    Object.assign(environment, { isNative: true, serverBaseUrl: "https://erp.example" });
    // The commas come with and without a space, and d.png has no density, yet each of the three
    // addresses is completed.
    expect(sanitizeDocument('<img srcset="/b.png 1x,c.png 2x, d.png">')).toBe(
      '<img srcset="https://erp.example/b.png 1x, https://erp.example/c.png 2x, https://erp.example/d.png">',
    );
  });

  it.each([
    ["http://10.0.0.5:8080/KVB/GEN/ATT/Retrive?att_id=1", "https://erp.example/KVB/GEN/ATT/Retrive?att_id=1"],
    ["/main", "https://erp.example/main"],
    ["https://b.example/x", "https://b.example/x"],
    ["mailto:a@b.example", "mailto:a@b.example"],
    ["#place", "#place"],
  ])("in the phone app, the link %s leads to %s", (address, expected) => {
    Object.assign(environment, { isNative: true, serverBaseUrl: "https://erp.example" });
    const shown = document.createElement("div");
    shown.innerHTML = sanitizeDocument(`<a href="${address}">a</a>`) + MarkDownMakeHtml({ stStr: `[a](${address})` });
    // The href property would turn #place into a full address, so the attribute is compared.
    expect([...shown.querySelectorAll("a")].map((link) => link.getAttribute("href"))).toEqual([expected, expected]);
  });

  // Only the first address is valid percent-encoded UTF-8 and is decoded. A lone % and the bytes
  // B5 DA can't be decoded, so these names are compared as they stand.
  it.each([
    ["#%E7%AC%AC%E4%B8%80", "第一"],
    ["#100%", "100%"],
    ["#%B5%DA", "%B5%DA"],
  ])("the link %s finds its place in the document", (address, name) => {
    // restoreAllMocks doesn't undo stubbed globals, so the test does that itself at its end.
    vi.stubGlobal("CSS", { escape: (text: string) => text });
    const shown = document.createElement("div");
    shown.innerHTML = sanitizeDocument(`<a href="${address}">1</a><a name="${name}">2</a>`);
    expect(findAnchor(shown, address)?.textContent).toBe("2");
    vi.unstubAllGlobals();
  });

  it("documents can neither run scripts nor use the ids and classes of the client", () => {
    const shown = document.createElement("div");
    shown.innerHTML = sanitizeDocument(
      '<p class="message-box">A</p><a href="javascript:alert(1)" onclick="alert(2)">B</a><style>p{}</style><i id="app"></i>',
    );
    expect(shown.querySelector("#app, [class], style")).toBeNull();
    // The link stays as an element, but without its href and onclick.
    expect(shown.querySelector("a")!.attributes).toHaveLength(0);
  });

  it("a table cell outside of a row doesn't stop a document from showing", () => {
    // Outside a template the parser would drop a cell that has no row; inside one it keeps it, so
    // sanitizeDocument really meets such a cell.
    expect(sanitizeDocument("<p>A</p><template><td>B</td></template>")).toContain("<p>A</p>");
  });

  it("sound and video don't start automatically", () => {
    const shown = document.createElement("div");
    shown.innerHTML = sanitizeDocument(
      '<audio autoplay src="/a.mp3"></audio><video autoplay><source src="/b.mp4"></video>',
    );
    // One match is the audio element, which keeps its own src; the other is the source inside the
    // video.
    expect(shown.querySelectorAll("audio[controls][src], video[controls] > source")).toHaveLength(2);
    expect(shown.querySelector("[autoplay]")).toBeNull();
  });

  it("markup that would become millions of elements shows as plain text", () => {
    // The end tag matches nothing, so 400 b elements stay open, and the parser opens them again in
    // each later paragraph: 400 × 4000 = 1,600,000 elements. The titles differ because the parser
    // remembers at most three equal formatting elements.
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
    // dispatchEvent returns false after preventDefault, so true here means that the browser
    // doesn't follow the link itself. This also holds for the two links without a usable address.
    const stays = [...shown.querySelectorAll("area, a")].map(
      (link) => !link.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true })),
    );
    expect(stays).toEqual([true, true, true, true]);
    expect(open.mock.calls.map(([address]) => address)).toEqual(["https://a.example/", "https://b.example/"]);
  });

  it("a file isn't opened if the user has cancelled it before it has loaded", () => {
    const openAddress = vi.fn();
    setPhone({ openAddress } as Partial<Phone> as Phone);
    // runCancellable calls openAddress before its first await, so the call is already recorded
    // when OpenWindow returns, and the phone can be reset at once.
    OpenWindow("https://erp.example/KVB/GEN/ATT/Retrive?att_id=1", "_blank", "plan.pdf");
    setPhone(null);
    const isLatest = openAddress.mock.calls[0]![2];
    expect(isLatest()).toBe(true);
    cancelNavigation();
    expect(isLatest()).toBe(false);
  });

  it("a link with a script does nothing", () => {
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    // The URL parser strips the leading space, so the protocol is still recognised. The second
    // call shows that the spy does record an address that may open.
    OpenWindow(" javascript:alert(1)");
    OpenWindow("https://a.example/");
    expect(open.mock.calls.map(([address]) => address)).toEqual(["https://a.example/"]);
  });
});
