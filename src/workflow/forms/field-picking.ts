/** For fields whose value is picked: from a list of choices, from date wheels, or among the company's records. */
import { computed, ref, shallowRef, watch } from "vue";
import { lpk } from "../../app/lpk.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { openWhenLoaded } from "../../ui/lazy-view.ts";
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { createRecordPicker } from "./company-pickers.ts";
import type { Field, Picker, PrecursorQuery } from "./field.ts";
import type { FieldFocus } from "./field-focus.ts";
import { asFormField } from "./form-field.ts";

/**
 * The import runs on the first call, and later calls get the same module.
 */
export const loadDatePicker = () => import("./DateSheet.vue");

/**
 * A symbol equals no value a field can hold, so `chooseOrLoadMore` can't mistake a real choice for
 * the "More..." row.
 */
const loadMoreChoiceValue = Symbol("more");

/**
 * Connects a field with its sheet or record page. Opening enters the field, a picked value goes
 * through `focus.changeValue`, and closing leaves the field on the next tick, so the events keep
 * their order.
 */
export function useFieldPicker(field: Field, focus: FieldFocus) {
  const formField = asFormField(field);
  const isDateOrTime = field.control === "day" || field.control === "time";
  const pickerWithPages = "loadMore" in field ? (field as Picker<PrecursorQuery>) : null;
  const shownSheet = ref<"choices" | "date" | null>(null);
  const recordPicker = shallowRef<MultiContentSelectField | null>(null);
  const latestPickerOpeningTracker = new LatestOnly();

  // The row for no value comes first, even if that value is 0 or "", and "More..." comes last
  // while there are further pages.
  const choices = computed(() => {
    const noneChoices = formField.noneValue === undefined ? [] : [{ value: formField.noneValue, text: lpk("<None>") }];
    const moreButtonRows = pickerWithPages?.hasMore
      ? [{ value: loadMoreChoiceValue as unknown, text: lpk("More..."), isMore: true }]
      : [];
    return [...noneChoices, ...field.choices, ...moreButtonRows].map((one) => ({
      ...one,
      current: one.value === field.value,
    }));
  });

  // Fetches a page only if there are no choices yet, so opening the list again keeps the pages
  // already loaded.
  async function loadPickerContent() {
    if (isDateOrTime) await loadDatePicker();
    if (pickerWithPages && field.choices.length === 0) await pickerWithPages.loadMore();
  }

  // Tries a record page first and falls back to a sheet if the field has none. While a sheet is
  // still loading, another tap passes the first check, which is why openings are tracked.
  async function openPicker() {
    if (field.readOnly || shownSheet.value || recordPicker.value?.state.isOpen) return;
    focus.enterField();
    recordPicker.value = createRecordPicker(formField, focus.changeValue);
    recordPicker.value?.open();
    if (recordPicker.value) return;
    const isLatestOpening = latestPickerOpeningTracker.start();
    await openWhenLoaded(loadPickerContent(), () => {
      shownSheet.value = isDateOrTime ? "date" : "choices";
    });
    // If no sheet appeared, the field must be left, or `hasFocus` would stay true and block the
    // next "focus". An older opening skips this, because the newer one still needs the focus.
    if (isLatestOpening() && !shownSheet.value) focus.leaveField();
  }
  // Also runs when a page closes after a pick. The second leave then does nothing, since
  // `leaveField` returns early without focus.
  watch(
    () => recordPicker.value?.state.isOpen,
    (isOpen) => isOpen || focus.leaveFieldOnNextTick(),
  );
  function closeSheet() {
    shownSheet.value = null;
    focus.leaveFieldOnNextTick();
  }

  // Loading more neither changes the value nor leaves the field.
  function chooseOrLoadMore(value: unknown) {
    if (value === loadMoreChoiceValue) void pickerWithPages?.loadMore();
    else focus.changeValue(value);
  }

  /** True if the field shows a button to clear its optional value. For days and times that button is in the date sheet. */
  const canBeCleared = computed(
    () => !isDateOrTime && !field.required && !formField.isUnanswered && field.value !== formField.noneValue,
  );
  // Clearing goes through `changeValue`, so it sends the same events as picking a value.
  const clearValue = () => focus.changeValue(formField.noneValue ?? formField.emptyValue);

  return {
    shownSheet,
    pickerPage: recordPicker,
    choices,
    openPicker,
    closeSheet,
    chooseOrLoadMore,
    canBeCleared,
    clearValue,
  };
}
