import { makeCacheBustingQuery, serverUrl } from "../app/address.ts";
import type { CConfig } from "../core/config.ts";
import type { CDiscuss } from "./discuss.ts";
import type { RecordDiscussion } from "./discuss-editor.ts";

/** Makes the arguments for `CDiscussEditor.showDiscussion`: the thread of a record and its requests. */
export function threadCalls(options: {
  /** For example "/KVB/GEN/WFE/DIZ". */
  path: string;
  /** Key of the record's id in request bodies, for example "WfID". */
  key: string;
  /** Name of the record's id in addresses, for example "wf_id". */
  query: string;
  id: string;
  iDiz: CDiscuss;
  /** Loads the record again. */
  read: RecordDiscussion["read"];
}): RecordDiscussion {
  const writeRecordId = (tree: CConfig) => tree.WriteQWord("", options.key, options.id);
  return {
    stUrl: `${options.path}/PostMsg`,
    stAddAttUrl: `${serverUrl(`${options.path}/AddPendAtt`)}${makeCacheBustingQuery()}&${options.query}=${options.id}`,
    stDelAttUrl: `${options.path}/RemovePendAtt`,
    fnBeforePost: writeRecordId,
    fnBeforeDelAtt: writeRecordId,
    iDiz: options.iDiz,
    read: options.read,
  };
}
