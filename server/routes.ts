/** Types and helpers for the server's routes. */
import type { CConfig } from "../src/core/config.ts";
import { CKeywordTree } from "../src/core/keyword-tree.ts";
import type { Company, Person } from "./company.ts";

/** Sends an event to all open pages of a user, except those of one session. */
export type Push = (
  userId: number,
  event: string,
  payload: string | CConfig,
  exceptSession?: string,
  time?: string,
) => void;

export interface ApiCall {
  user: Person;
  company: Company;
  body: CConfig;
  query: URLSearchParams;
  header(name: string): string | undefined;
  /** The unparsed body, for uploads. */
  rawBody: Buffer;
  /** Session id. A user has one on each device. */
  session: string;
  push: Push;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string>;
  body: string | Buffer;
}

// biome-ignore lint/suspicious/noConfusingVoidType: most handlers return nothing
export type HandlerResult = CConfig | Reply | void;
type RouteHandler = (call: ApiCall) => HandlerResult | Promise<HandlerResult>;

/** Handlers by method and path, for example "POST /KVB/LCore/User/Get". */
export type Routes = Record<string, RouteHandler>;

/** Throw it to answer a request with an error. The client shows the text whose key is `errorId`. */
export class Refusal extends Error {
  readonly errorId: string;
  readonly httpStatus: number;

  constructor(errorId: string, detail = "", httpStatus = 500) {
    super(detail);
    this.errorId = errorId;
    this.httpStatus = httpStatus;
  }
}

/** Returns the permission bits of a user for a key. A permission for "#hr." also covers "#hr.am.". */
export function permissionBitsOf({ user }: Pick<ApiCall, "user">, right: string): number {
  const permissionBitsByKey = new CKeywordTree<number>();
  for (const [key, bits] of Object.entries(user.account!.rights)) permissionBitsByKey.SetItem(key, bits);
  return permissionBitsByKey.valueOfLongestMatch(right) ?? 0;
}

/** Reads a 64-bit id from the request's body. */
export const idIn = ({ body }: Pick<ApiCall, "body">, name = "ID"): string => body.ReadQWord("", name);

export function requirePermission(call: Pick<ApiCall, "user">, right: string, bits: number): void {
  if (!(permissionBitsOf(call, right) & bits)) throw new Refusal("err.websvo.no_right", "", 403);
}
