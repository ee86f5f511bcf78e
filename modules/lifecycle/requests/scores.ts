/** A manager's assessment of an employee: a proposal with two choices, and five scores from 1 to 5. */
import { choice, codecs, type Field, type FieldType, makeChoicesFromTexts, withSetup } from "#forms";
import { makeBooleanChoices } from "./snapshot-fields.ts";

/**
 * Field for the manager's suggestion. A new form begins with the value of the scheme's column. Without a value it is true, which
 * is in favour of the employee.
 */
export const makeManagerSuggestionField = (label: string, textsKey: string): FieldType<Field<boolean | null>> =>
  withSetup(
    choice("bool", label, {
      required: true,
      optionalColumn: true,
      start: () => true,
      choices: makeBooleanChoices(textsKey, true),
    }),
    (field, { tree, key, isBlank }) => {
      if (tree && isBlank) field.value = codecs.bool.read(tree, key) ?? true;
    },
  );

const evaluationCriteria = ["Performance", "Attitude", "Knowledge", "Skill", "Disciplined"] as const;
type Criterion = (typeof evaluationCriteria)[number];
type ScoreField = Field<number | null>;

const makeScoreField = (criterion: Criterion) =>
  choice("id", `hr_em.wf.eval.${criterion}:`, {
    group: "hr_em.wf.Evaluation",
    name: `Suggestion\\Evaluation_${criterion}`,
    choices: () => makeChoicesFromTexts("hr_em.wf.Score", 5, 1),
  });

export const scoreFields = Object.fromEntries(
  evaluationCriteria.map((criterion) => [`Evaluation\\${criterion}`, makeScoreField(criterion)]),
) as Record<`Evaluation\\${Criterion}`, FieldType<ScoreField>>;

interface FieldsWithScores {
  readonly Suggestion: Readonly<Record<`Evaluation\\${Criterion}`, ScoreField>>;
}
/** These getters return "" if there is no score. */
export const scoreGetters = Object.fromEntries(
  evaluationCriteria.map((criterion) => [
    `Get${criterion}`,
    ({ Suggestion }: FieldsWithScores) => Suggestion[`Evaluation\\${criterion}`].value ?? "",
  ]),
) as Record<`Get${Criterion}`, (fields: FieldsWithScores) => number | "">;
