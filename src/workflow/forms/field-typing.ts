/** A field into which people type, also one that has a list of suggestions beside it. */
import { computed, type Ref, ref, watch } from "vue";
import { IsOnIos } from "../../app/page.ts";
import { ComboBoxField } from "../../ui/combo-box.ts";
import type { Field } from "./field.ts";
import type { FieldVisit } from "./field-visit.ts";
import { asFormField } from "./form-field.ts";

function useCombo(field: Field, { enter, leaveSoon }: FieldVisit): ComboBoxField | null {
  if (field.control !== "combo") return null;
  const combo = new ComboBoxField({
    label: field.label,
    required: field.required,
    bUseSimpleFields: true,
    get ggmixData() {
      return field.choices.map(({ value, text }) => [String(value), text, ""]);
    },
    value: String(field.value ?? ""),
    fnChange: ({ state }) => field.input(state.text),
  });
  watch(
    () => field.value,
    (value) => {
      // set by a rule of the form, not by the user
      combo.state.text = String(value ?? "");
    },
  );
  watch(
    () => combo.GetSelectField().state.isOpen,
    (isOpen) => (isOpen ? enter() : leaveSoon()),
  );
  return combo;
}

export function useTyping(field: Field, visit: FieldVisit, root: Readonly<Ref<HTMLElement | null>>) {
  const own = asFormField(field);
  const combo = useCombo(field, visit);
  const isTyped = computed(() => ["text", "area", "number"].includes(field.control));
  const isNumber = field.control === "number";
  const isWhole = computed(() => isNumber && field.decimals === 0 && field.unit === 1);
  // the number keys of iPhones have no minus
  const keyboard = computed(() => (!isNumber || IsOnIos() ? "text" : isWhole.value ? "numeric" : "decimal"));

  /** What is being typed stays as it is until the cursor leaves: "-" and "1." are on their way to a number. */
  const draft = ref<string | null>(null);
  function type(text: string) {
    if (isNumber) draft.value = text;
    own.type(text);
  }
  /** Nobody is told about a number before it stands there. */
  const complaint = computed(() => (own.unread === null || draft.value !== null ? "" : own.problem));

  function focusin({ target }: FocusEvent) {
    visit.enter();
    // typing 3 over 1 gives 3, not 13; the finger that is still down would set the cursor again
    if (isNumber) setTimeout(() => (target as HTMLInputElement).select?.());
  }
  /** The box of a combo has its list beside it: going there leaves nothing. */
  function focusout({ relatedTarget }: FocusEvent) {
    if (combo?.GetSelectField().state.isOpen || root.value?.contains(relatedTarget as Node | null)) return;
    draft.value = null;
    visit.leave();
  }
  // a letter that is still being composed is no key yet
  const keydown = ({ isComposing }: KeyboardEvent) => isComposing || own.happen("key");
  const listeners = isTyped.value || combo ? { focusin, focusout, keydown } : {};

  return { combo, isTyped, keyboard, draft, type, complaint, listeners };
}
