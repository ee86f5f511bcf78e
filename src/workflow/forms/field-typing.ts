/** For fields in which users type, with or without a list of suggestions. */
import { computed, type Ref, ref, watch } from "vue";
import { IsOnIos } from "../../app/page.ts";
import { ComboBoxField } from "../../ui/combo-box.ts";
import type { Field } from "./field.ts";
import type { FieldFocus } from "./field-focus.ts";
import { asFormField } from "./form-field.ts";

function useComboBox(field: Field, { enterField, leaveFieldOnNextTick }: FieldFocus): ComboBoxField | null {
  if (field.control !== "combo") return null;
  const comboBox = new ComboBoxField({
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
    () => comboBox.GetSelectField().state.isOpen,
    (isOpen) => (isOpen ? enterField() : leaveFieldOnNextTick()),
  );
  return comboBox;
}

export function useTextInput(field: Field, focus: FieldFocus, root: Readonly<Ref<HTMLElement | null>>) {
  const formField = asFormField(field);
  const comboBoxState = useComboBox(field, focus);
  const hasTextInput = computed(() => ["text", "line", "area", "number"].includes(field.control));
  const isNumberField = field.control === "number";
  const isWholeNumberField = computed(() => isNumberField && field.decimals === 0 && field.unit === 1);
  // the number keyboard of iPhones has no minus sign
  const keyboardType = computed(() =>
    !isNumberField || IsOnIos() ? "text" : isWholeNumberField.value ? "numeric" : "decimal",
  );

  /** The text in the field while it has the focus. It isn't replaced by the value, because "-" and "1." aren't numbers yet. */
  const textWhileFocused = ref<string | null>(null);
  function handleTypedText(text: string) {
    textWhileFocused.value = text;
    formField.typeText(text);
  }
  const isComposing = ref(false);
  const compositionupdate = () => {
    isComposing.value = true;
  };
  const compositionend = () => {
    isComposing.value = false;
  };
  // rules may change the typed text: show their result, but only after IME input, which a change would interrupt
  watch(
    [() => field.value, textWhileFocused, () => comboBoxState?.state.text, isComposing],
    () => {
      if (isComposing.value) return;
      if (comboBoxState) comboBoxState.state.text = String(field.value ?? "");
      else if (!isNumberField) textWhileFocused.value = null;
    },
    { flush: "post" },
  );
  /** The error about a text that isn't a valid number. Empty while the user is typing. */
  const typingError = computed(() =>
    formField.invalidText === null || textWhileFocused.value !== null ? "" : formField.error,
  );

  function focusin({ target }: FocusEvent) {
    focus.enterField();
    // selects the number, so that typing 3 replaces a 1 and doesn't give 13.
    // In a timeout, because the end of the tap sets the cursor
    const textBox = target as HTMLInputElement;
    // `select` would bring the focus back if the user has left the field since
    if (isNumberField) setTimeout(() => textBox === document.activeElement && textBox.select());
  }
  /** Moving the focus from a combo box to its list doesn't leave the field. */
  function focusout({ relatedTarget }: FocusEvent) {
    if (comboBoxState?.GetSelectField().state.isOpen || root.value?.contains(relatedTarget as Node | null)) return;
    textWhileFocused.value = null;
    focus.leaveField();
  }
  const keydown = () => formField.emit("key");
  const listeners =
    hasTextInput.value || comboBoxState ? { focusin, focusout, keydown, compositionupdate, compositionend } : {};

  return {
    comboBoxState,
    hasTextInput,
    keyboardType,
    textWhileFocused,
    handleTypedText,
    typingError,
    listeners,
  };
}
