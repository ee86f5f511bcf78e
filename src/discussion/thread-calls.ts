import { GetXhrQueryString, serverUrl } from "../app/address.ts";
import type { CConfig } from "../core/config.ts";
import type { CDiscuss } from "./discuss.ts";
import type { DizArguments } from "./discuss-editor.ts";

/** What a `CDiscussEditor` loads: the thread of a record, and the calls that name the record by `key` and `query`. */
export function threadCalls(o: {
  /** "/KVB/GEN/WFE/DIZ" */
  path: string;
  /** "WfID" */
  key: string;
  /** "wf_id" */
  query: string;
  id: string;
  iDiz: CDiscuss;
  /** The record anew. */
  read: DizArguments["read"];
}): DizArguments {
  const writeKey = (tree: CConfig) => tree.WriteQWord("", o.key, o.id);
  return {
    stUrl: `${o.path}/PostMsg`,
    stAddAttUrl: `${serverUrl(`${o.path}/AddPendAtt`)}${GetXhrQueryString()}&${o.query}=${o.id}`,
    stDelAttUrl: `${o.path}/RemovePendAtt`,
    fnBeforePost: writeKey,
    fnBeforeDelAtt: writeKey,
    iDiz: o.iDiz,
    read: o.read,
  };
}
