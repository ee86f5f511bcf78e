interface KeywordNode<T> {
  mixVal: T | null;
  tblNext: Map<string, KeywordNode<T>>;
}

/** Maps keywords to values and finds the value of the longest keyword that begins a text. */
export class CKeywordTree<T = number> {
  private readonly root: KeywordNode<T> = { mixVal: null, tblNext: new Map() };

  SetItem(keyword: unknown, value: T | null): void {
    let node = this.root;
    const text = String(keyword);
    for (let index = 0; index < text.length; index += 1) {
      let next = node.tblNext.get(text[index]!);
      if (!next) {
        next = { mixVal: null, tblNext: new Map() };
        node.tblNext.set(text[index]!, next);
      }
      node = next;
    }
    node.mixVal = value;
  }

  Match(text: string): T | null {
    let result = this.root.mixVal;
    let node: KeywordNode<T> | undefined = this.root;
    for (let index = 0; index < text.length; index += 1) {
      node = node.tblNext.get(text[index]!);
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
    for (let index = 0; node && index < keyword.length; index += 1) node = node.tblNext.get(keyword[index]!);
    return node;
  }
}
