interface KeywordNode<T> {
  mixVal: T | null;
  tblNext: Map<string, KeywordNode<T>>;
}

/** Maps keywords to values. `Match` returns the value of the longest keyword with which a text begins. */
export class CKeywordTree<T = number> {
  private readonly root: KeywordNode<T> = { mixVal: null, tblNext: new Map() };

  SetItem(keyword: unknown, value: T | null): void {
    let node = this.root;
    for (const character of String(keyword)) {
      const next = node.tblNext.get(character) ?? { mixVal: null, tblNext: new Map() };
      node.tblNext.set(character, next);
      node = next;
    }
    node.mixVal = value;
  }

  Match(text: string): T | null {
    let result = this.root.mixVal;
    let node: KeywordNode<T> | undefined = this.root;
    for (const character of text) {
      node = node.tblNext.get(character);
      if (!node) break;
      if (node.mixVal !== null) result = node.mixVal;
    }
    return result;
  }

  GetItem(keyword: string): T | null {
    return keyword === "" ? null : (this.nodeOf(keyword)?.mixVal ?? null);
  }

  HasNodeBeginWith(prefix: string): boolean {
    return this.nodeOf(prefix) !== undefined;
  }

  private nodeOf(keyword: string): KeywordNode<T> | undefined {
    let node: KeywordNode<T> | undefined = this.root;
    for (const character of keyword) node = node?.tblNext.get(character);
    return node;
  }
}
