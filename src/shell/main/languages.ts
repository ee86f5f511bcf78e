import { loadClientFile } from "../../app/page.ts";
import { ParseJson } from "../../core/text.ts";

/** A language that the client has a pack for. */
export interface Language {
  name: string;
  locale: string;
  /** Vant's name of the language. */
  vant: string;
}

export const readLanguages = async (): Promise<Language[]> =>
  ParseJson(await loadClientFile("/lpk/index.json")) as Language[];
