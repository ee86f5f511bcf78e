/** A field whose choices are loaded from the server page by page. */
import { showFailure } from "../../app/boxes.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { FormatBigId } from "../../core/numbers.ts";
import { shareInFlight } from "../../core/shared-work.ts";
import { codecs } from "./codecs.ts";
import type { Choice, Field, FieldOptions, FieldType, Label, Picker } from "./field.ts";
import { type FormField, makeFieldType, type ValueCodec } from "./form-field.ts";
import { isNoneId, type PagedList, type PageQuery, pageSize } from "./paged-lists.ts";

const idCodec: ValueCodec<string> = {
  ...codecs.qword,
  control: "paged",
  // The tree gets the id without hyphens: "12-34" is written as "1234".
  write: (tree, name, id) => codecs.qword.write(tree, name, id.replaceAll("-", "")),
  show: (id) => FormatBigId(id),
};

/**
 * Declares a field with choices from a `PagedList`:
 * `pagedPicker("hr_trn.wfreg.Training:", lessons, { nStatus: 2 }, { none: true })`
 */
export function pagedPicker<Q extends PageQuery>(
  label: Label,
  list: PagedList<Q>,
  query: Q,
  options: FieldOptions<string> = {},
  control = idCodec.control,
): FieldType<Picker<Q>> {
  const pickerType = makeFieldType({ ...idCodec, control }, label, options);
  return {
    write: pickerType.write as FieldType<Field>["write"],
    // `reload` writes into the query, so each field gets a copy. Otherwise reloading one field
    // would change the filter of others made from the same type.
    create: (context) => addPaging(pickerType.create(context) as FormField<string>, list, { ...query }),
  };
}

function addPaging<Q extends PageQuery>(field: FormField<string>, list: PagedList<Q>, query: Q): Picker<Q> {
  let loadedChoices: Choice<string>[] = [];
  let nextPageOffset = 0;
  let isChoicePreset = false;
  const pageLoadTracker = new LatestOnly();

  async function loadNextPage(): Promise<void> {
    const isLatestLoad = pageLoadTracker.start();
    const pageResult = await list.load({ ...query, nOffset: nextPageOffset, nLimit: pageSize });
    // A `reload` during the wait makes this answer outdated. It is dropped before it can show an
    // error, move the offset or refill the emptied choices.
    if (!isLatestLoad()) return;
    // the offset stays, so the next call loads the same page again
    if (!pageResult.bOk) {
      showFailure(list.errorKey, pageResult);
      return;
    }
    nextPageOffset += pageSize;
    // Ids from earlier pages are skipped, since records can shift between two loads. Duplicates
    // within one page stay, because the set isn't extended.
    const knownIds = new Set(loadedChoices.map((one) => one.value));
    const rowsOfTexts = pageResult.value.map(([value, text, phrase = ""]) => [value, text, phrase].map(String));
    const newChoices = rowsOfTexts.map(([value = "", text = "", phrase]) => ({ value, text, phrase }));
    loadedChoices = [...loadedChoices, ...newChoices.filter(({ value }) => !knownIds.has(value))];
    field.choices = loadedChoices;
    // Counts the rows before duplicates are dropped: 30 mean that more may follow, 12 mean the
    // end. With exactly 60 records, a third, empty page sets this to false.
    picker.hasMore = pageResult.value.length >= pageSize;
  }

  // a second tap must not load the page twice, because that would skip the next one
  let loadNextPageUnlessLoading = shareInFlight(loadNextPage);

  const picker = Object.assign(field, {
    query,
    hasMore: true,
    loadMore: () => loadNextPageUnlessLoading(),
    reload(change: Partial<Q>): void {
      pageLoadTracker.cancel();
      // Otherwise the next `loadMore` could join a load that still runs and whose answer is
      // dropped, and the list would stay empty.
      loadNextPageUnlessLoading = shareInFlight(loadNextPage);
      nextPageOffset = 0;
      Object.assign(query, change);
      loadedChoices = [];
      field.choices = [];
      picker.hasMore = true;
      // Lifts the lock only if `preset` was used. Otherwise a read-only field stays locked and
      // keeps its value.
      if (isChoicePreset) field.readOnly = false;
      isChoicePreset = false;
      if (!field.readOnly) field.value = field.noneValue ?? "";
    },
    /** Chooses this id, and makes the field read-only. */
    preset(id: string): void {
      if (isNoneId(id)) return;
      isChoicePreset = true;
      field.readOnly = true;
      // This choice isn't added to `loadedChoices`, so the next page that loads replaces it in
      // `field.choices`.
      field.choices = [{ value: id, text: FormatBigId(id), phrase: id }];
      field.value = id;
    },
  });
  return picker;
}
