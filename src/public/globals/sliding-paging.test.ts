import { expect, it } from "vitest";
import { SlidingPagingStruct, ThirdPartyPageList } from "./sliding-paging.ts";

it("a third-party list keeps 100 rows, and loads more only near its ends", () => {
  const loads: object[] = [];
  const paging = new SlidingPagingStruct({ fnLoadMore: (o) => loads.push(o) });
  const removed: string[] = [];
  const take = (nLoadCount: number) => {
    paging.OnAfterLoadData({
      nLoadCount,
      fnTopRemoveBottom: (count) => removed.push(`bottom ${count}`),
      fnBottomRemoveTop: (count) => removed.push(`top ${count}`),
    });
    paging.UpdateStatus({ nLoadCount });
  };
  const scroll = (nCurrentY: number) => paging.OnScrollChange({ nMinTop: 0, nMaxBottom: 1000, nCurrentY });
  expect(paging.nScrollDirection).toBe(paging.INIT_NOSCROLL);
  take(20);
  scroll(0);
  scroll(500);
  expect(paging.nScrollDirection).toBe(paging.SCROLLDOWN);
  for (let page = 0; page < 5; page += 1) {
    scroll(900);
    take(20);
  }
  expect([paging.nBottomOffset, paging.nDisplayCount, removed.at(-1)]).toEqual([120, 100, "top 20"]);
  expect(loads).toEqual(Array(5).fill({ bIsBottomLoad: true }));
  paging.bHasNext = false;
  scroll(0);
  expect([loads.at(-1), paging.GetTopStartPosition(), paging.GetPrevPageSize()]).toEqual([{ bIsTopLoad: true }, 0, 20]);
  take(20);
  expect([removed.at(-1), paging.ExistPrevPage(), paging.ExistNextPage()]).toEqual(["bottom 20", false, true]);
});

it("a list tells third-party code what to request next, and begins again after a reset", () => {
  const list = new ThirdPartyPageList({ load: async () => ({ bOk: true, value: [] }), id: String, failed() {} });
  const nextPage = () => [list.GetCurOffset(), list.GetPageSize()];
  const pages = [nextPage()];
  for (const nLoadCount of [20, 5]) {
    list.UpdateStatus({ nLoadCount });
    pages.push(nextPage());
  }
  list.ResetStatus();
  expect([...pages, nextPage()]).toEqual([
    [0, 20],
    [20, 20],
    [25, 20],
    [0, 20],
  ]);
});
