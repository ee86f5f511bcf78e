// Builds a line of Markdown from a bold name and a time; 510 minutes are 8 hours and 30 minutes.
globalThis.PlainNews = class {
  text = (name) => `**${name}**, it is ${TOOLS.GetHMByMinutes(510)}`;
};
