// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { ComboBoxField } from "./combo-box.ts";
import { type ChoiceRow, MultiContentSelectField } from "./multi-content-select.ts";
import { SuggestSelectField } from "./suggest-select.ts";

beforeEach(() => {
  // StartFilter updates the matches after a delay, so the tests move a fake clock forward instead
  // of waiting.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Each row has a value, a text and another spelling to search by. The tests share this array, so a
 * test that needs another order must copy it first.
 */
const cities: ChoiceRow[] = [
  [1, "郑州", "zhengzhou"],
  [2, "ZhuHai", ""],
  [3, "Beijing", "bj"],
];

describe("a select field with a search", () => {
  function typed(text: string, config = {}): string[] {
    const field = new SuggestSelectField({ ggmixData: cities, ...config });
    field.open();
    field.state.search = text;
    field.StartFilter();
    vi.advanceTimersByTime(200);
    return field.state.matches.map(field.textOf);
  }

  // "zh" finds the first city by its other spelling and ZhuHai by its name, regardless of case.
  // Spaces around the text are ignored. "/(" would be an invalid regular expression, and must find
  // nothing rather than throw.
  it.each([
    ["zh", ["郑州", "ZhuHai"]],
    [" bj ", ["Beijing"]],
    ["", ["郑州", "ZhuHai", "Beijing"]],
    ["/(", []],
  ])("finds %j by name or other spelling", (text, found) => {
    expect(typed(text)).toEqual(found);
  });

  it("shows all choices if its search is turned off", () => {
    expect(typed("zh", { bQuichSearch: false })).toHaveLength(3);
  });
});

describe("a text field with suggestions", () => {
  // The value and the text differ, so that the test can tell which of them the field takes over.
  const rows: ChoiceRow[] = [["red", "Red!", ""]];
  const open = (config = {}) => {
    const fnChange = vi.fn();
    const field = new ComboBoxField({ bUseSimpleFields: true, ggmixData: rows, fnChange, ...config });
    field.ShowPicker();
    return { field, list: field.GetSelectField(), fnChange };
  };

  it("takes the value of the chosen row, or any other text", () => {
    const { field, list, fnChange } = open();
    list.choose(rows[0]!);
    expect([field.getValue(), list.state.isOpen]).toEqual(["red", false]);
    field.setValue("reddish");
    // The two calls come from the chosen row and from "reddish". Setting a text that the field
    // already has would add none.
    expect([field.getValue(), fnChange.mock.calls.length]).toEqual(["reddish", 2]);
  });

  it("opens no list if it is read-only or has no suggestions", () => {
    // ShowPicker returns before it opens the list in both cases.
    expect(open({ ggmixData: [] }).list.state.isOpen).toBe(false);
    expect(open({ readOnly: true }).list.state.isOpen).toBe(false);
  });
});

describe("the searchable picker", () => {
  const make = (config = {}) =>
    new MultiContentSelectField({ bUseSimpleFields: true, ggmixInitData: cities, value: 3, ...config });

  it("has no value while it is open, and restores it if the user goes back", () => {
    const field = make();
    field.open();
    // The text of the current value, 3, is filled in as the search, so Beijing is the only match
    // at first.
    expect([field.GetValue(), field.state.search, field.state.matches.length]).toEqual(["", "Beijing", 1]);
    field.OnCancel();
    expect([field.GetValue(), field.getText()]).toEqual([3, "Beijing"]);
  });

  it("shows choices that a callback adds to the matches", () => {
    const field = make({
      // The callback changes the array of matches in place. It adds its row only when nothing was
      // found, so opening with "Beijing" leaves the matches alone.
      fnFilterCb: (matches: ChoiceRow[]) => matches.length === 0 && matches.push([9, "Somebody", ""]),
    });
    field.open();
    field.state.search = "nobody";
    field.StartFilter();
    vi.advanceTimersByTime(200);
    expect(field.state.matches.map(field.textOf)).toEqual(["Somebody"]);
    // these rows show without being searched
    field.SetListData([...cities].reverse());
    expect(field.state.matches.map(field.valueOf)).toEqual([3, 2, 1]);
  });

  it("calls its callbacks in a fixed order, after the page has closed", () => {
    const calls: string[] = [];
    const add = (name: string) => () => void calls.push(name);
    const callbacks = {
      fnCancelCb: add("closed"),
      fnListItemTapCb: add("row"),
      fnSearchListItemTapCb: add("match"),
      fnEveryListTapCb: add("every"),
    };
    // The setting decides which of the two row callbacks runs: the one for matches if it is true,
    // the other if it is false. fnCancelCb runs although a row was chosen, and comes first because
    // the page closes before the others are called.
    for (const bShowSearchList of [true, false]) {
      const field = make({ ...callbacks, bShowSearchList });
      field.open();
      field.choose(cities[0]!);
      expect(field.GetValue()).toBe(1);
    }
    expect(calls).toEqual(["closed", "match", "every", "closed", "row", "every"]);
  });

  it("shows 30 rows and loads more on demand; OK doesn't close it while a required choice is missing", () => {
    // With 50 rows, the first 30 show and the remaining 20 come with the next request, after which
    // hasMore is false.
    const many = Array.from({ length: 50 }, (_, index): ChoiceRow => [index, `Row ${index}`, ""]);
    const field = make({ ggmixInitData: many, value: "", required: true });
    field.open();
    // The value is empty and required, so this call must leave the picker open.
    field.closeWithoutChoice();
    expect([field.state.matches.length, field.state.isOpen, field.state.hasMore]).toEqual([30, true, true]);
    field.showMoreMatches();
    expect([field.state.matches.length, field.state.hasMore]).toEqual([50, false]);
  });

  it("keeps a value that isn't among the rows, with the text that a callback returns for it", () => {
    // The rows have the values 1 to 3, so 9 has no text of its own and the callback supplies it.
    const field = make({ value: 9, fnTransDsiplayValue: (value: unknown) => `former ${value}` });
    expect([field.GetValue(), field.getText()]).toEqual([9, "former 9"]);
    // third-party code may pass a record without a value
    field.SetValue({ value: undefined as never });
    // A missing value counts as empty, and the text is then empty as well, not "former undefined".
    expect([field.GetValue(), field.getText()]).toEqual(["", ""]);
  });
});
