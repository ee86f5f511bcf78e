/** For fields whose value is picked: from a list of choices, from date wheels, or among the company's records. */
import { computed, ref, shallowRef, watch } from "vue";
import { lpk } from "../../app/lpk.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { openWhenLoaded } from "../../ui/lazy-view.ts";
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { createCompanyPicker } from "./company-pickers.ts";
import type { Field, Picker, PrecursorQuery } from "./field.ts";
import type { FieldFocus } from "./field-focus.ts";
import { asFormField } from "./form-field.ts";

export const loadDateSheet = () => import("./DateSheet.vue");

const loadMoreValue = Symbol("more");

export function usePicking(field: Field, focus: FieldFocus) {
  const formField = asFormField(field);
  const isDate = field.control === "day" || field.control === "time";
  const picker = "loadMore" in field ? (field as unknown as Picker<PrecursorQuery>) : null;
  const sheet = ref<"choices" | "date" | null>(null);
  const page = shallowRef<MultiContentSelectField | null>(null);
  const pendingOpenings = new LatestOnly();

  const choices = computed(() => {
    const none = formField.none === undefined ? [] : [{ value: formField.none, text: lpk("<None>") }];
    const rest = picker?.hasMore ? [{ value: loadMoreValue as unknown, text: lpk("More..."), isMore: true }] : [];
    return [...none, ...field.choices, ...rest].map((one) => ({ ...one, current: one.value === field.value }));
  });

  async function load() {
    if (isDate) await loadDateSheet();
    if (picker && field.choices.length === 0) await picker.loadMore();
  }

  async function open() {
    if (field.readOnly || sheet.value || page.value?.state.isOpen) return;
    focus.enter();
    page.value = createCompanyPicker(formField, focus.changeValue);
    page.value?.open();
    if (page.value) return;
    const isLatest = pendingOpenings.start();
    await openWhenLoaded(load(), () => {
      sheet.value = isDate ? "date" : "choices";
    });
    if (isLatest() && !sheet.value) focus.leave();
  }
  watch(
    () => page.value?.state.isOpen,
    (isOpen) => isOpen || focus.leaveOnNextTick(),
  );
  function close() {
    sheet.value = null;
    focus.leaveOnNextTick();
  }

  function choose(value: unknown) {
    if (value === loadMoreValue) void picker?.loadMore();
    else focus.changeValue(value);
  }

  /** True if the field shows a button to clear its optional value. For days and times that button is in the date sheet. */
  const canBeCleared = computed(
    () => !isDate && !field.required && !formField.isUnanswered && field.value !== formField.none,
  );
  const clear = () => focus.changeValue(formField.none ?? formField.emptyValue);

  return { sheet, page, choices, open, close, choose, canBeCleared, clear };
}
