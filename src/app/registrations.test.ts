import { describe, expect, it, vi } from "vitest";
import { AddGeoLocation, GetAllGeoLocation, geo } from "./context.ts";
import { hooks } from "./hook-registry.ts";
import { GetUserDetailTopBtn, RegistUserDetailTopBtn } from "./user-buttons.ts";

const type = (nId: number) => ({ nId, stName: `T${nId}`, bCanRevoke: true, stCategory: "" });

describe("registrations of business modules", () => {
  it("sorts request types by id", () => {
    hooks.AddWfsType(type(67104));
    hooks.AddWfsType(type(66577));
    expect(hooks.GetWft().map(([name, id]) => [name, id])).toEqual([
      ["T66577", 66577],
      ["T67104", 67104],
    ]);
    expect(hooks.GetWft({ bSecondEleForDisplay: true })[0]!.slice(0, 2)).toEqual([66577, "T66577"]);
  });

  it("calls only the latest hook of a type, and none for other types", () => {
    const [first, second] = [vi.fn(), vi.fn()];
    hooks.AddTodoTypeForShowEditor(7, first, "First");
    hooks.AddTodoTypeForShowEditor(7, second);
    hooks.ShowEditorByTodoType(7, "42");
    hooks.ShowEditorByTodoType(8, "42");
    expect([first.mock.calls, second.mock.calls, hooks.GetAllTodoTaskType()]).toEqual([[], [["42"]], { 7: "" }]);
    hooks.AddEditWfeGetApplicantFormCallBack(5, first);
    hooks.AddEditWfeGetApplicantFormCallBack(5, null);
    hooks.DoEditWfeGetApplicantFormCallback(5, "form" as never);
    expect(first.mock.calls).toEqual([["form"]]);
    hooks.AddWftEventCb(5, "OnFinished", first);
    expect([hooks.GetEventCb(5, "OnSave"), hooks.GetEventCb(6, "OnFinished")]).toEqual([undefined, null]);
  });

  it("sorts the buttons of the user card and ignores those without text", () => {
    for (const [nTag, text] of [
      [4000, "Vacation"],
      [2000, "Todo"],
      [1, ""],
    ] as const)
      RegistUserDetailTopBtn({ nTag, text });
    expect(GetUserDetailTopBtn().map(({ text }) => text)).toEqual(["Todo", "Vacation"]);
  });
});

describe("positions", () => {
  it("keeps only the latest ones", () => {
    geo.maxCount = 2;
    AddGeoLocation(null);
    for (const fLongitude of [1, 2, 3]) AddGeoLocation({ fLongitude, fAatitude: 0, fAccuracy: false });
    expect(GetAllGeoLocation().map(({ fLongitude }) => fLongitude)).toEqual([2, 3]);
  });
});
