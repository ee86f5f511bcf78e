/**
 * Stores keywords as a tree with one node per character, so keywords with a common beginning share
 * nodes. Storing a keyword creates the missing nodes on its path, and the lookups follow existing
 * nodes from the root. A node's value is null where no keyword with a value ends.
 */
interface KeywordNode<T> {
  value: T | null;
  children: Map<string, KeywordNode<T>>;
}

/** Maps keywords to values. `valueOfLongestMatch` returns the value of the longest keyword with which a text begins. */
export class CKeywordTree<T = number> {
  private readonly rootNode: KeywordNode<T> = { value: null, children: new Map() };

  SetItem(keyword: unknown, value: T | null): void {
    let node = this.rootNode;
    for (const character of String(keyword)) {
      const child = node.children.get(character) ?? { value: null, children: new Map() };
      node.children.set(character, child);
      node = child;
    }
    node.value = value;
  }

  valueOfLongestMatch(text: string): T | null {
    // The value of the keyword "" is stored in the root, so it is the result if no longer keyword
    // matches.
    let longestMatchValue = this.rootNode.value;
    let node: KeywordNode<T> | undefined = this.rootNode;
    for (const character of text) {
      node = node.children.get(character);
      if (!node) break;
      if (node.value !== null) longestMatchValue = node.value;
    }
    return longestMatchValue;
  }

  GetItem(keyword: string): T | null {
    return keyword === "" ? null : (this.findNode(keyword)?.value ?? null);
  }

  HasNodeBeginWith(prefix: string): boolean {
    return this.findNode(prefix) !== undefined;
  }

  private findNode(keyword: string): KeywordNode<T> | undefined {
    let node: KeywordNode<T> | undefined = this.rootNode;
    for (const character of keyword) node = node?.children.get(character);
    return node;
  }
}
