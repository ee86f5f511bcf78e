/** A field into which people type, also one that has a list of suggestions beside it. */
import { computed, type Ref, ref, watch } from "vue";
import { IsOnIos } from "../../app/page.ts";
import { ComboBoxField } from "../../ui/combo-box.ts";
import type { Field } from "./field.ts";
import type { FieldFocus } from "./field-focus.ts";
import { asFormField } from "./form-field.ts";

function useCombo(field: Field, { enter, leaveSoon }: FieldFocus): ComboBoxField | null {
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
    () => combo.GetSelectField().state.isOpen,
    (isOpen) => (isOpen ? enter() : leaveSoon()),
  );
  return combo;
}

export function useTyping(field: Field, visit: FieldFocus, root: Readonly<Ref<HTMLElement | null>>) {
  const own = asFormField(field);
  const combo = useCombo(field, visit);
  const isTyped = computed(() => ["text", "area", "number"].includes(field.control));
  const isNumber = field.control === "number";
  const isWhole = computed(() => isNumber && field.decimals === 0 && field.unit === 1);
  // the number keys of iPhones have no minus
  const keyboard = computed(() => (!isNumber || IsOnIos() ? "text" : isWhole.value ? "numeric" : "decimal"));

  /** What is being typed stays as it is until the cursor leaves: "-" and "1." are on their way to a number. */
  const typedText = ref<string | null>(null);
  function type(text: string) {
    typedText.value = text;
    own.type(text);
  }
  const isComposing = ref(false);
  const compositionupdate = () => {
    isComposing.value = true;
  };
  const compositionend = () => {
    isComposing.value = false;
  };
  // what rules have made of a text shows a moment later; in the middle of a word it would break off the input method
  watch(
    [() => field.value, typedText, () => combo?.state.text, isComposing],
    () => {
      if (isComposing.value) return;
      if (combo) combo.state.text = String(field.value ?? "");
      else if (!isNumber) typedText.value = null;
    },
    { flush: "post" },
  );
  /** Nobody is told about a number before it stands there. */
  const typingError = computed(() => (own.invalidText === null || typedText.value !== null ? "" : own.error));

  function focusin({ target }: FocusEvent) {
    visit.enter();
    // typing 3 over 1 gives 3, not 13; the finger that is still down would set the cursor again
    const box = target as HTMLInputElement;
    // selecting brings the cursor back from wherever it has gone on to
    if (isNumber) setTimeout(() => box === document.activeElement && box.select());
  }
  /** The box of a combo has its list beside it: going there leaves nothing. */
  function focusout({ relatedTarget }: FocusEvent) {
    if (combo?.GetSelectField().state.isOpen || root.value?.contains(relatedTarget as Node | null)) return;
    typedText.value = null;
    visit.leave();
  }
  const keydown = () => own.emit("key");
  const listeners = isTyped.value || combo ? { focusin, focusout, keydown, compositionupdate, compositionend } : {};

  return { combo, isTyped, keyboard, draft: typedText, type, complaint: typingError, listeners };
}
