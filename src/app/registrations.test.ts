import { describe, expect, it, vi } from "vitest";
import { AddGeoLocation, GetAllGeoLocation, geoState } from "./context.ts";
import { moduleHooks } from "./hook-registry.ts";
import { listUserDetailButtons, RegistUserDetailTopBtn } from "./user-buttons.ts";

const type = (nId: number) => ({ nId, stName: `T${nId}`, bCanRevoke: true, stCategory: "" });

describe("registrations of business modules", () => {
  it("sorts request types by id", () => {
    // The larger id is registered first, so the expected order can't come from the order of the
    // calls.
    moduleHooks.addRequestType(type(67104));
    moduleHooks.addRequestType(type(66577));
    expect(moduleHooks.listRequestTypes().map(([name, id]) => [name, id])).toEqual([
      ["T66577", 66577],
      ["T67104", 67104],
    ]);
    expect(moduleHooks.listRequestTypes({ bSecondEleForDisplay: true })[0]!.slice(0, 2)).toEqual([66577, "T66577"]);
  });

  it("calls only the latest hook of a type, and none for other types", () => {
    const [first, second] = [vi.fn(), vi.fn()];
    // The second editor for type 7 also replaces the title; without one the title is "".
    moduleHooks.addTodoEditor(7, first, "First");
    moduleHooks.addTodoEditor(7, second);
    moduleHooks.openTodoEditor(7, "42");
    moduleHooks.openTodoEditor(8, "42");
    expect([first.mock.calls, second.mock.calls, moduleHooks.getTodoTitlesByType()]).toEqual([[], [["42"]], { 7: "" }]);
    moduleHooks.addApplicantFormHook(5, first);
    // Registering null keeps the earlier hook: the run below still reaches `first`.
    moduleHooks.addApplicantFormHook(5, null);
    moduleHooks.runApplicantFormHook(5, "form" as never);
    expect(first.mock.calls).toEqual([["form"]]);
    moduleHooks.addActionHook(5, "OnFinished", first);
    // A type with hooks gives undefined for another event, a type without any gives null.
    expect([moduleHooks.getActionHook(5, "OnSave"), moduleHooks.getActionHook(6, "OnFinished")]).toEqual([
      undefined,
      null,
    ]);
  });

  it("sorts the buttons of the user card and ignores those without text", () => {
    for (const [nTag, text] of [
      [4000, "Vacation"],
      [2000, "Todo"],
      [1, ""],
    ] as const)
      RegistUserDetailTopBtn({ nTag, text });
    expect(listUserDetailButtons().map(({ text }) => text)).toEqual(["Todo", "Vacation"]);
  });
});

describe("positions", () => {
  it("keeps only the latest ones", () => {
    geoState.maxRecentCount = 2;
    AddGeoLocation(null);
    // With a limit of 2, position 1 is dropped and the rest stay oldest first.
    for (const fLongitude of [1, 2, 3]) AddGeoLocation({ fLongitude, fAatitude: 0, fAccuracy: false });
    expect(GetAllGeoLocation().map(({ fLongitude }) => fLongitude)).toEqual([2, 3]);
  });
});
