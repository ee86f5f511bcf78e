// Defines a global class whose text tells 510 minutes as a time: 8 × 60 + 30, half past eight.
globalThis.PlainNews = class {
  text = () => `It is ${TOOLS.GetHMByMinutes(510)}`;
};
