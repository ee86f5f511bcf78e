/*
 * Answers the request for notes with a single title that contains HTML tags.
 */
import { CConfig } from "#records";

export default () => ({
  "GET /KVB/DAPI/E2E/Notes/RetriveList": () => {
    const tree = new CConfig();
    tree.WriteString("Content\\1", "Title", "<b>Milk</b>");
    return tree;
  },
});
