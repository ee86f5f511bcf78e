/** Fields of the advanced query for notices. */
import { dateTimeEditor, defineQueryFields, userChoiceEditor } from "#forms";

/**
 * `id` is the number by which the practice server's `query` table finds the column, such as 5 for
 * `stTitle`. `title` is numbered separately.
 */
export const noticeQueryFields = defineQueryFields("gen_ipub.msg.fields", [
  { id: 0, title: 0, operators: "equality" },
  { id: 3, title: 2, operators: "equality", editor: userChoiceEditor },
  { id: 4, title: 3, operators: "comparison", editor: dateTimeEditor },
  { id: 5, title: 4 },
  { id: 2, title: 1, operators: "comparison", editor: dateTimeEditor },
]);
