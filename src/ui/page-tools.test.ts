// @vitest-environment jsdom
import { afterEach, describe, expect, it, vi } from "vitest";
import { place } from "../app/address.ts";
import { ReadLocalData, SaveLocalData } from "../app/local-data.ts";
import { LoadFile } from "../app/page-files.ts";
import { StartRecording } from "../app/phone-tools.ts";
import { screens } from "../app/screens.ts";
import { CTaskQueue } from "../core/task-queue.ts";
import { InstallDragDropEmulator, UninstallDragDropEmulator } from "./drag-drop.ts";
import { documentMarkup, serverMarkup } from "./markup.ts";
import * as tools from "./page-tools.ts";

// Checks the page's helpers one by one: fitting and zooming pictures, server addresses and cleaned
// markup, touch dragging, file loading, panels, list items, stored values and recording. Several
// of them read the shared `place`, which cases switch to a native page with a server address, so
// it is reset after each case along with the spies. Stubbed globals aren't covered by that reset,
// so the case that replaces `fetch` restores it itself.
afterEach(() => {
  Object.assign(place, { isNative: false, serverBase: "" });
  vi.restoreAllMocks();
});

describe("pictures and links", () => {
  // The smaller of the two ratios sets the size: 500 × 1600 in 1000 × 800 gives min(2, 0.5) = 0.5,
  // so 250 × 800. A picture that already fits, such as 400 × 300, isn't enlarged.
  it.each([
    [2000, 1000, 1000, 800, 1000, 500],
    [500, 1600, 1000, 800, 250, 800],
    [400, 300, 1000, 800, 400, 300],
  ])("%i × %i fits into %i × %i", (width, height, maxWidth, maxHeight, fitWidth, fitHeight) => {
    expect(tools.fitSize(width, height, maxWidth, maxHeight)).toEqual([fitWidth, fitHeight]);
  });

  it("lead to the server from the phone's own pages, unless they are foreign", () => {
    const markup = '<a href="/KVB/GEN/ATT/Retrive?att_id=1">a</a><a href="https://b.example/x">b</a>';
    const element = Object.assign(document.createElement("div"), { innerHTML: markup });
    tools.AddServerUrlPrefixForDomEl(element);
    expect(element.innerHTML).toBe(markup);
    Object.assign(place, { isNative: true, serverBase: "https://erp.example" });
    tools.AddServerUrlPrefixForDomEl(element);
    // `getAttribute` returns the address as written. The `href` property would resolve it against
    // the page and hide whether the prefix was added.
    const links = [...element.querySelectorAll("a")].map((link) => link.getAttribute("href"));
    expect(links).toEqual(["https://erp.example/KVB/GEN/ATT/Retrive?att_id=1", "https://b.example/x"]);
  });

  it("are moved by one finger, scaled by two, and hidden by a tap", () => {
    const picture = document.createElement("img");
    tools.RegistZoomImg(picture);
    const send = (type: string, pointerId: number, x: number) =>
      picture.dispatchEvent(Object.assign(new MouseEvent(type, { clientX: x }), { pointerId }));
    // One finger moves the picture by 20 px. The second lands 100 px from the first and moves to
    // 200 px away, so the scale is 200 / 100 = 2 and the position stays.
    send("pointerdown", 1, 0);
    send("pointermove", 1, 20);
    send("pointerdown", 2, 120);
    send("pointermove", 2, 220);
    for (const finger of [1, 2]) send("pointerup", finger, 220);
    const { translate, scale, display } = picture.style as CSSStyleDeclaration & { scale: string };
    expect([translate, scale, display]).toEqual(["20px 0px", "2", ""]);
    send("pointerdown", 1, 0);
    // A shift of 2 px still counts as a tap, since fingers are never quite still. The longer moves
    // before it didn't hide the picture.
    send("pointermove", 1, 2);
    send("pointerup", 1, 2);
    expect(picture.style.display).toBe("none");
  });

  it("of the server's own pages come from the server, without scripts", () => {
    Object.assign(place, { isNative: true, serverBase: "https://erp.example" });
    // The list mixes separators with and without a space, and a path without a leading slash. Each
    // address must get the server's prefix and keep its size mark.
    const markup = '<img src="/a.png" srcset="/b.png 1x,c.png 2x, d.png" onerror="alert(1)"><script>alert(2)</script>';
    expect(serverMarkup(markup)).toBe(
      '<img src="https://erp.example/a.png" srcset="https://erp.example/b.png 1x, ' +
        'https://erp.example/c.png 2x, https://erp.example/d.png">',
    );
  });

  it("keep the look that their authors gave them, and their place on the page", () => {
    const look = "color: red; text-align: center; margin-left: 40px";
    // Colour, alignment and margin survive. `position` could lift the text out of its place, and
    // the background picture would load from a foreign server, so both are dropped.
    const styled = `<p style="${look}; position: fixed; background-image: url(//spy.example)">A</p>`;
    const shown = document.createElement("div");
    shown.innerHTML = documentMarkup(
      `${styled}<a href="javascript:alert(1)" onclick="alert(2)">B</a><style>p{}</style>`,
    );
    expect(shown.querySelector("p")!.getAttribute("style")).toBe(`${look};`);
    expect([shown.querySelector("a")!.attributes.length, shown.querySelector("style")]).toEqual([0, null]);
  });

  it("never run as scripts", () => {
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    // Browsers ignore spaces before an address, so a check of the first characters alone would let
    // this one through.
    tools.OpenWindow(" javascript:alert(1)");
    tools.OpenWindow("https://a.example/");
    expect(open.mock.calls.map(([address]) => address)).toEqual(["https://a.example/"]);
  });
});

it("a moving finger drags like a mouse, a tap does nothing", () => {
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Android");
  const seen: string[] = [];
  for (const type of ["mousedown", "mousemove", "mouseup"]) document.body.addEventListener(type, () => seen.push(type));
  const touch = (type: string, clientX: number) => {
    const finger = { clientX, clientY: 0, screenX: 0, screenY: 0, target: document.body };
    const event = Object.assign(new Event(type, { bubbles: true }), { changedTouches: [finger], touches: [finger] });
    document.body.dispatchEvent(event);
  };
  InstallDragDropEmulator();
  // A move of 10 px is still a tap. "mousedown" can't be sent at "touchstart", when it isn't yet
  // known whether a drag follows; it comes with the first move that is long enough, here 20 px.
  for (const [type, x] of [
    ["touchstart", 0],
    ["touchmove", 10],
    ["touchend", 10],
  ] as const)
    touch(type, x);
  expect(seen).toEqual([]);
  for (const [type, x] of [
    ["touchstart", 0],
    ["touchmove", 20],
    ["touchmove", 30],
    ["touchend", 30],
  ] as const)
    touch(type, x);
  expect(seen).toEqual(["mousedown", "mousemove", "mousemove", "mouseup"]);
  UninstallDragDropEmulator();
});

it("a file that cannot be had gives an error box and no text, whatever the server sent", async () => {
  const boxes: unknown[] = [];
  screens.showBox = (box) => boxes.push(box);
  const answers = [new Response("<h1>Not found</h1>", { status: 404 }), new Response("text")];
  vi.stubGlobal("fetch", async () => answers.shift());
  // The elements are evaluated in order: the first call takes the 404 answer, the second the good
  // one, and the boxes are counted last.
  expect([await LoadFile("/a"), await LoadFile("/a"), boxes.length]).toEqual(["", "text", 1]);
  vi.unstubAllGlobals();
});

it("a panel comes back to its place, however often it was taken out", () => {
  document.body.innerHTML = "<i></i><b></b><u></u>";
  const panel: tools.DetachablePanel = { element: document.querySelector("b") };
  // Attaching a panel that was never taken out must change nothing. The second `DetachPanel` must
  // not overwrite the remembered place, or the panel couldn't return between its neighbours.
  tools.AttachPanel(panel);
  tools.DetachPanel(panel);
  tools.DetachPanel(panel);
  expect(document.querySelector("b")).toBeNull();
  tools.AttachPanel(panel);
  expect(document.body.innerHTML).toBe("<i></i><b></b><u></u>");
});

it("pairs of a list item fill rows and leave the list", () => {
  vi.spyOn(document.body, "clientWidth", "get").mockReturnValue(250);
  const giKeyValue = ["a", "b", "c"].map((key) => ({ key, value: `<${key}>` }));
  // `GetListItemTpl` empties the caller's `giKeyValue`, so the array can't be used for a second
  // call. At a width of 250 px the three pairs end up in two rows, with their values escaped.
  const markup = tools.GetListItemTpl({ gstLabel: ["a"], gstValue: ["b"], giKeyValue });
  expect([markup.match(/<tr>/g)?.length, markup.includes("&lt;c&gt;"), giKeyValue.length]).toEqual([2, true, 0]);
});

it("values stay in the browser, but never half a saved login", async () => {
  await SaveLocalData({ stKey: "seen", mixValue: true });
  await SaveLocalData({ stKey: "uname", mixValue: "kim" });
  // Values come back as strings, so `true` is read as "true". The user name alone isn't kept and
  // reads as empty.
  expect([await ReadLocalData({ stKey: "seen" }), await ReadLocalData({ stKey: "uname" })]).toEqual(["true", ""]);
  const done = vi.fn();
  await SaveLocalData({ stKey: "", mixValue: 1, fnCb: done });
  // With an empty key the callback isn't called, so callers can't rely on it to continue.
  expect(done).not.toHaveBeenCalled();
});

it("a recording that cannot be made moves its queue on", async () => {
  const queue = new CTaskQueue();
  const next = vi.fn();
  queue.AppendTask(next);
  await StartRecording(queue);
  // The queue must go on even without a recording; later tasks learn of the failure from
  // `bIsRecordingOk`.
  expect([next.mock.calls.length, queue.GetVar("bIsRecordingOk")]).toEqual([1, false]);
});
