/** Names of a day's states. Records have one letter for each state. */
import { joinList, lpk } from "#client";
import type { StyledText } from "#forms";
import { colourText } from "#records";

export const allStateLetters = "NSEYTALHO";
/** E: late, Y: left early, A: absent. */
const isProblemState = (letter: string): boolean => "EYA".includes(letter);

/** Third-party pages also pass null. */
type AttendanceStateLetters = string | null | undefined;
const lettersOf = (states: AttendanceStateLetters): string[] => [...(states ?? "")];

const titledStatesOf = (states: AttendanceStateLetters): { letter: string; title: string }[] =>
  lettersOf(states)
    .filter((letter) => allStateLetters.includes(letter))
    .map((letter) => ({ letter, title: lpk("hr_am.user.al.state_list", null, allStateLetters.indexOf(letter)) }));

export const formatStates = (stStates?: AttendanceStateLetters): string =>
  joinList(titledStatesOf(stStates).map(({ title }) => title));

/** Returns the states' titles. Only late, early and absent are red. */
export const formatStatesWithRedProblems = (stStates?: AttendanceStateLetters): StyledText =>
  titledStatesOf(stStates).flatMap(({ letter, title }, index) => [
    ...(index > 0 ? [lpk(", ")] : []),
    isProblemState(letter) ? ({ text: title, tone: "no" } as const) : title,
  ]);

/** Converts a text to HTML for the lists of third-party pages. */
export const toMarkup = (text: StyledText): string =>
  typeof text === "string"
    ? text
    : text.map((one) => (typeof one === "string" ? one : colourText(one.text, "#ff0000"))).join("");

/** Returns the states' titles without late, early and absent. */
export const formatStatesWithoutProblems = (stStates?: AttendanceStateLetters): string =>
  formatStates(
    lettersOf(stStates)
      .filter((letter) => !isProblemState(letter))
      .join(""),
  );

/** Returns the text, in red if the states contain late, early or absent. */
export const makeRedIfProblem = (stText: string, stStates?: AttendanceStateLetters): StyledText =>
  lettersOf(stStates).some(isProblemState) ? [{ text: stText, tone: "no" }] : stText;
