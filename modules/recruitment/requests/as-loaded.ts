import { type Field, type Kind, textBox } from "#forms";

const unseen = textBox("");

/** First in its section: what else that holds goes back as it came. */
export const asLoaded: Kind<Field<string>> = {
  create: (place) => unseen.create({ ...place, tree: null }),
  write: (_field, section, { tree }) => {
    if (tree) section.Import("", tree.Export("", false));
  },
};
