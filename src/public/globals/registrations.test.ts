/*
 * Tests the route from a posted third-party message to the hook that it registers, and what the
 * shell then reads from the hooks. All tests share one dispatcher and one set of hooks. The first
 * test posts messages before anything accepts them and then calls acceptThirdPartyHooks, on which
 * the later tests rely, so the order of the tests matters. No request type number is used by two
 * tests.
 */
import { expect, it, vi } from "vitest";
import { postToThirdPartyPages } from "../../app/messages.ts";
import { thirdPartyHooks as hooks } from "./desktop-hooks.ts";
import { acceptThirdPartyHooks, thirdPartyMessageDispatcher } from "./registrations.ts";

const form = (nWft: number, options: object, callback?: () => void) =>
  postToThirdPartyPages({ type: "WFS/AddWftFormDef", callback, options: { nWft, ...options } });

it("messages wait until the third-party globals exist, and are then processed in order", () => {
  const seen: unknown[] = [];
  const late = (n: number) => postToThirdPartyPages({ type: "Test/Late", options: { n } });
  form(500, { bInnerExt: true }, () => {});
  late(1);
  expect(hooks.isRequestTypeRegistered(500)).toBe(false);
  acceptThirdPartyHooks();
  expect(hooks.hasPhoneForm(500)).toBe(true);
  // This message passes the messenger at once but waits in the dispatcher, which has no processor
  // for its type yet. The first one waited in both places.
  late(2);
  thirdPartyMessageDispatcher.RegisterProcessor("Test/Late", ({ options }: { options: { n: number } }) =>
    seen.push(options.n),
  );
  expect([late(3), seen]).toEqual([true, [1, 2, 3]]);
});

it("messages without a required value are dropped; a request type may have no form", () => {
  // Type 501 lacks `bInnerExt`, which the registration needs, so its callback isn't stored. Type
  // 502 is stored with null as its form builder.
  form(501, {}, () => {});
  form(502, { bInnerExt: true });
  form(503, { bInnerExt: true }, () => {});
  expect([501, 502, 503].map((type) => [hooks.isRequestTypeRegistered(type), hooks.hasPhoneForm(type)])).toEqual([
    [false, false],
    [true, false],
    [true, true],
  ]);
  for (const stName of ["old", "new"]) postToThirdPartyPages({ type: "WFS/AddWft", iOption: { stName, nId: 504 } });
  expect(hooks.GetWftEntityById(504)?.stName).toBe("new");
});

it("the shell finds what a third-party module registers for a request type", () => {
  const [hear, tell, click, complete] = [vi.fn(), vi.fn(() => "two days"), vi.fn(), vi.fn()];
  // The type is passed as the text "505" and must be found under the number 505.
  postToThirdPartyPages({
    type: "WorkFlow/AddWftEvent",
    callback: hear,
    options: { nWft: "505", stEventName: "OnSubmit" },
  });
  postToThirdPartyPages({ type: "WorkFlow/GetApplicantForm", iOption: { nWftType: 505, callback: complete } });
  postToThirdPartyPages({ type: "Todo/TodoListShow", callback: tell, options: { nType: 505 } });
  postToThirdPartyPages({ type: "Todo/TodoListItemClick", callback: click, options: { nType: 505 } });
  // Two registrations have this name. Without a callback, only the one for `gLoadJsUrls` applies.
  postToThirdPartyPages({ type: "User/EditWinBeforeLoaded", options: { gLoadJsUrls: ["a.js", "b.js"] } });
  hooks.runApplicantFormHook(505, "given" as never);
  hooks.openTodoEditor(505, "7");
  expect([hooks.getActionHook(505, "OnSubmit"), hooks.todoTextOf(505, "7")]).toEqual([hear, "two days"]);
  expect([complete.mock.calls, click.mock.calls, hooks.getTodoTitlesByType()[505]]).toEqual([[["given"]], [["7"]], ""]);
  expect(hooks.GetEditWorkFlowLoadBModJs()).toEqual(["a.js", "b.js"]);
});

it("registrations for the desktop client are stored and can be read", () => {
  hooks.AddBModStartMenuItem([{ text: "a" }]);
  postToThirdPartyPages({ type: "StartMenu/BeforeLoaded", options: { mixMenuItem: { text: "b" } } });
  hooks.AddGetDirtyCbs(() => false);
  // An array with one item and a single item make two. Without any callback, ShouldHide gives
  // true.
  expect([hooks.GetBModStartMenuItem().length, hooks.IsDirty(), hooks.ShouldHide(null)]).toEqual([2, false, true]);
  hooks.AddGetDirtyCbs(() => true);
  hooks.AddHideQueryCbs(() => false);
  expect([hooks.IsDirty(), hooks.ShouldHide(null)]).toEqual([true, false]);
});
