/*
 * Runs the paged list against a fake server backed by a plain array, and checks which rows show,
 * which ranges are requested and which failures are reported. Between loads the tests change the
 * array, switch failures on or hold responses back, to imitate a list that shifts, fails or
 * answers late. Row ids start out as the indexes, so expected ranges can be read as positions.
 * Many expectations rest on one rule: a new page must share a row with those already shown.
 */
import { describe, expect, it } from "vitest";
import { type LoadOptions, PageList } from "./page-list.ts";

interface Row {
  id: string;
}

/**
 * Builds the list and the controls of its server. `rows` is the server's live array, so changing
 * it affects the next request. `inPage` can reorder a page after it has been cut out, which leaves
 * the array itself as it was.
 */
function longList(length: number, inPage = (page: Row[]) => page) {
  const rows: Row[] = Array.from({ length }, (_, index) => ({ id: String(index) }));
  const requests: number[][] = [];
  const failures: string[] = [];
  let fail = false;
  const waiting: (() => void)[] = [];
  const list = new PageList<Row>({
    async load({ nOffset, nLimit }) {
      requests.push([nOffset, nLimit]);
      if (fail) return { bOk: false, stErrId: "err.network", stErrMsg: "" };
      const value = inPage(rows.slice(nOffset, nOffset + nLimit));
      // Any entry in `waiting` turns holding on, so tests push an empty function first. The page
      // was cut out above, so a held response carries the rows from the time of its request.
      if (waiting.length > 0) await new Promise<void>((resolve) => waiting.push(resolve));
      return { bOk: true, value };
    },
    id: (row) => row.id,
    failed: (failure) => failures.push(failure.stErrId),
  });
  const shown = () => [list.rows[0]?.id, list.rows.at(-1)?.id, list.rows.length];
  return { list, rows, requests, failures, waiting, shown, setFail: (value: boolean) => (fail = value) };
}

describe("a long list", () => {
  it("keeps the pages around the visible rows while the user scrolls down and up", async () => {
    const { list, requests, shown } = longList(130);
    await list.load();
    for (let page = 0; page < 6; page += 1) await list.load({ bIsBottomLoad: true });
    // The fifth page below makes 120 rows, so the top 20 are dropped. The sixth adds only 10, and
    // dropping another 20 leaves 40 to 129.
    expect([shown(), list.bHasNext, list.hasPrevious]).toEqual([["40", "129", 90], false, true]);
    await list.load({ bIsTopLoad: true });
    await list.load({ bIsTopLoad: true });
    expect([shown(), list.bHasNext, list.hasPrevious]).toEqual([["0", "99", 100], true, false]);
    // Each request reaches one row into the visible ones: with 40 rows above, it asks for 21 from
    // offset 20, which ends with row 40.
    expect(requests.slice(-2)).toEqual([
      [20, 21],
      [0, 21],
    ]);
    await list.load({ bIsBottomLoad: true });
    expect(shown()).toEqual(["20", "119", 100]);
  });

  it("shows each row, even if the server sorts each page separately", async () => {
    const { list, rows } = longList(130, (page) => page.reverse());
    const seen = new Set<string>();
    const addShown = () => {
      for (const { id } of list.rows) seen.add(id);
    };
    await list.load();
    // Rows are collected after each load, because later loads drop the pages at the other end.
    for (; list.bHasNext; addShown()) await list.load({ bIsBottomLoad: true });
    expect(seen.size).toBe(130);
    seen.clear();
    addShown();
    // This moves all rows down by one, so positions 20 to 40 now hold ids 19 to 39 and miss the
    // first visible row, 40. The list has to load on from position 41 until the pages meet.
    rows.unshift({ id: "new" });
    for (; list.hasPrevious; addShown()) await list.load({ bIsTopLoad: true });
    expect(seen.size).toBe(131);
  });

  it("skips no row after a page has failed", async () => {
    const { list, failures, shown, setFail } = longList(50);
    await list.load();
    setFail(true);
    await list.load({ bIsBottomLoad: true });
    await list.load();
    // The failed refresh came last, so `failed` holds no load direction. The rows and `bHasNext`
    // are as before, so the next load below asks for the same page again.
    expect([shown(), list.bHasNext, failures.length, list.failed]).toEqual([
      ["0", "19", 20],
      true,
      2,
      { stErrId: "err.network" },
    ]);
    setFail(false);
    await list.load({ bIsBottomLoad: true });
    expect([shown(), list.failed]).toEqual([["0", "39", 40], null]);
  });

  it("ends even if the server always returns the same page", async () => {
    let requests = 0;
    const list = new PageList<Row>({
      async load({ nLimit }) {
        requests += 1;
        return { bOk: true, value: Array.from({ length: nLimit }, (_, index) => ({ id: String(index) })) };
      },
      id: (row) => row.id,
      failed: () => {},
    });
    await list.load();
    // The first two loads give 21 rows. Six more pages without a new row end the way down, and
    // seven loads lead back up, 15 requests in all. The limit of 50 only keeps a broken list from
    // looping forever.
    while (list.bHasNext && requests < 50) await list.load({ bIsBottomLoad: true });
    while (list.hasPrevious && requests < 50) await list.load({ bIsTopLoad: true });
    expect([list.rows.length, requests < 20]).toEqual([21, true]);
  });

  it("skips no row when new rows are added at its head", async () => {
    const { list, rows } = longList(160);
    const all = async (o: LoadOptions, has: () => boolean) => {
      const seen = new Set(list.rows.map(({ id }) => id));
      while (has()) {
        await list.load(o);
        for (const { id } of list.rows) seen.add(id);
      }
      return seen;
    };
    await list.load();
    rows.unshift({ id: "silent" });
    const down = await all({ bIsBottomLoad: true }, () => list.bHasNext);
    // The count is 160 and not 161, because "silent" was added above the first loaded row.
    expect(down.size).toBe(160);
    rows.unshift({ id: "another" }, { id: "one more" });
    rows.unshift({ id: "pushed" });
    // Rows above are still unloaded here, so the pushed row only raises their count and appears
    // later with its page.
    list.prepend({ id: "pushed" });
    await all({ bIsTopLoad: true }, () => list.hasPrevious);
    expect(list.rows.map(({ id }) => id)).toEqual(rows.slice(0, list.rows.length).map(({ id }) => id));
    rows.unshift({ id: "last" });
    list.prepend({ id: "last" });
    // At the top of the list the pushed row shows at once, and surplus pages leave at the bottom.
    expect([list.rows[0]?.id, list.rows.length <= 100, list.bHasNext]).toEqual(["last", true, true]);
    expect((await all({ bIsBottomLoad: true }, () => list.bHasNext)).size).toBe(rows.length);
  });

  it("skips no row when rows above are removed on the server", async () => {
    const { list, rows } = longList(90);
    await list.load();
    await list.load({ bIsBottomLoad: true });
    // remove more than a page above the visible rows, and also the last visible row
    rows.splice(0, 25);
    rows.splice(
      rows.findIndex(({ id }) => id === "39"),
      1,
    );
    // add a row above the visible ones
    rows.unshift({ id: "new" });
    // Position 39 now holds id 64, so positions 39 to 59 share nothing with the visible rows.
    // Neither do positions 19 to 38. Positions 0 to 18 do, and as they start the list, the 60
    // loaded rows replace the old ones.
    await list.load({ bIsBottomLoad: true });
    while (list.bHasNext) await list.load({ bIsBottomLoad: true });
    expect(list.rows).toEqual(rows);
  });

  it("shows a row only once if it moves between two requests for the same page", async () => {
    const { list, rows, requests, waiting } = longList(60);
    await list.load();
    rows.splice(0, 2);
    waiting.push(() => {});
    const loaded = list.load({ bIsBottomLoad: true });
    await Promise.resolve();
    // remove a row before the second request, which loads the rows above
    rows.shift();
    // Emptying the queue also turns holding off, so the second request is answered without
    // waiting.
    for (const respond of waiting.splice(0)) respond();
    await loaded;
    // Row 21 is in both responses: the first held ids 21 to 41, and after the removal positions 0
    // to 18 hold 3 to 21.
    expect([requests.length, new Set(list.rows.map(({ id }) => id)).size]).toEqual([3, list.rows.length]);
  });

  it("ignores responses to requests from before a refresh", async () => {
    const { list, waiting, shown } = longList(60);
    await list.load();
    waiting.push(() => {});
    const late = list.load({ bIsBottomLoad: true });
    const fresh = list.load();
    await Promise.resolve();
    // In reverse order the refresh is answered first and the older page last. If that page were
    // still added, 40 rows would show.
    for (const respond of waiting.reverse()) respond();
    await Promise.all([late, fresh]);
    expect(shown()).toEqual(["0", "19", 20]);
  });

  it("refreshes at once if the user is at its top, else when they return there", async () => {
    const { list, rows, requests, shown } = longList(60);
    list.invalidate();
    expect(requests).toEqual([]);
    await list.load();
    await list.load({ bIsBottomLoad: true });
    rows.unshift({ id: "new" });
    list.onTopChanged(false);
    list.invalidate();
    expect([shown(), requests.length]).toEqual([["0", "39", 40], 2]);
    list.onTopChanged(true);
    await expect.poll(shown).toEqual(["new", "18", 20]);
    list.onTopChanged(true);
    rows.shift();
    list.invalidate();
    await expect.poll(shown).toEqual(["0", "19", 20]);
    // The first page, one page below and two refreshes make four, so reaching the top with nothing
    // stale sends no request.
    expect(requests.length).toBe(4);
  });

  it("shows a retry button, not an error, when an automatic refresh fails, and retries automatically", async () => {
    const { list, rows, failures, shown, setFail } = longList(60);
    await list.load();
    setFail(true);
    list.invalidate();
    // The first quiet failure sets nothing while rows show. Only a failed repeat sets `failed`, so
    // the test has to poll.
    await expect.poll(() => list.failed).not.toBeNull();
    expect([shown(), failures]).toEqual([["0", "19", 20], []]);
    await list.load({ bShowLoadMask: false });
    expect(failures).toEqual([]);
    await list.load();
    expect(failures).toEqual(["err.network"]);
    setFail(false);
    rows.unshift({ id: "new" });
    // No load is called here: the automatic retry alone must bring the new row.
    await expect.poll(shown).toEqual(["new", "18", 20]);
    expect([list.failed, failures.length]).toEqual([null, 1]);
  });

  it("skips no row when one is removed, and shows none twice when one is added", async () => {
    const { list, rows, shown } = longList(60);
    await list.load();
    rows.splice(3, 1);
    list.remove("3");
    await list.load({ bIsBottomLoad: true });
    // With 19 rows left, the next page starts at position 18, which is id 19 now, so row 20
    // follows without a gap.
    expect([shown(), list.rows.some((row) => row.id === "20")]).toEqual([["0", "39", 39], true]);
    rows.unshift({ id: "new" });
    await list.load({ bIsBottomLoad: true });
    expect(new Set(list.rows.map((row) => row.id)).size).toBe(list.rows.length);
  });
});
