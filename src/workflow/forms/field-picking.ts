/** A field whose value is picked: from a sheet of choices, with the wheels of a date, or among the company's records. */
import { computed, ref, shallowRef, watch } from "vue";
import { lpk } from "../../app/lpk.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { openWhenLoaded } from "../../ui/lazy-view.ts";
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { companyPicker } from "./company-pickers.ts";
import type { Field, Picker, PrecursorQuery } from "./field.ts";
import type { FieldFocus } from "./field-focus.ts";
import { asFormField } from "./form-field.ts";

export const loadDateSheet = () => import("./DateSheet.vue");

const more = Symbol("more");

export function usePicking(field: Field, visit: FieldFocus) {
  const own = asFormField(field);
  const isDate = field.control === "day" || field.control === "time";
  const picker = "loadMore" in field ? (field as unknown as Picker<PrecursorQuery>) : null;
  const sheet = ref<"choices" | "date" | null>(null);
  const page = shallowRef<MultiContentSelectField | null>(null);
  const openings = new LatestOnly();

  const choices = computed(() => {
    const none = own.none === undefined ? [] : [{ value: own.none, text: lpk("<None>") }];
    const rest = picker?.hasMore ? [{ value: more as unknown, text: lpk("More..."), isMore: true }] : [];
    return [...none, ...field.choices, ...rest].map((one) => ({ ...one, current: one.value === field.value }));
  });

  async function load() {
    if (isDate) await loadDateSheet();
    if (picker && field.choices.length === 0) await picker.loadMore();
  }

  /** A second tap finds it open already; who has gone back meanwhile waits anew. */
  async function open() {
    if (field.readOnly || sheet.value || page.value?.state.isOpen) return;
    visit.enter();
    page.value = companyPicker(own, visit.change);
    page.value?.open();
    if (page.value) return;
    const isNewest = openings.start();
    await openWhenLoaded(load(), () => {
      sheet.value = isDate ? "date" : "choices";
    });
    if (isNewest() && !sheet.value) visit.leave();
  }
  watch(
    () => page.value?.state.isOpen,
    (isOpen) => isOpen || visit.leaveSoon(),
  );
  function close() {
    sheet.value = null;
    visit.leaveSoon();
  }

  function choose(value: unknown) {
    if (value === more) void picker?.loadMore();
    else visit.change(value);
  }

  /** An answer that nobody needs can be taken back; days and times have a button for it where they are picked. */
  const canBeEmptied = computed(() => !isDate && !field.required && !own.isUnanswered && field.value !== own.none);
  const clear = () => visit.change(own.none ?? own.emptyValue);

  return { sheet, page, choices, open, close, choose, canBeEmptied, takeBack: clear };
}
