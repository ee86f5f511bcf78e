/** The types on which every area of the practice server stands. */
import type { CConfig } from "../src/core/config.ts";
import { CKeywordTree } from "../src/core/keyword-tree.ts";
import type { Company, Person } from "./company.ts";

/** To all open pages of a user, but for those of one session. */
export type Push = (
  userId: number,
  event: string,
  payload: string | CConfig,
  exceptSession?: string,
  time?: string,
) => void;

export interface Call {
  user: Person;
  company: Company;
  body: CConfig;
  query: URLSearchParams;
  header(name: string): string | undefined;
  /** The body as it came: uploads are no config trees. */
  raw: Buffer;
  /** Each device that somebody uses has its own. */
  session: string;
  /** Sends an event to a user's open pages. */
  push: Push;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string>;
  body: string | Buffer;
}

// biome-ignore lint/suspicious/noConfusingVoidType: most calls only do something, and answer nothing
export type Answer = CConfig | Reply | void;
type Handler = (call: Call) => Answer | Promise<Answer>;

/** What answers each call, by "POST /KVB/…". */
export type Area = Record<string, Handler>;

/** The server says no: with a key of the language pack and a detail. */
export class Refusal extends Error {
  readonly helpId: string;
  readonly status: number;

  constructor(helpId: string, detail = "", status = 500) {
    super(detail);
    this.helpId = helpId;
    this.status = status;
  }
}

/** What a person may do: rights cover all that begin with their key. */
export function permissionBits({ user }: Pick<Call, "user">, right: string): number {
  const rights = new CKeywordTree<number>();
  for (const [key, bits] of Object.entries(user.account!.rights)) rights.SetItem(key, bits);
  return rights.Match(right) ?? 0;
}

/** The id of 64 bits that a call names. */
export const idIn = ({ body }: Pick<Call, "body">, name = "ID"): string => body.ReadQWord("", name);

export function requirePermission(call: Pick<Call, "user">, right: string, bits: number): void {
  if (!(permissionBits(call, right) & bits)) throw new Refusal("err.websvo.no_right", "", 403);
}
