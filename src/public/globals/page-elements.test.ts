// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createApp, h } from "vue";
import { environment } from "../../app/address.ts";
import { pageUi } from "../../app/page-ui.ts";
import { CKeywordTree } from "../../core/keyword-tree.ts";
import { CBaseModel } from "../../net/base-model.ts";
import { usePageLayer } from "../../ui/menu-layer.ts";
import { getPageNav } from "../../ui/page-nav.ts";
import { CBaseWft } from "../../workflow/forms/base-wft.ts";
import { exposeAllGlobals } from "./all-globals.ts";
import { AutoWrapTextArea } from "./auto-wrap-text-area.ts";
import { makeCallableWithoutNew } from "./base-classes.ts";
import { InstallDragDropEmulator, UninstallDragDropEmulator } from "./drag-drop.ts";
import {
  AddServerUrlPrefixForDomEl,
  AttachPanel,
  CContainerStatus,
  type DetachablePanel,
  DetachPanel,
  GetListItemTpl,
} from "./page-elements.ts";
import { LoadFile, LoadJsAsync } from "./page-files.ts";
import { fitSize, RegistZoomImg } from "./pictures.ts";

afterEach(() => {
  // Restores spies only. Globals that a test replaces with stubGlobal need unstubAllGlobals in
  // that test.
  vi.restoreAllMocks();
});

// The smaller of the two ratios decides: 2000 × 1000 has 0.5 and 0.8, so both sides are halved. A
// picture that already fits isn't enlarged.
it.each([
  [2000, 1000, 1000, 800, 1000, 500],
  [500, 1600, 1000, 800, 250, 800],
  [400, 300, 1000, 800, 400, 300],
])("%i × %i fits into %i × %i", (width, height, maxWidth, maxHeight, fitWidth, fitHeight) => {
  expect(fitSize(width, height, maxWidth, maxHeight)).toEqual([fitWidth, fitHeight]);
});

it("in the phone app, AddServerUrlPrefixForDomEl changes only the addresses of attachments", () => {
  const element = document.createElement("div");
  element.innerHTML = '<a href="http://10.0.0.5/KVB/GEN/ATT/Retrive?att_id=1">a</a><a href="/main">b</a>';
  // getAttribute gives the address as it is written. The href property would return it resolved
  // against the page's address.
  const addresses = () => [...element.querySelectorAll("a")].map((link) => link.getAttribute("href"));
  AddServerUrlPrefixForDomEl(element);
  expect(addresses()).toEqual(["http://10.0.0.5/KVB/GEN/ATT/Retrive?att_id=1", "/main"]);
  // The environment is shared, so it is native only during the next call, and is reset before the
  // expectation, which may throw.
  Object.assign(environment, { isNative: true, serverBaseUrl: "https://erp.example" });
  AddServerUrlPrefixForDomEl(element);
  Object.assign(environment, { isNative: false, serverBaseUrl: "" });
  expect(addresses()).toEqual(["https://erp.example/KVB/GEN/ATT/Retrive?att_id=1", "/main"]);
});

it("one finger moves a picture, two scale it, and a tap hides it", () => {
  const picture = document.createElement("img");
  RegistZoomImg(picture);
  // A mouse event with a pointerId is enough for the handlers: it has the coordinates and tells
  // the fingers apart.
  const send = (type: string, pointerId: number, x: number) =>
    picture.dispatchEvent(Object.assign(new MouseEvent(type, { clientX: x }), { pointerId }));
  // The first finger moves the picture by 20 px. The second starts 100 px away from it and ends
  // 200 px away, which doubles the scale. Lifting both fingers must not count as a tap, so the
  // picture is still displayed.
  send("pointerdown", 1, 0);
  send("pointermove", 1, 20);
  send("pointerdown", 2, 120);
  send("pointermove", 2, 220);
  for (const finger of [1, 2]) send("pointerup", finger, 220);
  const { translate, scale, display } = picture.style as CSSStyleDeclaration & { scale: string };
  expect([translate, scale, display]).toEqual(["20px 0px", "2", ""]);
  // A movement of 2 px still counts as a tap.
  send("pointerdown", 1, 0);
  send("pointermove", 1, 2);
  send("pointerup", 1, 2);
  expect(picture.style.display).toBe("none");
});

it("a moving finger drags like a mouse, a tap does nothing", () => {
  // The emulator installs its listeners only on a mobile device, which this browser name stands
  // for.
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Android");
  const seen: string[] = [];
  for (const type of ["mousedown", "mousemove", "mouseup"]) document.body.addEventListener(type, () => seen.push(type));
  const touch = (type: string, clientX: number) => {
    const finger = { clientX, clientY: 0, screenX: 0, screenY: 0, target: document.body };
    const event = Object.assign(new Event(type, { bubbles: true }), { changedTouches: [finger], touches: [finger] });
    document.body.dispatchEvent(event);
  };
  InstallDragDropEmulator();
  for (const [type, x] of [
    ["touchstart", 0],
    ["touchmove", 10],
    ["touchend", 10],
  ] as const)
    touch(type, x);
  // 10 px are below the limit of 16, so even the end of the touch sends nothing.
  expect(seen).toEqual([]);
  for (const [type, x] of [
    ["touchstart", 0],
    ["touchmove", 20],
    ["touchmove", 30],
    ["touchend", 30],
  ] as const)
    touch(type, x);
  // The first move of 20 px sends both the press and a move, the second one only a move.
  expect(seen).toEqual(["mousedown", "mousemove", "mousemove", "mouseup"]);
  // The listeners are on the document, which the other tests share.
  UninstallDragDropEmulator();
});

it("a third-party form model can set its members first and then call the base class on itself", () => {
  // JavaScript doesn't allow calling a class without new, but older code calls its base as a
  // function on itself. The wrapper makes that possible.
  const Base = makeCallableWithoutNew(CBaseWft) as unknown as { (): void; prototype: CBaseWft };
  function CWftPlain(this: CBaseWft & { iPlain: object }) {
    this.setPrecursorSectionName("iPlain");
    this.iPlain = { stPrecursor: "123456789012" };
    // The base runs last here, so it must keep the section name and the precursor that were set
    // before.
    Base.call(this);
  }
  CWftPlain.prototype = Object.create(Base.prototype);
  const model = new (CWftPlain as unknown as new () => CBaseWft)();
  expect([model.GetPrecursor(), model.GetPrecursorTxt()]).toEqual(["123456789012", "1234-5678-9012"]);
  expect([model instanceof CBaseWft, model.GetAdditionalFieldValue("a")]).toEqual([true, ""]);
});

it("a third-party form model without a prototype can replace a member by its earlier name", () => {
  // No prototype is set this time, so the call of the base is the only way for the model to get
  // its members. GetPrecursorTxt has to use the replaced GetPrecursor.
  const Base = makeCallableWithoutNew(CBaseWft) as unknown as () => void;
  function CWftPlain(this: object) {
    Object.assign(this, { GetPrecursor: () => "5" });
    Base.call(this);
  }
  const model = new (CWftPlain as unknown as new () => CBaseWft & { GetPrecursorTxt(): string })();
  expect([model.GetPrecursor(), model.GetPrecursorTxt()]).toEqual(["5", "5"]);
});

// In the second row, the prototype is itself a manager with rights. Objects that inherit from it
// must still get rights of their own, or a change for one would affect the others.
it.each([
  ["only calls the base", {}],
  ["also has one as its prototype", new CBaseModel()],
])("a third-party manager that %s has its own rights, and keeps its own members", (_, prototype) => {
  const Base = makeCallableWithoutNew(CBaseModel) as unknown as () => void;
  function CPlainMgr(this: object) {
    Object.assign(this, { BIT_MANAGE: 8 });
    Base.call(this);
  }
  // SetPermInfo is on the prototype and BIT_MANAGE on the object itself. The base must replace
  // neither, but still add what is missing, such as BITS_READ.
  CPlainMgr.prototype = Object.assign(prototype, { SetPermInfo: () => "own" });
  const [first, second] = [1, 2].map(() => new (CPlainMgr as unknown as new () => CBaseModel)());
  expect(first!.userRights).not.toBe(second!.userRights);
  expect([first!.BIT_MANAGE, first!.BITS_READ, first!.HasPermission("a", 1)]).toEqual([8, 7, false]);
  expect(first!.SetPermInfo(new CKeywordTree())).toBe("own");
});

it("a script that two modules request runs once, and both callbacks are called", async () => {
  // Each call gets a new response, because the body of a response can be read only once.
  vi.stubGlobal("fetch", async () => new Response("run()"));
  const fnDone = vi.fn();
  const loading = [LoadJsAsync("/a.js", fnDone), LoadJsAsync("/a.js", fnDone)];
  await vi.waitFor(() => expect(document.scripts.length).toBe(1));
  expect(fnDone).not.toHaveBeenCalled();
  // The test sends the load event itself. Until then, neither callback may have been called.
  document.scripts[0]!.dispatchEvent(new Event("load"));
  // The third request comes after the script has loaded. Its promise resolves, but the callback
  // count stays at two.
  await Promise.all([...loading, LoadJsAsync("/a.js", fnDone)]);
  expect(fnDone.mock.calls).toEqual(Array(2).fill(["/a.js", true, ""]));
  vi.unstubAllGlobals();
});

it("a file is read synchronously; a failure shows an error box and returns no text, whatever the server has sent", () => {
  const boxes: unknown[] = [];
  pageUi.showBox = (box) => boxes.push(box);
  const responses = [
    { status: 404, responseText: "<h1>Not found</h1>" },
    { status: 200, responseText: "text" },
  ];
  const opened: unknown[][] = [];
  const open = (...given: unknown[]) => void opened.push(given);
  // Has to be a normal function, because arrow functions can't be called with new. The object it
  // returns takes the place of the new instance, and each request uses up one response.
  function request() {
    return { open, send() {}, ...responses.shift() };
  }
  vi.stubGlobal("XMLHttpRequest", request);
  expect([LoadFile("/a"), LoadFile("/a", true), boxes.length]).toEqual([undefined, "text", 1]);
  // The second argument of LoadFile leaves out the version parameter. The false at the end makes
  // the request synchronous.
  expect(opened).toEqual([
    ["GET", "/a?ver=0", false],
    ["GET", "/a", false],
  ]);
  vi.unstubAllGlobals();
});

it("a panel returns to its place, however often it is detached", () => {
  document.body.innerHTML = "<i></i><b></b><u></u>";
  const panel: DetachablePanel = { element: document.querySelector("b") };
  // Attaching a panel that was never detached must change nothing.
  AttachPanel(panel);
  DetachPanel(panel);
  // The second call finds the panel already outside the page, and must not overwrite the place
  // remembered by the first.
  DetachPanel(panel);
  expect(document.querySelector("b")).toBeNull();
  AttachPanel(panel);
  expect(document.body.innerHTML).toBe("<i></i><b></b><u></u>");
});

it("a panel that no tap waits for is detached until the next tap", () => {
  document.body.innerHTML = "<b></b><i></i>";
  const [early, awaited] = ["b", "i"].map((name) => ({ element: document.querySelector<HTMLElement>(name) }));
  const [first, second] = [new CContainerStatus(), new CContainerStatus()];
  // Nothing waits for this panel when it completes, so it leaves the page. The other one has a
  // waiting callback, which attaches it.
  first.ChangeStatusToCompleted(early);
  second.runWhenLoaded(() => AttachPanel(awaited!));
  second.ChangeStatusToCompleted(awaited);
  expect([document.querySelector("b"), document.querySelector("i")]).toEqual([null, awaited!.element]);
  // Loading is already complete, so the callback runs at once.
  first.runWhenLoaded(() => AttachPanel(early!));
  expect(document.querySelector("b")).toBe(early!.element);
});

it("back closes a third-party layer over the page, also after a layer of the client", async () => {
  // Creates the global app, to which the third-party functions are added below.
  exposeAllGlobals({}, {});
  const layer = { setup: () => usePageLayer("Details", () => {}), render: () => h("p") };
  const own = createApp(layer);
  // Opens and closes a layer of the client, after which the back function must still ask the
  // third-party code for its layer.
  own.mount(document.createElement("div"));
  own.unmount();
  const HideCustErrorLayer = vi.fn();
  Object.assign((globalThis as unknown as { app: object }).app, {
    IsShowCustErrorLayer: () => true,
    HideCustErrorLayer,
  });
  getPageNav().closeTopLayerOrGoBack();
  expect(HideCustErrorLayer).toHaveBeenCalledOnce();
});

it("pairs of a list item fill rows and are removed from the list", () => {
  // jsdom computes no layout, so the width that the rows depend on has to be given.
  vi.spyOn(document.body, "clientWidth", "get").mockReturnValue(250);
  const giKeyValue = ["a", "b", "c"].map((key) => ({ key, value: `<${key}>` }));
  const markup = GetListItemTpl({ gstLabel: ["a"], gstValue: ["b"], giKeyValue });
  // The function empties the list it gets, so a caller can't use the pairs again afterwards.
  expect([markup.match(/<tr>/g)?.length, markup.includes("<td><c></td>"), giKeyValue.length]).toEqual([2, true, 0]);
});

describe("the growing text area", () => {
  beforeEach(() => {
    // The field adjusts its height after a delay, which the helper below skips by advancing the
    // clock by 200 ms.
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  function area(bBlurResetHeight = false) {
    const input = document.createElement("textarea");
    const field = new AutoWrapTextArea({ bBlurResetHeight });
    field.attach(input);
    const type = (text: string) => {
      input.value = text;
      // jsdom has no layout
      Object.defineProperty(input, "scrollHeight", { value: 29 * text.split("\n").length, configurable: true });
      input.dispatchEvent(new Event("input"));
      vi.advanceTimersByTime(200);
      return input.style.height;
    };
    return { input, type };
  }

  it("has the height of its lines, up to five", () => {
    const { type } = area();
    // With 29 px per line, three lines need 87 px. Nine line breaks make ten lines, which are
    // limited to 5 × 29 = 145 px, and an empty field keeps one line.
    expect([type("a\nb\nc"), type("\n".repeat(9)), type("")]).toEqual(["87px", "145px", "29px"]);
  });

  it("shrinks at blur if that option is set, also at the next adjustment", () => {
    const { input, type } = area(true);
    type("a\nb");
    input.dispatchEvent(new Event("blur"));
    expect(input.style.height).toBe("29px");
    // After a blur, the first adjustment still gives the height of one line, although the text has
    // two. Only the next one gives 58 px.
    expect([type("a\nb"), type("a\nb")]).toEqual(["29px", "58px"]);
  });
});
