/*
 * Compares conversions of dates, numbers, texts and config values with fixed results. Many cases
 * are rows of a table that also fill in the test's name. The time zone is the one piece of outer
 * state that the tests change, and it is put back after each date test. One test measures elapsed
 * time and so depends on the speed of the machine.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "./config.ts";
import { copyValue, readDisplayValue } from "./config-values.ts";
import * as time from "./date-time.ts";
import { FormatBigId, roundDecimals, ToFixedStr } from "./numbers.ts";
import { departmentPathInBranch } from "./record-paths.ts";
import { IsEmpty, linkWebAddresses, markupToPlainText, ParseJson } from "./text.ts";

describe("dates and times", () => {
  // Midnight UTC of 2024-03-05, in microseconds.
  const day = 1709596800000000;
  afterEach(() => vi.unstubAllEnvs());

  // One zone lies ahead of UTC and one behind, so a mix-up of local and UTC days would show in at
  // least one of them.
  it.each(["Asia/Shanghai", "America/New_York"])("preserves days and shows times in local time in %s", (zone) => {
    vi.stubEnv("TZ", zone);
    expect([time.dayToMicroseconds("2024-03-05"), time.formatStoredDay(String(day))]).toEqual([day, "2024-03-05"]);
    // The same instant is 08:00 at UTC+8 and 19:00 of the day before at UTC-5.
    expect(time.formatStoredTime(day)).toBe(zone === "Asia/Shanghai" ? "2024-03-05 08:00:00" : "2024-03-04 19:00:00");
    const instant = time.dateTimeToMicroseconds("2024-03-05 08:30");
    expect(time.dateTimeToMicroseconds("2024-03-05 08:30:00")).toBe(instant);
    expect(time.formatStoredTime(instant, time.TimeFormat.YMDHM)).toBe("2024-03-05 08:30");
  });

  it("reads 24:00, and formats times without separators", () => {
    expect(["24:00", "08:30", ""].map(time.GetMinutes)).toEqual([1440, 510, 0]);
    expect(time.GetNowDateTime({ stFormat: time.TimeFormat.YYYYMMDDHHMMSS })).toMatch(/^\d{14}$/);
  });

  it("shows an empty text if no time is set", () => {
    // The long number is 2^63 - 1, which stays positive as a signed number but lies beyond the
    // latest Date.
    for (const none of [time.unsetTime, "", Number.NaN, null, "9223372036854775807"]) {
      expect(time.formatStoredDay(none)).toBe("");
    }
    expect(time.formatStoredDay("0")).toBe("1970-01-01");
    // These texts lack a day of the month, any content, and a time of day, in this order.
    const written = [
      time.dayToMicroseconds("2024-03"),
      time.dayToMicroseconds(null),
      time.dateTimeToMicroseconds("2024-03-05"),
    ];
    expect(written).toEqual(Array(3).fill(time.unsetTime));
  });

  // 1440 keeps its own text as the end of a day, whereas 2880 wraps to 0 even with the end flag
  // set.
  it.each([
    [0, false, "00:00"],
    [0, true, "24:00"],
    [1440, false, "24:00"],
    [1500, false, "01:00"],
    [-30, false, "23:30"],
    [-1440, false, ""],
    [2880, true, "00:00"],
  ])("shows minute %s of the day (end: %s) as %s", (minutes, end, text) => {
    expect(time.FormatTimeByOffsetMinutes(minutes, end)).toBe(text);
  });

  // The rows for 2000 and 2100 cover the century rule for leap years. In the last row, 2 - 13 =
  // -11 months from January 2024 leads to February 2023, whose last day is 28.
  it.each([
    ["2024-01-31", 1, -1, "2024-02-28"],
    ["2024-04-30", 1, 0, "2024-05-31"],
    ["2024-12-31", 1, 0, "2025-01-31"],
    ["2000-01-31", 1, 0, "2000-02-29"],
    ["2100-01-31", 1, 0, "2100-02-28"],
    ["2024-02-29", 12, -1, "2025-02-27"],
    ["2023-11-15", 3, -1, "2024-02-14"],
    ["2024-01-25", -1, 0, "2023-12-25"],
    ["2024-03-31", -13, 0, "2023-02-28"],
  ])("adds months: %s + %s months, %s days = %s", (start, months, days, end) => {
    expect(time.AddUTCMonth(start, months, "-", days)).toBe(end);
  });
});

describe("numbers", () => {
  // Numbers such as 2.01 and 1.005 have no exact binary form: 2.01 * 100 gives slightly less than
  // 201, so plainly cutting off digits would lose a cent. Without `bRound`, 3.456 is cut to 3.45,
  // yet 2.3 must stay 2.30.
  it.each([
    ["", {}, ""],
    ["x", {}, ""],
    ["12", {}, "12.00"],
    [2.01, { bAuto: true }, "2.01"],
    [16.31, { bAuto: true }, "16.31"],
    [42949672.96, { bAuto: true }, "42949672.96"],
    [7.5, { bAuto: true }, "7.5"],
    [8, { bAuto: true }, "8"],
    [2.3, { bRound: false }, "2.30"],
    ["3.456", { bRound: false }, "3.45"],
    [1.005, {}, "1.01"],
    [0.25, { nDigit: 1 }, "0.3"],
    [1e-7, {}, "0.00"],
  ])("writes %s with %o as %s", (value, options, text) => {
    expect(ToFixedStr(value, options)).toBe(text);
  });

  it("rounds to two decimals unless another number above 0 is given", () => {
    expect([roundDecimals(1.239, 0), roundDecimals(0.1 + 0.2), roundDecimals(1.25, 1)]).toEqual([1.24, 0.3, 1.3]);
  });

  // Seven digits stay ungrouped. Longer ids are split after four digits, and the rest stays joined
  // in the last group.
  it.each([
    ["1234567", "1234567"],
    ["12345678", "1234-5678"],
    ["12345678901", "1234-5678901"],
    ["727415193600000000", "7274-1519-3600-000000"],
  ])("groups the id %s as %s", (id, text) => {
    expect(FormatBigId(id)).toBe(text);
  });
});

describe("texts and values", () => {
  it("recognises empty values", () => {
    expect([0, false, () => 1].map((value) => IsEmpty(value))).toEqual([false, false, false]);
    // A 0 alone isn't empty, but an object whose fields are 0 and "" counts as empty with this
    // second argument.
    expect([[], { a: 0, b: "" }, { a: 1 }].map((value) => IsEmpty(value, { x: 1 }))).toEqual([true, true, false]);
  });

  it("removes tags and decodes entities once", () => {
    // A second decoding pass would turn the result into "<".
    expect(markupToPlainText("&amp;lt;")).toBe("&lt;");
    expect(markupToPlainText("&amp;lt;&#39;", { bUseRegExp: true })).toBe("&lt;'");
    // The last "<" is followed by a space and so must survive as text.
    expect(markupToPlainText("<b>a&#x41;</b> < b")).toBe("aA < b");
  });

  it("turns web addresses into links and escapes the rest", () => {
    const markup = linkWebAddresses('<img src=x onerror="a"> www.a.com/?a=1&b=2"');
    expect(markup).not.toContain("<img");
    expect(markup).toContain('href="http://www.a.com/?a=1&amp;b=2"');
  });

  // A search that rescans the rest of the text from each character would take quadratic time on
  // these inputs and exceed the limit.
  it("handles long texts without an address or tag quickly", () => {
    const started = performance.now();
    linkWebAddresses("a".repeat(100_000));
    markupToPlainText("<a".repeat(50_000));
    expect(performance.now() - started).toBeLessThan(500);
    expect(linkWebAddresses("xhttp://a.b")).toContain('href="http://a.b"');
  });

  it("reads language packs", () => {
    // JSON.parse alone would reject the byte order mark, the parentheses and the raw tab inside
    // the string.
    expect(ParseJson('\ufeff({"a":"b\tc"})')).toEqual({ a: "b\tc" });
    expect(ParseJson('{"a":"b\nc",\r\n"d":1}')).toEqual({ a: "b\nc", d: 1 });
    expect(() => ParseJson("<html>")).toThrow();
  });

  it("returns a department's path relative to its branch", () => {
    // "HQS" begins with the letters of "HQ" but is another name, so its path must stay whole.
    expect([departmentPathInBranch("HQ", "HQ\\Sales"), departmentPathInBranch("HQ", "HQS\\East")]).toEqual([
      "Sales",
      "HQS\\East",
    ]);
  });

  it("shows and copies values by their type", () => {
    const tree = new CConfig();
    tree.WriteDouble("", "d", 1.2345);
    // The empty first entry shows that the display picks the first text with content, here b.
    tree.WriteVStr("", "l", ["", "b", "c"]);
    const copy = new CConfig();
    // "none" was never written, so copying a missing value has to pass without an error.
    for (const name of ["d", "l", "none"]) copyValue(tree, copy, name);
    expect([readDisplayValue(tree, "d"), readDisplayValue(tree, "l"), readDisplayValue(tree, "x")]).toEqual([
      "1.23",
      "b",
      "",
    ]);
    // The copy keeps all decimals although the display shows 1.23; the typed reads would throw if
    // a type had changed.
    expect([copy.ReadDouble("", "d"), copy.ReadVStr("", "l")]).toEqual([1.2345, ["", "b", "c"]]);
  });
});
