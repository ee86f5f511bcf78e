/*
 * Checks conversions of dates, amounts, versions and texts against fixed results, and how stored
 * forms and the theme are read. The cases for ages, long amounts and icons replace shared state:
 * the clock, the message box and the models. The icon case first expects the result without loaded
 * settings, so no earlier case may set the models.
 */
import { expect, it, vi } from "vitest";
import { setModels } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import { CConfig } from "../../core/config.ts";
import { AddUTCMonth, dayToMicroseconds, unsetTime } from "../../core/date-time.ts";
import { colourText, linkWebAddresses, markupToPlainText } from "../../core/text.ts";
import { AppointJoin, AvgMaxArr, Format, IndexOf, replaceAll } from "../../core/values.ts";
import { GetAge, GetMicroSecondByHM, GetTimeHourAndMinute, GetTimeSlot } from "./dates.ts";
import { CalcVersionString, GetBigMoney, GetMicrometerMoney } from "./numbers.ts";
import { pickerDateFunctions } from "./picker-dates.ts";
import { ReplaceStrToURL, RetriveHeaderVarible, Swap32 } from "./texts.ts";
import { GetThemeIconGen } from "./theme-icons.ts";
import { CWftValueReader } from "./value-reader.ts";

it("lists and parses times of day", () => {
  const rows = GetTimeHourAndMinute({ nInterval: 15 });
  // The rows are half an hour apart although the interval is 15: 48 steps of 30 minutes and the
  // start make 49 rows, and the last is 24:00.
  expect([rows.length, rows[1], rows[48]]).toEqual([49, ["00:30"], ["24:00"]]);
  // The maximum hour itself is left out, so one hour gives two rows. Each row has its time as
  // often as nRepeatTime says.
  expect(GetTimeSlot({ nMaxHour: 1, nInterval: 30, nRepeatTime: 2 })).toEqual([
    ["00:00:00", "00:00:00"],
    ["00:30:00", "00:30:00"],
  ]);
  // 8.5 hours are 8.5 × 3600 × 1,000,000 microseconds. Incomplete and empty texts give unsetTime.
  expect(["08:30", "08:", ""].map((text) => GetMicroSecondByHM(text))).toEqual([30600000000, unsetTime, unsetTime]);
});

it("gives date pickers the parts of a day", () => {
  const time = dayToMicroseconds("2026-03-12");
  const picked = { year: 2026, month: "03", day: 12 };
  expect(pickerDateFunctions.ReadDate(time, { bForMobileDatePicker: true })).toEqual(picked);
  expect([
    pickerDateFunctions.ReadDate(time),
    pickerDateFunctions.ReadDate("", { bForMobileDatePicker: true }),
  ]).toEqual(["2026-03-12", ""]);
});

// The rows cover the rules for zeros. In 1010.05, one is written inside the whole part and one for
// the missing tenths, but 0.05 starts without any. 100010000 is split into 0001, 0001 and 0000;
// the last group leaves no text, and the leading zero is dropped.
it.each([
  [0, "零元整"],
  [10, "壹拾元整"],
  [100.5, "壹佰元伍角整"],
  [0.05, "伍分"],
  [1010.05, "壹仟零壹拾元零伍分"],
  [1000001, "壹佰万零壹元整"],
  [100010000, "壹亿零壹万元整"],
  [-3.2, "负叁元贰角整"],
])("writes the amount %s as %s", (amount, text) => {
  expect(GetBigMoney(amount)).toBe(text);
});

it("shows a message if an amount is too long to be written", () => {
  const showBox = vi.spyOn(pageUi, "showBox").mockReturnValue();
  // The limit of 12 characters includes the sign, so the same digits pass without a minus and fail
  // with one. Only the failing call shows a box.
  expect([GetBigMoney(123456789012), GetBigMoney("-123456789012")]).toEqual([expect.stringContaining("壹仟"), ""]);
  expect(showBox.mock.calls).toMatchObject([[{ title: "提示", markup: "数据-123456789012过大，无法处理！" }]]);
});

it("computes the age, also for people born before 1970", () => {
  // On this day, a person born on 1 March 1960 is already 66, and one born on 2 March is still 65.
  vi.setSystemTime("2026-03-01T12:00:00Z");
  const birthdays = [
    "1960-03-01",
    dayToMicroseconds("1960-03-02"),
    String(dayToMicroseconds("1960-03-01")),
    "1990-3-1",
    "",
  ];
  expect(birthdays.map(GetAge)).toEqual([66, 65, 66, 36, 0]);
  vi.useRealTimers();
});

it("accepts missing arguments", () => {
  expect(AddUTCMonth("2020-01-15", 12, "", -1)).toBe("2021-01-14");
  expect([markupToPlainText(), markupToPlainText(null), linkWebAddresses(), colourText(), colourText(0)]).toEqual(
    Array(5).fill(""),
  );
  expect(colourText(5)).toContain(">5<");
});

it("turns addresses in markup into links, and keeps the rest", () => {
  expect(ReplaceStrToURL("a &amp; <b>x.com/?a=1</b>")).toMatch(
    /^a &amp; <b><a [^>]*href="http:\/\/x.com\/\?a=1">x.com\/\?a=1<\/a><\/b>$/,
  );
});

it("formats versions and grouped amounts", () => {
  // The number is 3 × 2^27 + 7 × 2^22 + 1 × 2^11 + 412, so its parts are 3, 7, 1 and 412.
  expect([CalcVersionString(432015772), GetMicrometerMoney(1234567.891)]).toEqual(["3.7.1-0412", "1,234,567.89"]);
});

it("extracts parts of texts and swaps bytes", () => {
  expect(RetriveHeaderVarible("a=1; b=2", "b=", ";")).toBe("2");
  expect(RetriveHeaderVarible("a=1", "c=")).toBe("");
  // The swapped value has its highest bit set, so as a signed 32-bit number it is negative. The
  // expected value needs the same conversion by | 0.
  expect(Swap32(0x01020380)).toBe(0x80030201 | 0);
});

it("has the small functions for texts and lists", () => {
  expect([replaceAll("aBb", "b", "-", true), IndexOf(["4", "5"], 5), AppointJoin(["a", "b", "c"], 0, 1, "\\")]).toEqual(
    ["a--", 1, "a\\b"],
  );
  const [a, b] = [[1, 2, 3, 4, 5], [9]];
  // Changes both arrays in place: 3 and 5 move to the shorter one, so that each has three
  // elements.
  AvgMaxArr(a, b);
  expect([a, b]).toEqual([
    [1, 2, 4],
    [9, 3, 5],
  ]);
  expect(Format(new Date(2026, 11, 24, 3, 4), "yy-M-dd HH:m EE")).toBe("26-12-24 03:4 四");
});

it("reads stored forms by current or older value names, depending on the first value", () => {
  const tree = new CConfig();
  tree.WriteString("A", "~A_User", "old");
  tree.WriteString("", "!B", "new");
  tree.WriteDWord("", "~n", 3);
  const older = new CWftValueReader(tree);
  // Neither name exists, so this first read fixes the reader to the older names. It then no longer
  // finds !B, although the tree has it.
  expect([older.ReadDWord("!x", "~x"), older.UsingNewFormat()]).toEqual(["", false]);
  expect(older.ReadKeyString("A", "!User", "~A_User")).toBe("old");
  expect([older.ReadString("!B", "~B"), older.ReadDWord("!n", "~n")]).toEqual(["", 3]);
  const current = new CWftValueReader(tree);
  // Here the first read finds !B, so the reader keeps to the current names and gives 0 for n,
  // although ~n is 3.
  expect([current.ReadString("!B", "~B"), current.ReadDWord("!n", "~n"), current.UsingNewFormat()]).toEqual([
    "new",
    0,
    true,
  ]);
});

it("derives the icon generation from the theme when the settings have loaded", () => {
  expect(GetThemeIconGen()).toBe("");
  let theme = "tizen";
  setModels({ getUserSettingsMgr: () => ({ getClientSettingText: () => theme }) } as never);
  expect(GetThemeIconGen()).toBe("gen2");
  theme = "cust-red";
  expect(GetThemeIconGen()).toBe("gen2");
});
