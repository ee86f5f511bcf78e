/** True if the practice company speaks English. Tests use the Chinese one. */
export const isEnglish = process.env.COMPANY === "en";

/** Picks the company's language from a text in both: `say("请假|Leave")`. */
export function say(both: string): string {
  const [chinese = "", english = chinese] = both.split("|");
  return isEnglish ? english : chinese;
}
