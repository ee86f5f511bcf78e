/*
 * Checks the order in which a `ModuleView` loads its first data, shows its panel and runs the
 * actions given to it. A fake panel counts its loads and collects what the actions push to
 * `shown`. The tests play the view script's part by calling `attachPanel` or `markAsFailed`.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { pageUi } from "../app/page-ui.ts";
import { viewport } from "../ui/viewport.ts";
import { ModuleView, type Panel } from "./module-view.ts";

class NoticePanel implements Panel {
  name = "Notices";
  component = {};
  GoBack = () => {};
  readonly shown: string[] = [];
  readonly LoadFirst = vi.fn(async (): Promise<unknown> => true);
}

let panel: NoticePanel;
let view: ModuleView<NoticePanel>;
// The viewport is shared by the tests, so a panel shown by one would still be active in the next.
beforeEach(() => {
  viewport.state.active = null;
  panel = new NoticePanel();
  view = new ModuleView();
});

it("a tap before the view has loaded waits for the first load, and only the latest tap counts", async () => {
  view.open();
  view.open(({ shown }) => shown.push("old"));
  view.open(({ shown }) => shown.push("new"));
  let finishLoading = (_: boolean) => {};
  panel.LoadFirst.mockReturnValue(new Promise((resolve) => (finishLoading = resolve)));
  const completed = view.attachPanel(panel, true);
  expect(viewport.active).toBe(null);
  finishLoading(true);
  await completed;
  expect([viewport.active, panel.shown]).toEqual([panel, ["new"]]);
  // Opening without an action clears the earlier one, so "new" isn't pushed twice.
  view.open();
  expect(panel.shown).toEqual(["new"]);
  expect(panel.LoadFirst).toHaveBeenCalledTimes(1);
});

it("pushed events wait until the view has loaded", async () => {
  view.runWhenLoaded(({ shown }) => shown.push("first"));
  await view.attachPanel(panel, false);
  view.runWhenLoaded(({ shown }) => shown.push("second"));
  expect(panel.shown).toEqual(["first", "second"]);
  expect([viewport.active, panel.LoadFirst.mock.calls.length]).toEqual([null, 0]);
});

// The load in `attachPanel` returns false, the second rejects and shows the only box, and the
// third succeeds. Two openings in a row share one load, so each round adds at most one call, and
// the last round adds none.
it("each opening retries the first load until it has succeeded", async () => {
  const showBox = vi.spyOn(pageUi, "showBox").mockReturnValue();
  panel.LoadFirst.mockResolvedValueOnce(false).mockRejectedValueOnce("no network");
  await view.attachPanel(panel, true);
  for (const calls of [2, 3, 3]) {
    view.open();
    view.open();
    await new Promise((resolve) => setTimeout(resolve));
    expect(panel.LoadFirst).toHaveBeenCalledTimes(calls);
  }
  expect(showBox).toHaveBeenCalledTimes(1);
});

it("a view that can't be loaded shows an error only when the user taps its row, and then each time", () => {
  const showBox = vi.spyOn(pageUi, "showBox").mockReturnValue();
  // Drops calls counted by the spy in an earlier test.
  showBox.mockClear();
  view.runWhenLoaded(() => {});
  view.markAsFailed("404");
  expect(showBox).not.toHaveBeenCalled();
  view.open();
  view.open();
  expect(showBox).toHaveBeenCalledTimes(2);
});
