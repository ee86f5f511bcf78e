// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from "vitest";
import { createApp, h } from "vue";
import { startPracticeClient, tree } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../app/models.ts";
import { pause } from "../../core/pause.ts";
import FieldControl from "./FieldControl.vue";
import type { Field, FieldType } from "./field.ts";
import * as k from "./field-types.ts";
import { asFormField } from "./form-field.ts";

// Starts each test with a practice client and a document that holds only an empty `main`, the
// element on which `show` mounts its control.
beforeEach(async () => {
  await startPracticeClient();
  // No test unmounts its app, so replacing the body is what removes the previous control.
  // Otherwise `find`, which searches the whole document, could return an element of an earlier
  // test.
  document.body.innerHTML = "<main></main>";
  // jsdom doesn't implement `scrollIntoView`, so a component that calls it would throw without
  // this stub.
  Element.prototype.scrollIntoView = () => {};
});

/** Mounts the control of a field, and records its events. */
function show(type: FieldType<Field<never>>, stored = "Field:STRING=", isMarked = false) {
  const events: string[] = [];
  const form = { trees: [], editable: true } as never;
  const context = { section: "A", key: "Field", tree: tree(stored), form, isBlank: true, readOnly: false };
  const field = type.create({ ...context, notify: (_, event) => events.push(event) }) as Field;
  // Both marks are set before mounting, so the first render already has them. `wantsFocus` follows
  // `isMarked`, because the test of marked fields also checks where the focus goes.
  Object.assign(field, { isMarkedInvalid: isMarked, wantsFocus: isMarked });
  createApp({ render: () => h(FieldControl, { field }) }).mount("main");
  return { field, events };
}
/**
 * The `!` only silences the type checker: if nothing matches, the result is still null. Some tests
 * rely on this, with `?.` or by waiting until the element is there.
 */
const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const findAll = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
/**
 * After a picked value, `FieldFocus` sends "blur" only on Vue's next tick, so a test that compares
 * events has to await this first.
 */
const settled = () => pause(0);

/**
 * Imitates a user who enters the box, presses a key, changes the text and leaves. Setting `value`
 * from code fires no event, so the "input" event must follow it by hand. The events bubble to
 * reach listeners on elements around the box.
 */
function typeInto(box: HTMLInputElement, text: string): void {
  box.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
  box.dispatchEvent(new KeyboardEvent("keydown", { bubbles: true }));
  box.value = text;
  box.dispatchEvent(new Event("input", { bubbles: true }));
  box.dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
}
const choices = () => [{ value: "a", text: "A" }];

// Each row has a name, a field type, the user's action and the exact events. Only typing gives
// "key". In the last row the page is confirmed without picking anyone, so there is a "focus" and a
// "blur" but no "input".
it.each([
  ["typed", k.textBox("Field"), () => typeInto(find("input"), "x"), ["focus", "key", "input", "blur"]],
  [
    "typed with suggestions",
    k.comboBox("Field", { choices }),
    () => typeInto(find("input"), "x"),
    ["focus", "key", "input", "blur"],
  ],
  [
    "chosen",
    k.choice("text", "Field", { choices }),
    () => find(".choice-sheet button").click(),
    ["focus", "input", "blur"],
  ],
  ["picked", k.userField("Field"), () => find(".pick-page li button").click(), ["focus", "input", "blur"]],
  ["looked at", k.userField("Field"), () => find(".pick-page .pick-ok").click(), ["focus", "blur"]],
])(
  "a field whose value is %s emits focus, input and blur once, also after a double tap",
  async (_, type, act, expected) => {
    const { events } = show(type as FieldType<Field<never>>);
    // Nothing is awaited between the two clicks, so the second can come while the first opening is
    // still loading. `hasFocus` in `FieldFocus` then keeps "focus" from being sent twice.
    for (let taps = 0; taps < 2; taps += 1) find(".van-field").click();
    await settled();
    // Text fields open no sheet or page and the others open one, so the limit is below 2 rather
    // than exactly 1.
    expect(document.querySelectorAll(".choice-sheet, .pick-page").length).toBeLessThan(2);
    act();
    await settled();
    expect(events).toEqual(expected);
  },
);

// Passing undefined for `stored` selects the default, an empty text, so the required field really
// lacks a value.
it("a marked field shows its error, and its control is invalid for screen readers, until it has a value", async () => {
  const { field } = show(k.textBox("Field", { required: true }) as FieldType<Field<never>>, undefined, true);
  // Without an error the first item is undefined, because the element is missing, and the second
  // is null, because the attribute is.
  const seen = () => [find(".field-error")?.textContent, find("input").getAttribute("aria-invalid")];
  await settled();
  expect(seen()).toEqual(["This is still missing", "true"]);
  expect(document.activeElement).toBe(find("input"));
  field.input("x" as never);
  await settled();
  expect(seen()).toEqual([undefined, null]);
});

it("a text that isn't a number stays in the text field with an error, and gives no value", async () => {
  const { field } = show(k.number("count", "Field") as FieldType<Field<never>>, "Field:DWORD=0");
  const own = asFormField(field);
  // Replaces the text in the box and returns four things: the field's value, whether it is
  // invalid, the text still in the box, and the error shown.
  const seen = async (text: string) => {
    typeInto(find("input"), text);
    await settled();
    return [field.value, own.isInvalid, find<HTMLInputElement>("input").value, find(".field-error")?.textContent];
  };
  // The full-width digit and the Chinese full stop stay in the box as typed, so users can correct
  // their own text.
  expect(await seen("１2。5")).toEqual([null, true, "１2。5", "Please enter a whole number"]);
  // The largest number a "count" accepts: the limit is 2 ** 32 = 4294967296, and a value must be
  // below it. The next number up therefore fails further down.
  expect(await seen("4294967295")).toEqual([4294967295, false, "4294967295", undefined]);
  // the large number is the same after saving and loading
  expect(own.toStoredValue(field.value)).toBe(4294967295);
  expect(await seen("4294967296")).toEqual([null, true, "4294967296", "This number is too large to be sent"]);
  expect(await seen("-5")).toEqual([null, true, "-5", "A number below 0 can't be sent"]);
  // An empty box also gives null but isn't invalid, so null alone doesn't tell a wrong text from a
  // missing one.
  expect(await seen("")).toEqual([null, false, "", undefined]);
});

// Each row ends with a function that finds the elements to click. The first one found must stand
// for the current value: choices are found by `aria-current`, the first person listed has to be
// user 1, and the date wheels are confirmed unturned.
it.each<[string, FieldType<unknown>, unknown, () => HTMLElement[]]>([
  ["choices", k.choice("text", "Field", { choices }), "a", () => findAll(".choice-sheet [aria-current=true]")],
  ["people", k.userField("Field"), 1, () => findAll(".pick-page li button")],
  ["days", k.date("Field"), "2024-03-01", () => findAll(".van-picker__confirm")],
])(
  "picking the current value again isn't a change: %s",
  async (_, type, value, chosen) => {
    const { field, events } = show(type as FieldType<Field<never>>);
    field.value = value;
    find(".van-field button").click();
    // The date sheet is imported on demand, which can take longer than the default limits of
    // Vitest. The 30 seconds for the whole test must stay above these 20.
    await vi.waitFor(() => expect(chosen().length).toBeGreaterThan(0), 20_000);
    chosen()[0]!.click();
    await settled();
    // `changeValue` sends "same" instead of calling `input` when the new value equals the old one
    // as text.
    expect([events, field.value]).toEqual([["focus", "same", "blur"], value]);
  },
  30_000,
);

it.each([
  ["a text box", k.textBox("Field")],
  ["a text that wraps", k.wrappedText("Field")],
])("a stored text of several lines keeps them: %s", (_, type) => {
  const { field } = show(type as FieldType<Field<never>>, "Field:STRING=one~r~ntwo");
  const box = find<HTMLInputElement>("textarea");
  // Entering and leaving without typing must not write the box's text back, since that would turn
  // the stored "\r\n" into "\n".
  box.dispatchEvent(new FocusEvent("focus"));
  box.dispatchEvent(new FocusEvent("blur"));
  expect(field.value).toBe("one\r\ntwo");
  // A textarea reports its line breaks as "\n" whatever was assigned, so an actual edit saves
  // "one\ntwo!" without "\r".
  typeInto(box, `${box.value}!`);
  expect(field.value).toBe("one\ntwo!");
});

it("people with the same name can be distinguished in the list", async () => {
  const users = models().GetUserMgr();
  const name = users.GetUserNameById(1);
  // Gives user 2 the name of user 1, so the name alone can't tell their rows apart.
  users.GetUserEntityById(2)!.stName = name;
  show(k.userField("Field") as FieldType<Field<never>>);
  find(".van-field button").click();
  const rows = () =>
    findAll(".pick-page li").flatMap(({ textContent }) => (textContent!.includes(name) ? textContent : []));
  await vi.waitFor(() => expect(rows()).toHaveLength(2));
  // A set drops equal texts, so two entries mean that the rows differ in something besides the
  // name.
  expect(new Set(rows()).size).toBe(2);
});

// Confirming untouched wheels must return the stored day, not the nearest day that the wheels
// offer.
it.each(["9999-12-31", "1890-01-31"])(
  "a day outside the usual years stays if the wheels aren't turned: %s",
  async (day) => {
    const { field } = show(k.date("Field") as FieldType<Field<never>>);
    field.value = day;
    find(".van-field").click();
    await vi.waitFor(() => expect(find(".van-picker__confirm")).toBeTruthy(), 20_000);
    await settled();
    find(".van-picker__confirm").click();
    expect(field.value).toBe(day);
  },
  30_000,
);
