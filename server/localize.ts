/** True if the practice company speaks English. Tests use the Chinese company. */
export const isEnglish = process.env.COMPANY === "en";

/** Returns the text in the company's language, from both texts: `localize("请假|Leave")`. */
export function localize(bothTexts: string): string {
  const [chinese = "", english = chinese] = bothTexts.split("|");
  return isEnglish ? english : chinese;
}
