import { GetXhrQueryString, serverUrl } from "../app/address.ts";
import type { CConfig } from "../core/config.ts";
import type { CDiscuss } from "./discuss.ts";
import type { DiscussionSource } from "./discuss-editor.ts";

/** Makes the arguments for `CDiscussEditor.LoadData`: the thread of a record and its requests. */
export function threadCalls(o: {
  /** For example "/KVB/GEN/WFE/DIZ". */
  path: string;
  /** Key of the record's id in request bodies, for example "WfID". */
  key: string;
  /** Name of the record's id in addresses, for example "wf_id". */
  query: string;
  id: string;
  iDiz: CDiscuss;
  /** Loads the record again. */
  read: DiscussionSource["read"];
}): DiscussionSource {
  const writeRecordId = (tree: CConfig) => tree.WriteQWord("", o.key, o.id);
  return {
    stUrl: `${o.path}/PostMsg`,
    stAddAttUrl: `${serverUrl(`${o.path}/AddPendAtt`)}${GetXhrQueryString()}&${o.query}=${o.id}`,
    stDelAttUrl: `${o.path}/RemovePendAtt`,
    fnBeforePost: writeRecordId,
    fnBeforeDelAtt: writeRecordId,
    iDiz: o.iDiz,
    read: o.read,
  };
}
