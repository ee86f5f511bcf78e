// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { ComboBoxField } from "./combo-box.ts";
import { MultiContentSelectField, type PickRow } from "./multi-content-select.ts";
import { SuggestSelectField } from "./suggest-select.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const cities: PickRow[] = [
  [1, "郑州", "zhengzhou"],
  [2, "ZhuHai", ""],
  [3, "Beijing", "bj"],
];

describe("a select narrowed by typing", () => {
  function typed(text: string, config = {}): string[] {
    const field = new SuggestSelectField({ ggmixData: cities, ...config });
    field.open();
    field.state.search = text;
    field.StartFilter();
    vi.advanceTimersByTime(200);
    return field.state.matches.map(field.textOf);
  }

  it.each([
    ["zh", ["郑州", "ZhuHai"]],
    [" bj ", ["Beijing"]],
    ["", ["郑州", "ZhuHai", "Beijing"]],
    ["/(", []],
  ])("finds %j by name or spelling", (text, found) => {
    expect(typed(text)).toEqual(found);
  });

  it("keeps the whole list when typing is not to narrow it", () => {
    expect(typed("zh", { bQuichSearch: false })).toHaveLength(3);
  });
});

describe("a text box with suggestions", () => {
  const rows: PickRow[] = [["red", "Red!", ""]];
  const open = (config = {}) => {
    const fnChange = vi.fn();
    const field = new ComboBoxField({ bUseSimpleFields: true, ggmixData: rows, fnChange, ...config });
    field.ShowPicker();
    return { field, list: field.GetSelectField(), fnChange };
  };

  it("takes the value of the chosen row, and any other text too", () => {
    const { field, list, fnChange } = open();
    list.choose(rows[0]!);
    expect([field.getValue(), list.state.isOpen]).toEqual(["red", false]);
    field.setValue("reddish");
    expect([field.getValue(), fnChange.mock.calls.length]).toEqual(["reddish", 2]);
  });

  it("opens no list that is empty or only to read", () => {
    expect(open({ ggmixData: [] }).list.state.isOpen).toBe(false);
    expect(open({ readOnly: true }).list.state.isOpen).toBe(false);
  });
});

describe("the searchable picker", () => {
  const make = (config = {}) =>
    new MultiContentSelectField({ bUseSimpleFields: true, ggmixInitData: cities, value: 3, ...config });

  it("is empty while open, and has its value again when nobody chose", () => {
    const field = make();
    field.open();
    expect([field.GetValue(), field.state.search, field.state.matches.length]).toEqual(["", "Beijing", 1]);
    field.GoBack();
    expect([field.GetValue(), field.fnSetRawValue()]).toEqual([3, "Beijing"]);
  });

  it("offers what its owner adds to the matches", () => {
    const field = make({
      fnFilterCb: (matches: PickRow[]) => matches.length === 0 && matches.push([9, "Somebody", ""]),
    });
    field.open();
    field.state.search = "nobody";
    field.StartFilter();
    vi.advanceTimersByTime(200);
    expect(field.state.matches.map(field.textOf)).toEqual(["Somebody"]);
    // all rows that it gives, whatever was searched for
    field.SetListData([...cities].reverse());
    expect(field.state.matches.map(field.valueOf)).toEqual([3, 2, 1]);
  });

  it("tells of a choice in this order, after the page has closed", () => {
    const told: string[] = [];
    const tell = (name: string) => () => void told.push(name);
    const callbacks = {
      fnCancelCb: tell("closed"),
      fnListItemTapCb: tell("row"),
      fnSearchListItemTapCb: tell("match"),
      fnEveryListTapCb: tell("every"),
    };
    for (const bShowSearchList of [true, false]) {
      const field = make({ ...callbacks, bShowSearchList });
      field.open();
      field.choose(cities[0]!);
      expect(field.GetValue()).toBe(1);
    }
    expect(told).toEqual(["closed", "match", "every", "closed", "row", "every"]);
  });

  it("shows 30 rows, and more when asked, and stays open on OK while a required choice is missing", () => {
    const many = Array.from({ length: 50 }, (_, index): PickRow => [index, `Row ${index}`, ""]);
    const field = make({ ggmixInitData: many, value: "", required: true });
    field.open();
    field.OnOk();
    expect([field.state.matches.length, field.state.isOpen, field.state.hasMore]).toEqual([30, true, true]);
    field.showMore();
    expect([field.state.matches.length, field.state.hasMore]).toEqual([50, false]);
  });

  it("keeps a value that no row holds, with the caller's text for it", () => {
    const field = make({ value: 9, fnTransDsiplayValue: (value: unknown) => `former ${value}` });
    expect([field.GetValue(), field.fnSetRawValue()]).toEqual([9, "former 9"]);
    // a model of others may lack the value
    field.SetValue({ value: undefined as never });
    expect([field.GetValue(), field.fnSetRawValue()]).toEqual(["", ""]);
  });
});
