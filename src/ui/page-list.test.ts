import { describe, expect, it } from "vitest";
import { type LoadOptions, PageList } from "./page-list.ts";

interface Row {
  id: string;
}

function longList(length: number, inPage = (page: Row[]) => page) {
  const rows: Row[] = Array.from({ length }, (_, index) => ({ id: String(index) }));
  const asked: number[][] = [];
  const failures: string[] = [];
  let fail = false;
  const waiting: (() => void)[] = [];
  const list = new PageList<Row>({
    async load({ nOffset, nLimit }) {
      asked.push([nOffset, nLimit]);
      if (fail) return { bOk: false, stErrId: "err.network", stErrMsg: "" };
      const value = inPage(rows.slice(nOffset, nOffset + nLimit));
      if (waiting.length > 0) await new Promise<void>((resolve) => waiting.push(resolve));
      return { bOk: true, value };
    },
    id: (row) => row.id,
    failed: (answer) => failures.push(answer.stErrId),
  });
  const shown = () => [list.rows[0]?.id, list.rows.at(-1)?.id, list.rows.length];
  return { list, rows, asked, failures, waiting, shown, setFail: (value: boolean) => (fail = value) };
}

describe("a long list", () => {
  it("holds the pages around its reader, down and up again", async () => {
    const { list, asked, shown } = longList(130);
    await list.load();
    for (let page = 0; page < 6; page += 1) await list.load({ bIsBottomLoad: true });
    expect([shown(), list.bHasNext, list.hasPrevious]).toEqual([["40", "129", 90], false, true]);
    await list.load({ bIsTopLoad: true });
    await list.load({ bIsTopLoad: true });
    expect([shown(), list.bHasNext, list.hasPrevious]).toEqual([["0", "99", 100], true, false]);
    expect(asked.slice(-2)).toEqual([
      [20, 21],
      [0, 21],
    ]);
    await list.load({ bIsBottomLoad: true });
    expect(shown()).toEqual(["20", "119", 100]);
  });

  it("has every row, also when each page comes in another order than the list", async () => {
    const { list, rows } = longList(130, (page) => page.reverse());
    const seen = new Set<string>();
    const look = () => {
      for (const { id } of list.rows) seen.add(id);
    };
    await list.load();
    for (; list.bHasNext; look()) await list.load({ bIsBottomLoad: true });
    expect(seen.size).toBe(130);
    seen.clear();
    look();
    rows.unshift({ id: "new" });
    for (; list.hasPrevious; look()) await list.load({ bIsTopLoad: true });
    expect(seen.size).toBe(131);
  });

  it("asks again for a page that failed, and loses nothing", async () => {
    const { list, failures, shown, setFail } = longList(50);
    await list.load();
    setFail(true);
    await list.load({ bIsBottomLoad: true });
    await list.load();
    expect([shown(), list.bHasNext, failures.length, list.failed]).toEqual([["0", "19", 20], true, 2, {}]);
    setFail(false);
    await list.load({ bIsBottomLoad: true });
    expect([shown(), list.failed]).toEqual([["0", "39", 40], null]);
  });

  it("has an end also when the server gives the same page again and again", async () => {
    let asked = 0;
    const list = new PageList<Row>({
      async load({ nLimit }) {
        asked += 1;
        return { bOk: true, value: Array.from({ length: nLimit }, (_, index) => ({ id: String(index) })) };
      },
      id: (row) => row.id,
      failed: () => {},
    });
    await list.load();
    while (list.bHasNext && asked < 50) await list.load({ bIsBottomLoad: true });
    while (list.hasPrevious && asked < 50) await list.load({ bIsTopLoad: true });
    expect([list.rows.length, asked < 20]).toEqual([21, true]);
  });

  it("loses none of its rows when new ones arrive at its head", async () => {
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
    expect(down.size).toBe(160);
    rows.unshift({ id: "another" }, { id: "one more" });
    rows.unshift({ id: "pushed" });
    list.prepend({ id: "pushed" });
    await all({ bIsTopLoad: true }, () => list.hasPrevious);
    expect(list.rows.map(({ id }) => id)).toEqual(rows.slice(0, list.rows.length).map(({ id }) => id));
    rows.unshift({ id: "last" });
    list.prepend({ id: "last" });
    expect([list.rows[0]?.id, list.rows.length <= 100, list.bHasNext]).toEqual(["last", true, true]);
    expect((await all({ bIsBottomLoad: true }, () => list.bHasNext)).size).toBe(rows.length);
  });

  it("skips none of its rows when others vanish above, unseen", async () => {
    const { list, rows } = longList(90);
    await list.load();
    await list.load({ bIsBottomLoad: true });
    // more than a page of them, and the last one that is shown
    rows.splice(0, 25);
    rows.splice(
      rows.findIndex(({ id }) => id === "39"),
      1,
    );
    // belongs above what is shown
    rows.unshift({ id: "new" });
    await list.load({ bIsBottomLoad: true });
    while (list.bHasNext) await list.load({ bIsBottomLoad: true });
    expect(list.rows).toEqual(rows);
  });

  it("shows a row once that moves while a page is asked for in parts", async () => {
    const { list, rows, asked, waiting } = longList(60);
    await list.load();
    rows.splice(0, 2);
    waiting.push(() => {});
    const loaded = list.load({ bIsBottomLoad: true });
    await Promise.resolve();
    // the part above is asked for second
    rows.shift();
    for (const answer of waiting.splice(0)) answer();
    await loaded;
    expect([asked.length, new Set(list.rows.map(({ id }) => id)).size]).toEqual([3, list.rows.length]);
  });

  it("drops an answer from before a refresh", async () => {
    const { list, waiting, shown } = longList(60);
    await list.load();
    waiting.push(() => {});
    const late = list.load({ bIsBottomLoad: true });
    const fresh = list.load();
    await Promise.resolve();
    for (const answer of waiting.reverse()) answer();
    await Promise.all([late, fresh]);
    expect(shown()).toEqual(["0", "19", 20]);
  });

  it("is renewed at once at its top, and later for who reads further down", async () => {
    const { list, rows, asked, shown } = longList(60);
    list.invalidate();
    expect(asked).toEqual([]);
    await list.load();
    await list.load({ bIsBottomLoad: true });
    rows.unshift({ id: "new" });
    list.reachTop(false);
    list.invalidate();
    expect([shown(), asked.length]).toEqual([["0", "39", 40], 2]);
    list.reachTop(true);
    await expect.poll(shown).toEqual(["new", "18", 20]);
    list.reachTop(true);
    rows.shift();
    list.invalidate();
    await expect.poll(shown).toEqual(["0", "19", 20]);
    expect(asked.length).toBe(4);
  });

  it("tells nobody that it could not renew itself, offers to ask again, and does so itself", async () => {
    const { list, rows, failures, shown, setFail } = longList(60);
    await list.load();
    setFail(true);
    list.invalidate();
    await expect.poll(() => list.failed).not.toBeNull();
    expect([shown(), failures]).toEqual([["0", "19", 20], []]);
    await list.load(list.failed!);
    expect(failures).toEqual(["err.network"]);
    setFail(false);
    rows.unshift({ id: "new" });
    await expect.poll(shown).toEqual(["new", "18", 20]);
    expect([list.failed, failures.length]).toEqual([null, 1]);
  });

  it("skips no row when one is removed, and shows none twice when one moves", async () => {
    const { list, rows, shown } = longList(60);
    await list.load();
    rows.splice(3, 1);
    list.remove("3");
    await list.load({ bIsBottomLoad: true });
    expect([shown(), list.rows.some((row) => row.id === "20")]).toEqual([["0", "39", 39], true]);
    rows.unshift({ id: "new" });
    await list.load({ bIsBottomLoad: true });
    expect(new Set(list.rows.map((row) => row.id)).size).toBe(list.rows.length);
  });
});
